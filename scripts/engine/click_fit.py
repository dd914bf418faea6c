"""Whether a click counts for the music that came with it."""

import numpy as np

from .clicks import nearest_to_zero
from .rhythm import find_place, part_on_beats
from .song import add_up

# Of the song; what ends earlier may only count in.
LEAST_OF_CLICK = 0.5
# Of the rhythm that lies on the music's own beats; on those of another song's click lies next to nothing.
LEAST_SHARE = 0.25
# Of all rhythm; so much comes together by chance.
CHANCE_SHARE = 0.04
# Of all rhythm; with less of it on every beat, music may stress the halves, or each second beat.
LEAST_WHOLES = 0.2
# Of all rhythm; with less of it on sixths of the beat, the place of triplets is not sure.
LEAST_SIXTHS = 0.2
# So late after their beat do some instruments seem to begin.
LATE_SECONDS = 0.04


def counts_for(click, song, tempos):
    """Music may be recorded anew, and the click that lies beside it still be the old one."""
    if song.onsets is None:
        return True

    def share(beats):
        return share_on_beats(*follow(beats, song.onsets, song))

    beats = click["clickBeats"] if lasts(click, song) else count_evenly(click["tempoBpm"], song)
    return share(beats) > max([CHANCE_SHARE, *(LEAST_SHARE * share(count_evenly(bpm, song)) for bpm in tempos)])


def lies_beside(click, song):
    """Whether the music surely has its beats elsewhere. On their halves, those of a click may be right."""
    return distance_of(click["clickBeats"], click, song, 1 / 2) > LATE_SECONDS


def fits_worse_than_set(click, song):
    """Whether the set's click can take its place, which keeps one tempo and counts from the start of the files."""
    is_even = len(click["clickBeats"]) == 1 and len(click["clickAccents"]) < 2
    both = click["clickBeats"], count_evenly(click["tempoBpm"], song)
    own, of_set = (distance_of(beats, click, song, 1) for beats in both)
    return is_even and own > LATE_SECONDS > of_set


def lasts(click, song):
    return click["clickBeats"][-1][1] > LEAST_OF_CLICK * song.duration


def distance_of(beats, click, song, part):
    """How far they lie beside the nearest beat of the music, or part of one, in seconds; 0 where that is not sure."""
    if song.onsets is None or not lasts(click, song):
        return 0
    # A finished mix may begin earlier than its stems.
    parts = [stem.onsets for stem in song.stems if stem.onsets is not None and not stem.is_full_mix]
    rhythm, counted = follow(beats, add_up(parts) if parts else song.onsets, song)
    strikes = strikes_in_beat(beats, click["tempoBpm"])
    place = place_in_beat(rhythm, counted / strikes)
    return 0 if place is None else abs(nearest_to_zero(place, min(part, 1 / strikes))) * 60 / click["tempoBpm"]


def strikes_in_beat(beats, bpm):
    """Some clicks count eighths."""
    first, last, steps = max(beats, key=lambda run: run[2])
    return max(1, round(60 / bpm * steps / max(last - first, 1e-9)))


def place_in_beat(rhythm, counted):
    """How far a rhythm lies behind the beats that are counted at its moments, or at least behind a part of them; None
    where that is not sure."""
    place, parts = find_place(rhythm, counted), 2
    wholes, halves, thirds, sixths = (part_on_beats(rhythm, parts * counted) for parts in (1, 2, 3, 6))
    if place is None:
        if abs(thirds) < abs(halves) or abs(sixths) < LEAST_SIXTHS:
            return None
        place, parts = np.angle(thirds) / 6 / np.pi, 3
    if abs(wholes) > LEAST_WHOLES:
        place += round(parts * (np.angle(wholes) / 2 / np.pi - place)) / parts
    return place


def count_evenly(bpm, song):
    return [[0, song.duration, song.duration * bpm / 60]]


def follow(beats, onsets, song):
    """The rhythm while these beats are counted, all of it being 1, and how many have been at each of its moments."""
    rhythm = onsets.sum(axis=1)
    moments = np.arange(1, len(rhythm) + 1) / song.frames_per_second
    counted = np.full(len(rhythm), np.nan)
    for first, last, steps in beats:
        is_between = (moments >= first) & (moments < last)
        counted[is_between] = steps * (moments[is_between] - first) / (last - first)
    is_counted = ~np.isnan(counted)
    rhythm = (rhythm - rhythm.mean())[is_counted]
    return rhythm / (abs(rhythm).sum() + 1e-9), counted[is_counted]


def share_on_beats(rhythm, counted):
    """How much comes back with the beats or their parts: next to nothing with those of other music."""
    return max(abs(part_on_beats(rhythm, parts * counted)) for parts in range(1, 5))
