"""MP3 files that do not tell how long they are: the audio library guesses by their first frame, and stops there."""

import os
import re
from io import BytesIO
from itertools import product

BITRATES = 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320
LOW_BITRATES = 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160
# The second byte of a frame, the samples in it, and the rates that it can have.
KINDS = [
    (0xFA, 1152, BITRATES, (44100, 48000, 32000)),
    (0xF2, 576, LOW_BITRATES, (22050, 24000, 16000)),
    (0xE2, 576, LOW_BITRATES, (11025, 12000, 8000)),
]
# The sample rate, the samples and the bytes of a frame by its first three bytes.
FRAMES = {
    bytes([0xFF, kind | unchecked, bitrate_place << 4 | rate_place << 2 | padding << 1 | private]): (
        rate,
        samples,
        samples // 8 * bitrate * 1000 // rate + padding,
    )
    for kind, samples, bitrates, rates in KINDS
    for bitrate_place, bitrate in enumerate(bitrates, 1)
    for rate_place, rate in enumerate(rates)
    for unchecked, padding, private in product((0, 1), repeat=3)
}
# In a first frame without sound, most encoders note how many frames and bytes there are.
NOTE = re.compile(rb"(?:Xing|Info)\0\0\0[\x03\x07\x0b\x0f](.{4})(.{4})", re.DOTALL)
LONGEST_NOTE_START = 200
# Titles can follow the sound. What is longer can be another file, joined on.
LONGEST_TITLES = 4096


def tells_length(path):
    with open(path, "rb") as file:
        start = file.seek(size_of_tag(file.read(10)))
        note = NOTE.search(file.read(LONGEST_NOTE_START))
    return note is not None and os.path.getsize(path) <= start + int.from_bytes(note[2], "big") + LONGEST_TITLES


def size_of_tag(head):
    """Of the titles and pictures before the sound."""
    if not head.startswith(b"ID3"):
        return 0
    return 10 + sum(byte << shift for byte, shift in zip(head[6:], (21, 14, 7, 0)))


class Mp3Frames(BytesIO):
    """The sound of such a file alone: at what can lie between its frames, the library would stop, too."""

    def __init__(self, path):
        with open(path, "rb") as file:
            contents = file.read()
        frames = list(find_frames(contents, size_of_tag(contents[:10])))
        count = len(frames)
        note = NOTE.search(frames[0], 0, LONGEST_NOTE_START) if frames else None
        if note:
            # It stays, since it also tells what silence the encoder has added.
            count -= 1
            frames[0] = frames[0][: note.start(1)] + count.to_bytes(4, "big") + frames[0][note.end(1) :]
        sound = b"".join(frames)
        super().__init__(sound)
        self.size = len(sound)
        # None in older kinds than MP3, whose frames are all of one size, so that the library guesses right.
        _, samples_each, _ = frame_at(sound, 0)
        self.samples = count * samples_each

    def tell(self):
        """At its end it seems so long that no guess is too short: a first frame can have the size of 20 others."""
        place = super().tell()
        return 20 * place if place == self.size else place


def find_frames(contents, place):
    """What begins like a frame is one if it lies beside another."""
    end = None
    while (place := contents.find(b"\xff", place)) >= 0:
        rate, _, size = frame_at(contents, place)
        following = place + size
        is_frame = size > 0 and (place == end or frame_at(contents, following)[0] == rate)
        if is_frame and following <= len(contents):
            yield contents[place:following]
            place = end = following
        else:
            place += 1


def frame_at(contents, place):
    return FRAMES.get(contents[place : place + 3], (None, 0, 0))
