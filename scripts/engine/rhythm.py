"""Tempo and meter from the moments at which something begins to sound."""

from __future__ import annotations

from dataclasses import dataclass

import numpy as np
from scipy import fft
from scipy.ndimage import maximum_filter1d, median_filter, uniform_filter1d

BAND_GROUPS = 8
TEMPOS = np.geomspace(40, 240, 600)
# How far people's idea of a beat spreads around 120, in octaves.
USUAL_TEMPOS = np.exp(-0.5 * (np.log2(TEMPOS / 120) / 0.9) ** 2)
SAME_TEMPO = 0.04
# Drums and plucked strings reach several times as much; what swells and fades stays well below.
LEAST_ONSET = 0.25
METERS = (3, 4, 5, 7)


@dataclass
class Rhythm:
    bpm: float
    confidence: float
    methods_agree: bool
    beats_per_bar: int | None
    meter_confidence: float


def measure_rhythm(levels, frames_per_second):
    """None for sound without a pulse."""
    onsets = find_onsets(levels, frames_per_second)
    if len(onsets) < 4 * frames_per_second or np.percentile(onsets.max(axis=1), 99) < LEAST_ONSET:
        return None
    likeness = self_likeness(onsets)
    repeating = repetition(likeness, frames_per_second) * USUAL_TEMPOS
    pulsing = pulsation(onsets.sum(axis=1), frames_per_second) * USUAL_TEMPOS
    best = np.argmax(repeating * pulsing)
    if repeating[best] < 0.1:
        return None

    first, second = TEMPOS[np.argmax(repeating)], TEMPOS[np.argmax(pulsing)]
    agree = bool(abs(first - second) < SAME_TEMPO * max(first, second))
    strength = min(1, repeating[best] / USUAL_TEMPOS[best])
    beat = refine_beat(likeness, 60 * frames_per_second / TEMPOS[best])
    if TEMPOS[best] > 130 and are_eighths(likeness, beat):
        beat *= 2
    beats_per_bar, meter_confidence = find_meter(likeness, beat) if agree else (None, 0)
    # Where both methods agree the tempo is right almost always, however faint the repetition.
    return Rhythm(
        bpm=60 * frames_per_second / beat,
        confidence=0.6 + 0.35 * strength if agree else 0.2 + 0.25 * strength,
        methods_agree=agree,
        beats_per_bar=beats_per_bar,
        meter_confidence=meter_confidence,
    )


def find_onsets(levels, frames_per_second):
    """How much louder each part of the spectrum gets from moment to moment, above what is usual around it."""
    loudness = np.log1p(100 * np.sqrt(levels / max(levels.max(), 1e-9)))
    rises = np.maximum(0, loudness[2:] - loudness[:-2])
    rises = rises.reshape(len(rises), BAND_GROUPS, -1).mean(axis=2)
    return np.maximum(0, rises - uniform_filter1d(rises, round(frames_per_second), axis=0))


def self_likeness(onsets):
    """How like itself the rhythm is after every number of frames: 1 for an exact repetition."""
    onsets = onsets - onsets.mean(axis=0)
    size = fft.next_fast_len(2 * len(onsets), real=True)
    spectrum = fft.rfft(onsets, size, axis=0)
    likeness = fft.irfft((spectrum.real**2 + spectrum.imag**2).sum(axis=1), size)[: len(onsets) * 3 // 4]
    overlap = 1 - np.arange(len(likeness)) / len(onsets)
    return likeness / likeness[0] / overlap


def repetition(likeness, frames_per_second):
    """First method: a rhythm is like itself after a beat, and even more so after one and two bars."""
    near = maximum_filter1d(likeness, 3)

    def after(beats):
        return np.interp(beats * 60 * frames_per_second / TEMPOS, np.arange(len(near)), near, right=0)

    bars = np.maximum(after(4) + after(8), 0.9 * (after(3) + after(6))) / 2
    return np.maximum(0, after(1) + bars) / 2


def pulsation(onsets, frames_per_second):
    """Second method: how strong a tempo and its multiples are in the spectrum of the onsets."""
    length = round(8 * frames_per_second)
    padded = np.pad(onsets, (0, max(0, length - len(onsets))))
    windows = np.lib.stride_tricks.sliding_window_view(padded, length)[:: length // 2]
    windows = (windows - windows.mean(axis=1, keepdims=True)) * np.hanning(length)
    spectrum = np.sqrt((np.abs(fft.rfft(windows, 8 * length)) ** 2).mean(axis=0))
    tempos = np.arange(len(spectrum)) * 60 * frames_per_second / (8 * length)
    return sum(np.interp(multiple * TEMPOS, tempos, spectrum) for multiple in range(1, 5))


def refine_beat(likeness, beat):
    """Follows the repetition over 2, 4, 8 … beats; each doubling halves the error that a frame makes."""
    beats = 1
    while (beats * beat + 0.03 * beat) + 2 < len(likeness):
        reach = max(2, 0.03 * beat)
        start = round(beats * beat - reach)
        peak = start + np.argmax(likeness[start : round(beats * beat + reach) + 1])
        before, top, after = likeness[peak - 1 : peak + 2]
        if top > 0.1 and top >= before and top >= after and before + after < 2 * top:
            beat = (peak + 0.5 * (before - after) / (before - 2 * top + after)) / beats
        beats *= 2
    return beat


def are_eighths(likeness, beat):
    """A slow song passes for a fast one when nothing lies between its eighths, but its pattern takes four."""
    half, two, four = likeness_after(np.array([0.5, 2, 4]) * beat, likeness)
    return half < 0 and two < 0.7 * four


def find_meter(likeness, beat):
    """The number of beats after which the rhythm is most like itself, when that stands out."""
    third, half, two_thirds = likeness_after(np.array([1 / 3, 1 / 2, 2 / 3]) * beat, likeness)
    if third + two_thirds > 2 * half:
        return None, 0  # A shuffle in 4/4 and a true 12/8 sound the same.
    distances = np.arange(1, min(25, len(likeness) / beat))
    if len(distances) < 2 * max(METERS):
        return None, 0
    after = likeness_after(distances * beat, likeness)
    contrasts = {
        beats: after[distances % beats == 0].mean() - after[distances % beats != 0].mean() for beats in METERS
    }
    best, second = sorted(METERS, key=contrasts.get, reverse=True)[:2]
    lead = contrasts[best] - max(0, contrasts[second])
    return (best, min(0.95, 0.4 + 2 * lead)) if lead > 0.05 else (None, 0)


def likeness_after(frames, likeness):
    """Forgives a rhythm that is a little early or late, or falls between two frames; 0 beyond the end."""
    forgiving = maximum_filter1d(uniform_filter1d(likeness, 3), 5)
    return np.interp(frames, np.arange(len(likeness)), forgiving, right=0)


def percussive_share(levels):
    """The share of the sound that is gone again within moments; what lasts longer is a note."""
    sparse = levels[::4]
    lasting = np.minimum(sparse, median_filter(sparse, (9, 1)))
    return 1 - float(lasting.sum() / sparse.sum())
