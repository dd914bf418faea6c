"""Whether music keeps its tempo, from the tempos of its parts."""

import numpy as np
from scipy.ndimage import median_filter

from .rhythm import find_beat, find_echoes

# Long enough to hear a tempo in. Each part begins in the middle of the one before.
PART_SECONDS = 16
LEAST_CERTAINTY = 0.5
# Of the song's loudest one. Where nothing strikes harder, as in intros and pauses, sounds pulse by themselves.
LEAST_STRIKE = 0.2
# How many beats of the song one of a part may last, beside halves and doubles: triplets and dotted notes sound like
# another tempo.
COUNTS = np.array([3 / 4, 1, 4 / 3])
# In beats, how far a click may be from those of music that it fits, and how far it is from those that it has lost.
FITTING, LOST = 0.25, 0.5


def keeps_tempo(onsets, frames_per_second):
    """Whether a click of one tempo stays with the music to its end; None where that is not sure."""
    length = round(PART_SECONDS * frames_per_second)
    starts = range(0, len(onsets) - length + 1, length // 2)
    beat, _ = hear_beat(onsets, frames_per_second)
    if beat is None or len(starts) == 0:
        return None
    ahead, is_alike = np.zeros(len(starts)), np.zeros(len(starts), bool)
    for index, start in enumerate(starts):
        part = onsets[start : start + length]
        if part.max() < LEAST_STRIKE * onsets.max():
            continue
        part_beat, certainty = hear_beat(part, frames_per_second)
        if certainty > LEAST_CERTAINTY:
            ratios = COUNTS * beat / part_beat
            ratios /= 2 ** np.round(np.log2(ratios))
            nearest = np.argmin(abs(ratios - 1))
            ahead[index] = (ratios[nearest] - 1) * length / 2 / beat
            is_alike[index] = COUNTS[nearest] == 1
    # A break may have a tempo of its own, but is soon over.
    drift = abs(np.cumsum(median_filter(ahead, 5, mode="constant"))).max()
    if drift > LOST:
        return False
    return True if drift < FITTING and is_alike.mean() > 2 / 3 else None


def hear_beat(onsets, frames_per_second):
    return find_beat(onsets, find_echoes(onsets[:, None]), frames_per_second)[:2]
