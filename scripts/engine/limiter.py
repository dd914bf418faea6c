"""Makes room for peaks before they come, so that nothing is cut off."""

import numpy as np

from .audio import with_following

# In decibels a millisecond: down fast enough to hide before the peak, and up again unnoticed.
FALL, RISE = 1, 0.03


class Limiter:
    def __init__(self, rate, ceiling_db):
        self.step = round(rate / 1000)
        self.ceiling_db = ceiling_db
        self.lowest_gain_db = 0.0

    def limit(self, blocks):
        """Stereo blocks with no peak above the ceiling; each waits for the next one and its peaks."""
        gain = 0.0
        for block, following in with_following(blocks):
            own, later = self.allowed_gains(block), self.allowed_gains(following)
            if gain > -1e-6 and not own.any() and not later.any():
                yield block
                continue
            gains = glide(gain, own, later)
            gain = gains[-1]
            self.lowest_gain_db = min(self.lowest_gain_db, float(gains.min()))
            moments = np.append(np.arange(0, len(block), self.step), len(block))
            curve = np.interp(np.arange(len(block)), moments, 10 ** (gains / 20))
            yield block * curve[:, None]

    def allowed_gains(self, block):
        """For each millisecond, in decibels; 0 where the peak may stay as it is."""
        if len(block) == 0:
            return np.zeros(1)
        peaks = np.maximum.reduceat(np.abs(block).ravel(), np.arange(0, block.size, 2 * self.step))
        return np.minimum(0, self.ceiling_db - 20 * np.log10(np.maximum(peaks, 1e-9)))


def glide(start, own, later):
    """Gains at both ends of each of a block's milliseconds: low enough in time, and never leaping."""
    allowed = np.concatenate([own, later])
    ramp = FALL * np.arange(len(allowed))
    in_time = np.minimum.accumulate((allowed + ramp)[::-1])[::-1] - ramp
    # A song can begin with a hit. Nothing was heard before, so nothing leaps.
    start = min(start, in_time[0])
    highest = np.concatenate([[start], np.minimum(own, in_time[1 : len(own) + 1])])
    ramp = RISE * np.arange(len(highest))
    return np.minimum.accumulate(highest - ramp) + ramp
