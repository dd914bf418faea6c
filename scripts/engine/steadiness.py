"""Whether music keeps its tempo, from how well its parts keep the song's beat, and from where their beats lie."""

import numpy as np

from .rhythm import find_beat, find_echoes

# Long enough to hear a tempo in. Each part begins in the middle of the one before.
PART_SECONDS = 12
# Of the song's loudest one. Where nothing strikes harder, as in intros and pauses, sounds pulse by themselves.
LEAST_STRIKE = 0.2
# A break may have a tempo of its own, but is soon over.
LASTING_PARTS = 4
# How much of a part's rhythm comes back with the song's beat, where that is lost and where it is kept.
LOST, KEPT = 0.5, 0.8
# The rhythm of a beat is told down to sixteenths and their triplets, and compared at so many places in the beat.
HARMONICS, PLACES = np.arange(1, 7), np.arange(48) / 48
# How late hands are at most that keep their tempo, and how many times less the music must differ from itself where its
# beats do not stay with an even click. Ends are freer.
LATE_SECONDS, CLEARLY = 0.07, 3
LATE_AT_END, CLEARLY_AT_END = 0.1, 3.35
# Music is most like what is near it, unless that changes just there.
NEAR_SECONDS = 24
# The halves of a slower beat may be beats as well, if they sound so: then an odd number of them is no fault.
SLOW_SECONDS, ALIKE = 0.6, 0.6
# In beats before the last strike.
SHORTEST_END, LONGEST_END = 5, 24
# How an end slows down: evenly, by a share of the tempo in every beat, or at once, to a share of it. Three quarters are
# left out, since dotted notes sound like that.
RATES, SHARES = np.geomspace(0.015, 0.12, 16), (0.55, 0.6, 0.65, 0.7, 0.8, 0.85, 0.9)


def keeps_tempo(onsets, beat, frames_per_second):
    """Whether a click of one tempo stays with the music to its end; None where that is not sure."""
    shares = follow_beat(onsets.sum(axis=1), beat, frames_per_second)
    if len(shares) < LASTING_PARTS:
        return None
    lasting = np.convolve(np.fmin(shares, 1), np.ones(LASTING_PARTS) / LASTING_PARTS, "valid")
    if lasting.min() < LOST or (beat and leaves_click(onsets, beat, frames_per_second)):
        return False
    return True if np.mean(shares > KEPT) > 2 / 3 else None


def hear_beat(onsets, frames_per_second):
    return find_beat(onsets, find_echoes(onsets[:, None]), frames_per_second)[0]


def follow_beat(onsets, beat, frames_per_second):
    """How much of each part's rhythm comes back with the song's beat, measured by its own; nan where it has none."""
    length = round(PART_SECONDS * frames_per_second)
    parts = [onsets[start : start + length] for start in range(0, len(onsets) - length + 1, length // 2)]
    is_loud = [part.max() > LEAST_STRIKE * onsets.max() for part in parts]
    beats = [hear_beat(part, frames_per_second) if loud else None for part, loud in zip(parts, is_loud)]
    # A song that changes all the time never repeats, and has no beat as a whole.
    beat = beat or np.median([own for own in beats if own] or [0])
    return np.array([strength(part, beat) / strength(part, own) if own else np.nan for part, own in zip(parts, beats)])


def strength(onsets, beat):
    """How much of the rhythm comes back with the beat and its parts."""
    return np.linalg.norm(turn(np.arange(len(onsets)) / beat) @ (onsets - onsets.mean()))


def leaves_click(onsets, beat, frames_per_second):
    """Whether the music is much more like itself when its beats do not lie where an even click has them."""
    together = onsets.sum(axis=1)
    strikes = np.flatnonzero(together > LEAST_STRIKE * together.max())
    onsets = onsets[strikes[0] : strikes[-1] + round(LATE_AT_END * frames_per_second)]
    beats = np.arange(len(onsets)) / beat
    if len(beats) < 3 * LONGEST_END * beat:
        return False
    starts = np.flatnonzero(np.diff(beats // 1, prepend=-1))
    rhythm = np.add.reduceat(turn(beats)[:, :, None] * onsets, starts, axis=1)
    beat_seconds = beat / frames_per_second
    return skips(rhythm, beat_seconds) or slows_down(onsets, beats, rhythm[:, :-LONGEST_END], beat_seconds)


def skips(rhythm, beat_seconds):
    """Whether all that follows some moment lies a part of a beat beside what came before."""
    count = rhythm.shape[1]
    fewest = int(PART_SECONDS / beat_seconds)
    moments = np.arange(fewest, count - fewest)
    until = np.cumsum(np.pad(rhythm, ((0, 0), (1, 0), (0, 0))), axis=1)
    # A few beats beside a long pause are like nothing.
    strength = abs(rhythm).sum(axis=(0, 2))
    sounding = np.cumsum(np.pad(strength > LEAST_STRIKE * np.median(strength[strength > 0]), (1, 0)))
    is_on_click = lies_within(LATE_SECONDS, beat_seconds)
    for beats in (int(NEAR_SECONDS / beat_seconds), count):
        first, last = np.maximum(moments - beats, 0), np.minimum(moments + beats, count)
        likeness = compare(until[:, last] - until[:, moments], until[:, moments] - until[:, first])
        is_heard = np.minimum(sounding[last] - sounding[moments], sounding[moments] - sounding[first]) >= fewest
        on_click, elsewhere = (likeness[places].max(axis=0) for places in (is_on_click, ~is_on_click))
        is_sure = on_click < (ALIKE if beat_seconds > SLOW_SECONDS else 1)
        if np.any(is_heard & is_sure & (1 - on_click > CLEARLY * (1 - elsewhere))):
            return True
    return False


def slows_down(onsets, beats, rhythm, beat_seconds):
    """Whether the last beats come later and later."""
    is_on_click = lies_within(LATE_AT_END, beat_seconds)
    passages = [passage.sum(axis=1) for passage in (rhythm[:, -int(NEAR_SECONDS / beat_seconds) :], rhythm)]
    for length in np.arange(SHORTEST_END, LONGEST_END, 0.25):
        start = np.searchsorted(beats, beats[-1] - length)
        passed = beats[start:] - beats[start]
        slower = [(1 - np.exp(-rate * passed)) / rate for rate in RATES] + [share * passed for share in SHARES]
        even, *slowing = (turn(beats[start] + played) @ onsets[start:] for played in (passed, *slower))
        for passage in passages:
            on_click = compare(even, passage)[is_on_click].max()
            if 1 - on_click > CLEARLY_AT_END * (1 - max(compare(end, passage)[0] for end in slowing)):
                return True
    return False


def lies_within(seconds, beat_seconds):
    """The places in the beat that are so near to a click."""
    return np.minimum(PLACES, 1 - PLACES) * beat_seconds < seconds


def turn(beats):
    """What tells where in the beat a sound lies, for each harmonic."""
    return np.cumprod(np.broadcast_to(np.exp(-2j * np.pi * beats), (len(HARMONICS), len(beats))), axis=0)


def compare(rhythm, other):
    """How alike they are, from -1 to 1, when the first is moved to each place in the beat."""
    sizes = [np.sqrt((abs(one) ** 2).sum(axis=(0, -1))) + 1e-9 for one in (rhythm, other)]
    return np.tensordot(turn(-PLACES).T, (rhythm * other.conj()).sum(axis=-1), 1).real / sizes[0] / sizes[1]
