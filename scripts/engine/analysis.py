"""Everything that the engine measures: in each audio file, and in the files of a song together."""

from __future__ import annotations

from dataclasses import dataclass

import numpy as np

from .audio import highest_peak, open_audio, read_blocks
from .click_fit import counts_for, fits_worse_than_set, lies_beside
from .clicks import PeakLevels, even_runs, first_sound, measure_click
from .harmony import measure_note_use, measure_notes
from .loudness import LoudnessMeter, integrated_loudness
from .meter import METERS, Meter
from .rhythm import measure_rhythm, percussive_share
from .song import Song, Stem
from .sound import BandLevels, Pitches

# Below it there is no music to speak of, only a sound.
SHORTEST_MUSIC_SECONDS = 2
# What is played for the band alone says nothing about the song's key or sections, and must not decide them.
REFERENCE_ROLES = ("cue", "guide", "ltc", "timecode")
FULL_MIX_ROLES = ("master", "full mix")
# A bar looks the same in a picture with a quarter of the rows.
ROWS_TOGETHER = 4
# Of a stem's tempo: then the song needs no second opinion on how its beats are counted.
SURE = 0.8
CLICK_TEMPO = ("tempoBpm", "tempoConfidence", "tempoSource")


@dataclass
class Sound:
    """What one pass over a file leaves: its level, and small pictures of it."""

    duration: float
    peak: float
    energies: np.ndarray
    bands: BandLevels
    pitches: Pitches
    peaks: PeakLevels
    # The peaks and bands of each channel alone, where they were asked for.
    sides: list[tuple[PeakLevels, BandLevels]]


def analyse_file(path, role, is_whole_song=False):
    """What the file tells alone, and what its song needs of it: nothing of a click, for example."""
    sound = listen(path, each_side=is_whole_song)
    measured = {"ok": True, "durationSeconds": sound.duration}
    stem = None
    if sound.peak > 0:
        measured["peakDbfs"] = 20 * np.log10(sound.peak)
        measured["integratedLufs"] = integrated_loudness(sound.energies)
        measured["firstSoundSeconds"], measured["lastSoundSeconds"] = sound.peaks.sound_range()
        if sound.duration >= SHORTEST_MUSIC_SECONDS:
            music, stem = measure_music(sound, role.lower())
            measured |= music
            if stem and any(map(is_click, sound.sides)):
                measured["clickOnOneSide"] = True
    return tidy(measured), stem


def analyse_song(results, stems, deep):
    """Adds to the result of each stem what all of them tell together, in bars of the tempo that it was heard at."""
    song = Song(list(stems.values()))
    meter = None
    if click := find_click(results, stems, song):
        tempo = {name: click[name] for name in CLICK_TEMPO}
        for path in stems:
            results[path] |= tempo
        meter = meter_of(click)
    else:
        is_sure = any(results[path].get("tempoConfidence", 0) > SURE for path in stems)
        for path in stems:
            if bpm := results[path].get("tempoBpm"):
                results[path] |= tidy({"tempoBpm": song.exact_tempo(bpm, is_sure)})
    about_song = {"keepsTempo": song.keeps_tempo(), **describe_key(song.key())}
    # A full mix is mostly silent beside its stems. What it would add to them, its own result tells.
    loudness = {is_full_mix: song.loudness(is_full_mix) for is_full_mix in {stem.is_full_mix for stem in song.stems}}
    loudest = max(stem.peaks[0].max() for stem in song.stems)
    tempos = {results[path].get("tempoBpm") for path in stems}
    in_bars = {bpm: describe_bars(song, bpm, meter or song.meter(bpm), deep) for bpm in tempos}
    for path, stem in stems.items():
        begin = first_sound(*stem.peaks, loudest)
        together = {"songIntegratedLufs": loudness[stem.is_full_mix], "firstSoundSeconds": begin, **about_song}
        results[path] |= tidy(together | in_bars[results[path].get("tempoBpm")])


def find_click(results, stems, song):
    """The one that tells the tempo best, of those that count for the music. The result of each says whether it does."""
    clicks = [result for result in results.values() if result.get("clickDetected")]
    tempos = {results[path].get("tempoBpm") for path in stems} - {None}
    for click in clicks:
        if not counts_for(click, song, tempos) or fits_worse_than_set(click, song):
            leave_out(click)
        elif lies_beside(click, song):
            click["clickLiesBeside"] = True
    fitting = [click for click in clicks if "tempoBpm" in click]
    return max(fitting, key=lambda click: click["tempoConfidence"], default=None)


