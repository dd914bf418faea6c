"""Integrated loudness by ITU-R BS.1770-4, at any sample rate."""

from math import pi, tan

import numpy as np
from scipy.signal import sosfilt

STEPS_PER_SECOND = 10
STEPS_PER_BLOCK = 4
# One channel plays on two loudspeakers. Six are left, right, centre, low frequencies, and two at the back.
CHANNEL_WEIGHTS = {1: [2], 6: [1, 1, 1, 0, 1.41, 1.41]}


class LoudnessMeter:
    def __init__(self, rate, channels):
        self.filters = ear_weighting(rate)
        self.state = np.zeros((2, channels, 2))
        self.step = round(rate / STEPS_PER_SECOND)
        self.weights = CHANNEL_WEIGHTS.get(channels, [1] * channels)
        self.rest = np.empty((channels, 0))
        self.blocks = []

    def feed(self, channels):
        heard, self.state = sosfilt(self.filters, channels, zi=self.state)
        heard = np.concatenate([self.rest, heard], axis=1)
        whole = heard.shape[1] // self.step * self.step
        steps = heard[:, :whole].reshape(len(heard), -1, self.step)
        self.blocks.append(self.weights @ np.einsum("cst,cst->cs", steps, steps) / self.step)
        self.rest = heard[:, whole:]

    def result(self):
        """The energy of each step. Those of sounds that play together add up."""
        return np.concatenate(self.blocks)


def integrated_loudness(energies):
    """In LUFS; None for silence and for what is shorter than a single measurement."""
    if len(energies) < STEPS_PER_BLOCK:
        return None
    blocks = np.convolve(energies, np.ones(STEPS_PER_BLOCK) / STEPS_PER_BLOCK, "valid")
    audible = blocks[blocks > power_of(-70)]
    if len(audible) == 0:
        return None
    return loudness_of(audible[audible > audible.mean() / 10].mean())


def loudness_of(power):
    return float(-0.691 + 10 * np.log10(power))


def power_of(loudness):
    return 10 ** ((loudness + 0.691) / 10)


def ear_weighting(rate):
    """The standard gives its two filters for 48 kHz only; these are their analogue originals."""
    k = tan(pi * 1681.974450955533 / rate)
    q, high, middle = 0.7071752369554196, 1.584864701130855, 1.258720930232562
    shelf = [high + middle * k / q + k * k, 2 * (k * k - high), high - middle * k / q + k * k]
    shelf_poles = [1 + k / q + k * k, 2 * (k * k - 1), 1 - k / q + k * k]
    k = tan(pi * 38.13547087602444 / rate)
    q = 0.5003270373238773
    low_cut_poles = [1 + k / q + k * k, 2 * (k * k - 1), 1 - k / q + k * k]
    # The low cut's numerator is not scaled in the standard.
    return np.array(
        [
            [value / shelf_poles[0] for value in shelf + shelf_poles],
            [1, -2, 1] + [value / low_cut_poles[0] for value in low_cut_poles],
        ]
    )
