"""The meter, from how alike the bars are in the rhythm of all stems."""

from __future__ import annotations

from dataclasses import dataclass

import numpy as np

from .rhythm import likeness_after

METERS = (4, 3, 5, 7)
# In eighths: 6/8 and 3/4, 4/4, 5/4 or twice 5/8, and 7/4 or twice 7/8.
BARS = (6, 8, 10, 14)
ODD_BARS = (10, 14)
# How many eighths may have been taken for a beat; of odd bars, half of one.
PARTS = (2, 3, 2.5, 3.5)
# Beats that are all the same have no bars.
LEAST_CONTRAST = 0.02


@dataclass
class Meter:
    # Quarters: 3.5 in 7/8.
    beats: float
    confidence: float


def measure_meter(likeness, beat):
    """Takes the bars that are most alike; None where all beats are, and for what is short."""
    distances = np.arange(1, min(25, len(likeness) / beat))
    if len(distances) < 2 * max(METERS):
        return None
    after = likeness_after(distances * beat, likeness)
    contrasts = {
        beats: after[distances % beats == 0].mean() - after[distances % beats != 0].mean() for beats in METERS
    }
    best, second = sorted(METERS, key=contrasts.get, reverse=True)[:2]
    if contrasts[best] < LEAST_CONTRAST:
        return None
    return Meter(best, min(0.95, 0.5 + 2 * (contrasts[best] - max(0, contrasts[second]))))


def count_eighths(beat, likeness):
    """The beat as it is felt, and the meter where its bars have an odd number of eighths, else None."""
    divided = [likeness_after(np.arange(16 * parts + 1) * beat / parts, likeness) for parts in PARTS]
    parts, after = max(zip(PARTS, divided), key=lambda division: division[1][1:].mean())
    eighth = beat / parts
    bar = max(BARS, key=lambda eighths: after[eighths : 2 * max(BARS) + 1 : eighths].mean())
    if bar == 6 and after[6] > after[2]:
        return eighth * (3 if after[3] > after[2] else 2), None
    # Two bars of 7/8 are as long as one of 7/4, in which less comes back after half of it.
    if bar in ODD_BARS and 2 * after[1:bar].argmax() + 2 == bar:
        return 2 * eighth, Meter(bar / 4, 0.9)
    return beat, None
