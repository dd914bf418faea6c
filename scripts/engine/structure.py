"""Sections: the bars at which the music changes its sound."""

import numpy as np
from scipy.ndimage import maximum_filter1d

# Bars compared on either side of a change, which is also the shortest section.
BARS_AROUND_CHANGE = 4
LEAST_CHANGE, LEAST_CHANGE_DEEP = 1.2, 0.8
QUIETEST_DB = -50


def measure_sections(stems, bar_seconds, duration, deep):
    """Sections on the bar grid that starts with the files; empty when the music stays the same throughout.

    Each stem brings its levels and its notes: what enters or leaves changes its own part of the picture.
    """
    bars = int(duration / bar_seconds)
    if bars < 2 * BARS_AROUND_CHANGE:
        return []
    sound = np.hstack([mean_of_bars(stem.levels, bar_seconds, bars) for stem in stems])
    if not sound.any():
        return []
    sound = 10 * np.log10(sound + sound.max() * 10 ** (QUIETEST_DB / 10))
    notes = [mean_of_bars(stem.notes, bar_seconds, bars) for stem in stems]
    harmony = np.hstack([10 * use / (use.sum(axis=1, keepdims=True) + 1e-9) for use in notes])
    changes = measure_changes(np.hstack([sound, harmony]))

    audible = np.flatnonzero(sound.max(axis=1) > sound.max() + QUIETEST_DB + 10)
    peaks = changes == maximum_filter1d(changes, 2 * BARS_AROUND_CHANGE - 1)
    peaks[: audible[0] + BARS_AROUND_CHANGE] = False
    peaks[max(0, audible[-1] + 2 - BARS_AROUND_CHANGE) :] = False
    starts = np.flatnonzero(peaks & (changes > (LEAST_CHANGE_DEEP if deep else LEAST_CHANGE)))
    if len(starts) == 0:
        return []
    certainty = [changes[starts[0]], *changes[starts]]
    edges = [0, *(starts * bar_seconds), duration]
    return [
        {
            "name": "Section",
            "startSeconds": round(start, 3),
            "endSeconds": round(end, 3),
            "confidence": round(float(change / (change + 1)), 2),
        }
        for start, end, change in zip(edges, edges[1:], certainty)
    ]


def mean_of_bars(picture, bar_seconds, bars):
    values, per_second = picture
    edges = np.round(np.arange(bars + 1) * bar_seconds * per_second).astype(int).clip(0, len(values))
    sums = np.cumsum(np.pad(values, ((1, 0), (0, 0))), axis=0, dtype=np.float64)
    return np.diff(sums[edges], axis=0) / np.maximum(1, np.diff(edges))[:, None]


def measure_changes(bars):
    """How far the bars before each bar differ from those after it, compared to how much they vary anyway."""
    changes = np.zeros(len(bars))
    for bar in range(1, len(bars)):
        before, after = bars[max(0, bar - BARS_AROUND_CHANGE) : bar], bars[bar : bar + BARS_AROUND_CHANGE]
        difference = np.sqrt(np.mean((before.mean(axis=0) - after.mean(axis=0)) ** 2))
        variation = np.sqrt((before.var(axis=0).mean() + after.var(axis=0).mean()) / 2)
        changes[bar] = difference / (variation + 1)
    return changes
