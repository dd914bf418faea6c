"""Everything that the engine measures in one audio file."""

from __future__ import annotations

from dataclasses import dataclass

import numpy as np

from .audio import highest_peak, open_audio, read_blocks
from .clicks import PeakLevels, measure_click
from .harmony import measure_key, measure_notes
from .loudness import LoudnessMeter
from .rhythm import measure_rhythm, percussive_share
from .sound import BandLevels, Pitches
from .structure import measure_sections

# Below it there is no music to speak of, only a sound.
SHORTEST_MUSIC_SECONDS = 2
# What is played for the band alone says nothing about the song's key or sections, and must not decide them.
REFERENCE_ROLES = ("cue", "guide", "ltc", "timecode")


@dataclass
class Sound:
    """What one pass over a file leaves: its level, and small pictures of it."""

    duration: float
    peak: float
    loudness: float | None
    bands: BandLevels
    pitches: Pitches
    peaks: PeakLevels


def analyse_file(path, role, deep):
    """What cannot be measured is left out."""
    sound = listen(path)
    measured = {"ok": True, "durationSeconds": sound.duration}
    if sound.peak > 0:
        measured["peakDbfs"] = 20 * np.log10(sound.peak)
        measured["integratedLufs"] = sound.loudness
        if sound.duration >= SHORTEST_MUSIC_SECONDS:
            measured |= measure_music(sound, role, deep)
    return {
        name: round(float(value), 3) if isinstance(value, (float, np.floating)) else value
        for name, value in measured.items()
        if value is not None
    }


def listen(path):
    with open_audio(path) as audio:
        rate = audio.samplerate
        meter = LoudnessMeter(rate, audio.channels)
        pictures = BandLevels(rate), Pitches(rate), PeakLevels(rate)
        frames, peak = 0, 0.0
        for block in read_blocks(audio):
            channels = np.ascontiguousarray(block.T)
            frames += len(block)
            peak = max(peak, float(highest_peak(block)))
            meter.feed(channels)
            mono = channels.mean(axis=0)
            for picture in pictures:
                picture.feed(mono)
    if frames == 0:
        raise ValueError(f"{path} holds no audio.")
    return Sound(frames / rate, peak, meter.result(), *pictures)


def measure_music(sound, role, deep):
    levels, levels_per_second = sound.bands.result(), sound.bands.per_second
    is_click = "click" in role.lower()
    click = measure_click(sound.peaks.result(), sound.peaks.per_second, levels, levels_per_second)
    if click and (is_click or click.is_unmistakable):
        return {
            "tempoBpm": click.bpm,
            "tempoConfidence": 0.98 * click.steadiness,
            "tempoSource": "click_onset_regression",
            "clickDetected": True,
        }
    if any(word in role.lower() for word in REFERENCE_ROLES):
        return {}
    rhythm = describe_rhythm(measure_rhythm(levels, levels_per_second))
    if is_click:
        return rhythm

    notes, in_tune = measure_notes(sound.pitches.result())
    measured = {
        "percussiveRatio": percussive_share(levels),
        **rhythm,
        **describe_key(measure_key(notes, in_tune)),
    }
    # A sound without a pulse changes in the time of a usual bar.
    bar_seconds = 60 / measured.get("tempoBpm", 120) * measured.get("timeSignatureNumerator", 4)
    measured["sections"] = measure_sections(
        levels, levels_per_second, notes, sound.pitches.per_second, bar_seconds, sound.duration, deep
    )
    return measured


def describe_rhythm(rhythm):
    if rhythm is None:
        return {}
    tempo = {
        "tempoBpm": rhythm.bpm,
        "tempoConfidence": rhythm.confidence,
        "tempoSource": "onset_repetition",
        "tempoMethodsAgreed": rhythm.methods_agree,
    }
    if rhythm.beats_per_bar is None:
        return tempo
    return {
        **tempo,
        "timeSignatureNumerator": rhythm.beats_per_bar,
        "timeSignatureDenominator": 4,
        "timeSignatureConfidence": rhythm.meter_confidence,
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
