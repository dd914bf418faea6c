"""Whether music keeps its tempo, from the tempos of its parts, and from where its beats lie in them."""

import numpy as np
from scipy.ndimage import median_filter

from .rhythm import find_beat, find_echoes, fit_beat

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
# Down to thirty-seconds and triplet sixteenths, and the places in a beat between which it can tell.
HARMONICS, PLACES = np.arange(1, 9), np.arange(48) / 48
# Hands that keep their tempo are not so late.
LEAST_SKIP_SECONDS = 0.1
# By how much less the music must differ from itself.
CLEARLY = 4


def keeps_tempo(onsets, frames_per_second):
    """Whether a click of one tempo stays with the music to its end; None where that is not sure."""
    together = onsets.sum(axis=1)
    length = round(PART_SECONDS * frames_per_second)
    starts = range(0, len(onsets) - length + 1, length // 2)
    beat, _ = hear_beat(together, frames_per_second)
    if beat is None or len(starts) == 0:
        return None
    if skips_part_of_beat(onsets, fit_beat(together, beat, passages=4), frames_per_second):
        return False
    ahead, is_alike = np.zeros(len(starts)), np.zeros(len(starts), bool)
    for index, start in enumerate(starts):
        part = together[start : start + length]
        if part.max() < LEAST_STRIKE * together.max():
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


def skips_part_of_beat(onsets, beat, frames_per_second):
    """Whether from some moment on all beats lie elsewhere: then the music is much more like what came before."""
    beats = fold(onsets, beat)
    fewest = int(PART_SECONDS * frames_per_second / beat)
    if len(beats) < 2 * fewest:
        return False
    before = np.cumsum(beats, axis=0)[fewest - 1 : -fewest]
    after = beats.sum(axis=0) - before
    sizes = np.linalg.norm(before, axis=(1, 2)) * np.linalg.norm(after, axis=(1, 2))
    common = (before * after.conj()).sum(axis=1) / sizes[:, None]
    likeness = (common @ np.exp(2j * np.pi * np.outer(HARMONICS, PLACES))).real
    is_far = np.minimum(PLACES, 1 - PLACES) * beat > LEAST_SKIP_SECONDS * frames_per_second
    return bool(((1 - likeness[:, :1]) > CLEARLY * (1 - likeness[:, is_far])).any())


def fold(onsets, beat):
    """The rhythm of each beat, by band and as harmonics: what lies on the same places adds up."""
    starts = np.round(np.arange(int(len(onsets) / beat)) * beat).astype(int)
    turns = np.exp(-2j * np.pi / beat * np.outer(np.arange(len(onsets)), HARMONICS))
    onsets = onsets - onsets.mean(axis=0)
    return np.stack([np.add.reduceat(onsets * turn[:, None], starts) for turn in turns.T], axis=2)
