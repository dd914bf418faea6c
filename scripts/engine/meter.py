"""The meter, from how alike the bars are in the rhythm of all stems."""

from __future__ import annotations

from dataclasses import dataclass

import numpy as np

from .rhythm import likeness_after

METERS = (4, 3, 5, 7)
# Beats that are all the same have no bars.
LEAST_CONTRAST = 0.02


@dataclass
class Meter:
    beats: int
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
