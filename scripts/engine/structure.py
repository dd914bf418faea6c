"""Sections: the bars at which the music changes its sound."""

import numpy as np

# Bars compared on either side of a change, which is also the shortest section.
BARS_AROUND_CHANGE = 4
BARS_AROUND_CHANGE_DEEP = 2
LEAST_CHANGE = 1.2
QUIETEST_DB = -50


def measure_sections(levels, levels_per_second, notes, notes_per_second, bar_seconds, duration, deep):
    """Sections on the bar grid that starts with the file; empty when the music stays the same throughout."""
    bars = int(duration / bar_seconds)
    around = BARS_AROUND_CHANGE_DEEP if deep else BARS_AROUND_CHANGE
    if bars < 2 * around:
        return []
    sound = mean_of_bars(levels, levels_per_second, bar_seconds, bars)
    sound = 10 * np.log10(sound + sound.max() * 10 ** (QUIETEST_DB / 10))
    harmony = mean_of_bars(notes, notes_per_second, bar_seconds, bars)
    harmony = 10 * harmony / (harmony.sum(axis=1, keepdims=True) + 1e-9)
    changes = measure_changes(np.hstack([sound, harmony]), around)

    audible = np.flatnonzero(sound.max(axis=1) > sound.max() + QUIETEST_DB + 10)
    first, last = audible[0] + around, audible[-1] + 1 - around
    starts = [
        bar
        for bar in range(first, last + 1)
        if changes[bar] > LEAST_CHANGE and changes[bar] == changes[max(0, bar - around + 1) : bar + around].max()
    ]
    if not starts:
        return []
    certainty = [changes[starts[0]], *changes[starts]]
    edges = [0, *(bar * bar_seconds for bar in starts), duration]
    return [
        {
            "name": "Section",
            "startSeconds": round(start, 3),
            "endSeconds": round(end, 3),
            "confidence": round(float(change / (change + 1)), 2),
        }
        for start, end, change in zip(edges, edges[1:], certainty)
    ]


def mean_of_bars(values, per_second, bar_seconds, bars):
    edges = np.round(np.arange(bars + 1) * bar_seconds * per_second).astype(int).clip(0, len(values))
    sums = np.concatenate([np.zeros((1, values.shape[1])), np.cumsum(values, axis=0, dtype=np.float64)])[edges]
    return np.diff(sums, axis=0) / np.maximum(1, np.diff(edges))[:, None]


def measure_changes(bars, around):
    """How far the bars before each bar differ from those after it, compared to how much they vary anyway."""
    changes = np.zeros(len(bars))
    for bar in range(1, len(bars)):
        before, after = bars[max(0, bar - around) : bar], bars[bar : bar + around]
        difference = np.sqrt(np.mean((before.mean(axis=0) - after.mean(axis=0)) ** 2))
        variation = np.sqrt((before.var(axis=0).mean() + after.var(axis=0).mean()) / 2)
        changes[bar] = difference / (variation + 1)
    return changes
