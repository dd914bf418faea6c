"""What one pass over a file leaves for the measurements: small pictures of the sound, never the audio."""

import numpy as np
from scipy import fft

FRAMES_PER_SECOND = 100
LOWEST_BAND_HZ, HIGHEST_BAND_HZ, BANDS = 40, 16000, 40
LOWEST_PITCH_HZ, HIGHEST_PITCH_HZ = 55, 2000
PITCH_STEPS = 120


class Frames:
    """Cuts a stream of blocks into overlapping windows."""

    def __init__(self, length, hop):
        self.length, self.hop = length, hop
        self.rest = np.zeros(length // 2, np.float32)

    def feed(self, mono):
        samples = np.concatenate([self.rest, mono])
        count = max(0, (len(samples) - self.length) // self.hop + 1)
        self.rest = samples[count * self.hop :]
        if count == 0:
            return np.empty((0, self.length), np.float32)
        return np.lib.stride_tricks.sliding_window_view(samples, self.length)[:: self.hop][:count]


class BandLevels:
    """Power in bands from the lowest bass to the highest cymbal, a hundred times a second."""

    def __init__(self, rate):
        hop = round(rate / FRAMES_PER_SECOND)
        self.per_second = rate / hop
        self.frames = Frames(4 * hop, hop)
        self.window = np.hanning(4 * hop).astype(np.float32)
        self.bands = band_filters(rate, 4 * hop)
        self.blocks = []

    def feed(self, mono):
        spectrum = fft.rfft(self.frames.feed(mono) * self.window)
        self.blocks.append((spectrum.real**2 + spectrum.imag**2) @ self.bands)

    def result(self):
        return np.concatenate(self.blocks)


def band_filters(rate, length):
    """Overlapping triangles, evenly spaced in pitch; each reaches at least to the next bin."""
    highest = min(HIGHEST_BAND_HZ, rate / 2)
    centres = np.geomspace(LOWEST_BAND_HZ, highest, BANDS + 2) * length / rate
    bins = np.arange(length // 2 + 1)[:, None]
    below = np.minimum(centres[:-2], centres[1:-1] - 1)
    above = np.maximum(centres[2:], centres[1:-1] + 1)
    rising = (bins - below) / (centres[1:-1] - below)
    falling = (above - bins) / (above - centres[1:-1])
    return np.clip(np.minimum(rising, falling), 0, None).astype(np.float32)


class Pitches:
    """How strongly each pitch sounds, octaves laid together, in steps of a tenth of a semitone from C."""

    def __init__(self, rate):
        length = fft.next_fast_len(round(rate / 3), real=True)
        self.hop = length // 2
        self.per_second = rate / self.hop
        self.frames = Frames(length, self.hop)
        self.window = np.hanning(length).astype(np.float32)
        self.first = int(LOWEST_PITCH_HZ * length / rate)
        self.last = int(HIGHEST_PITCH_HZ * length / rate)
        self.hz_per_bin = rate / length
        self.blocks = []

    def feed(self, mono):
        spectrum = np.abs(fft.rfft(self.frames.feed(mono) * self.window))[:, self.first : self.last]
        left, centre, right = spectrum[:, :-2], spectrum[:, 1:-1], spectrum[:, 2:]
        floor = spectrum.max(axis=1, keepdims=True, initial=0) * 0.01 + 1e-6
        frame, peak = np.nonzero((centre > left) & (centre >= right) & (centre > floor))
        sides = (side[frame, peak].astype(float) for side in (left, centre, right))
        left, centre, right = (np.log(side + 1e-9) for side in sides)
        offset = 0.5 * (left - right) / (left - 2 * centre + right)
        hertz = (self.first + 1 + peak + offset) * self.hz_per_bin
        step = np.round(np.log2(hertz / 261.6256) * PITCH_STEPS).astype(int) % PITCH_STEPS
        cells = np.bincount(frame * PITCH_STEPS + step, np.exp(centre), len(spectrum) * PITCH_STEPS)
        self.blocks.append(cells.reshape(-1, PITCH_STEPS))

    def result(self):
        return np.concatenate(self.blocks)
