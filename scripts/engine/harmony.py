"""The key, from how much of the time each of the twelve notes sounds."""

from dataclasses import dataclass

import numpy as np

NOTES = ["C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"]
# How often each step above the keynote occurs in music of either mode (Albrecht and Shanahan, 2013).
NOTE_USE = {
    "major": [0.238, 0.006, 0.111, 0.006, 0.137, 0.094, 0.016, 0.214, 0.009, 0.080, 0.008, 0.081],
    "minor": [0.220, 0.006, 0.104, 0.123, 0.019, 0.103, 0.012, 0.214, 0.062, 0.022, 0.061, 0.052],
}
# Drums and noise have pitches too, but not in tune with each other.
LEAST_IN_TUNE = 0.18


@dataclass
class Key:
    note: str
    mode: str
    confidence: float
    relative: str


def measure_notes(pitches):
    """How much each note sounds, moment by moment, once it is known how the instruments are tuned."""
    steps = pitches.shape[1] // 12
    turns = np.exp(2j * np.pi * np.arange(pitches.shape[1]) / steps)
    tuning = pitches.sum(axis=0) @ turns / max(pitches.sum(), 1e-9)
    offset = round(np.angle(tuning) / (2 * np.pi) * steps)
    notes = np.roll(pitches, steps // 2 - offset, axis=1).reshape(len(pitches), 12, steps).sum(axis=2)
    return np.sqrt(notes), abs(tuning)


def measure_note_use(notes, in_tune):
    """How much of the sound each note has; None for sound without notes."""
    use = notes.mean(axis=0)
    return use / use.sum() if in_tune >= LEAST_IN_TUNE and use.std() > 0 else None


def measure_key(uses):
    """The key of stems that play together. A quiet one tells as much of it as a loud one."""
    if not uses:
        return None
    use = np.mean(uses, axis=0)
    matches = sorted(
        (np.corrcoef(use, np.roll(expected, keynote))[0, 1], keynote, mode)
        for mode, expected in NOTE_USE.items()
        for keynote in range(12)
    )
    (second, *_), (best, keynote, mode) = matches[-2:]
    if best < 0.4:
        return None
    above, relative_mode = (9, "minor") if mode == "major" else (3, "major")
    relative = f"{NOTES[(keynote + above) % 12]} {relative_mode}"
    return Key(NOTES[keynote], mode, float(best * min(1, 0.5 + 5 * (best - second))), relative)