def meter_of(click):
    """None where it does not tell bars from beats."""
    if not click["clickAccents"]:
        return None
    first_runs = click["clickAccents"][0], click["clickBeats"][0]
    bar, beat = ((last - first) / max(1, steps) for first, last, steps in first_runs)
    beats = round(bar / beat) if beat else 0
    return Meter(beats, 0.95) if beats in METERS and abs(bar / beat - beats) < 0.1 else None


def leave_out(click):
    click["clickFits"] = False
    for name in (*CLICK_TEMPO, "clickOffsetSeconds"):
        del click[name]


def tidy(measured):
    """What cannot be measured is left out."""
    return {
        name: round(float(value), 3) if isinstance(value, (float, np.floating)) else value
        for name, value in measured.items()
        if value is not None
    }


def listen(path, each_side):
    with open_audio(path) as audio:
        rate = audio.samplerate
        meter = LoudnessMeter(rate, audio.channels)
        pictures = BandLevels(rate), Pitches(rate), PeakLevels(rate)
        sides = [(PeakLevels(rate), BandLevels(rate)) for _ in range(audio.channels if each_side else 0)]
        frames, peak = 0, 0.0
        for block in read_blocks(audio):
            channels = np.ascontiguousarray(block.T)
            frames += len(block)
            peak = max(peak, float(highest_peak(block)))
            meter.feed(channels)
            mono = channels.mean(axis=0)
            for picture in pictures:
                picture.feed(mono)
            for side, channel in zip(sides, channels):
                for picture in side:
                    picture.feed(channel)
    if frames == 0:
        raise ValueError(f"{path} holds no audio.")
    return Sound(frames / rate, peak, meter.result(), *pictures, sides)


def is_click(side):
    """Of playbacks for small shows, one side is for the band."""
    peaks, bands = side
    click = measure_click(peaks, bands.result(), bands.per_second)
    return click is not None and click.is_unmistakable


def measure_music(sound, role):
    levels, levels_per_second = sound.bands.result(), sound.bands.per_second
    is_click = "click" in role
    click = measure_click(sound.peaks, levels, levels_per_second, is_named=is_click)
    if click and (is_click or click.is_unmistakable):
        return {
            "tempoBpm": click.bpm,
            "tempoConfidence": 0.98 * click.steadiness,
            "tempoSource": "click_onset_regression",
            "clickDetected": True,
            "clickOffsetSeconds": click.offset_seconds,
            "clickBeats": even_runs(click.beats),
            "clickAccents": even_runs(click.accents),
        }, None
    if any(word in role for word in REFERENCE_ROLES):
        return {}, None
    rhythm, onsets, echoes = measure_rhythm(levels, levels_per_second)
    if is_click:
        return describe_rhythm(rhythm), None

    notes, in_tune = measure_notes(sound.pitches.result())
    stem = Stem(
        is_full_mix=any(word in role for word in FULL_MIX_ROLES),
        duration=sound.duration,
        energies=sound.energies,
        peaks=(sound.peaks.result(), sound.peaks.per_second),
        levels=(join_rows(levels), levels_per_second / ROWS_TOGETHER),
        notes=(notes, sound.pitches.per_second),
        note_use=measure_note_use(notes, in_tune),
        onsets=onsets,
        echoes=None if echoes is None else (echoes, levels_per_second),
    )
    return {"percussiveRatio": percussive_share(levels), **describe_rhythm(rhythm)}, stem


def join_rows(levels):
    whole = len(levels) // ROWS_TOGETHER * ROWS_TOGETHER
    return levels[:whole].reshape(-1, ROWS_TOGETHER, levels.shape[1]).mean(axis=1)


def describe_rhythm(rhythm):
    if rhythm is None:
        return {}
    return {
        "tempoBpm": rhythm.bpm,
        "tempoConfidence": rhythm.confidence,
        "tempoSource": "onset_repetition",
        "tempoMethodsAgreed": rhythm.methods_agree,
        "beatOffsetSeconds": rhythm.offset_seconds,
    }


def describe_bars(song, bpm, meter, deep):
    sections = {"sections": song.sections(bpm, meter, deep)}
    if meter is None:
        return sections
    # 3.5 quarters are seven eighths.
    denominator = 4 if meter.beats % 1 == 0 else 8
    return {
        "timeSignatureNumerator": round(meter.beats * denominator / 4),
        "timeSignatureDenominator": denominator,
        "timeSignatureConfidence": meter.confidence,
        **sections,
    }


def describe_key(key):
    if key is None:
        return {}
    return {
        "keyEstimate": key.note,
        "keyMode": key.mode,
        "keyConfidence": key.confidence,
        "keyWithParallel": f"{key.note} {key.mode} / {key.relative}",
    }
