"""The one way in which the engine reads and writes audio files."""

import os
from contextlib import contextmanager, suppress
from errno import EBUSY
from itertools import chain
from math import ceil, gcd
from time import monotonic, sleep

import numpy as np
import soundfile

from .mp3 import Mp3Frames, tells_length

# Linux takes freed memory back at once, and clearing it again for every block costs as much as the work.
# After one large piece the allocator keeps what it has.
np.empty(31 * 2**20, np.uint8)

ENCODINGS = {16: "PCM_16", 24: "PCM_24", 32: "PCM_32"}
# A whole number, so that blocks stay whole when they change their rate.
BLOCK_SECONDS = 4
# 60 dB above full scale; what reaches further are other bytes, read as floating-point samples.
HIGHEST_PEAK = 1000
# Encoders do not agree on whether their padding belongs to the length.
MOST_PADDING_SECONDS = 0.2
# Behind its mark, a page has these bytes, the last of which counts those that tell its length.
OGG_PAGE_HEAD, LONGEST_OGG_PAGE = 23, 65307
# As long as the application waits for others that hold its files.
PATIENCE_SECONDS, PAUSE_SECONDS = 5, 0.05
NO_SOUND = np.zeros((0, 2), np.float32)


class AudioFile(soundfile.SoundFile):
    """Is read from start to end: wherever the library goes to a place in an MP3 file, sound can be missing."""

    def __init__(self, path):
        super().__init__(path)
        self.path, self.frames_read, self.expected_frames = path, 0, self.frames
        if self.format == "MP3" and not tells_length(path):
            mp3 = Mp3Frames(path)
            if mp3.samples > 0:
                self.close()
                super().__init__(mp3)
            # The library leaves out the encoder's silence, or has only a guess, which is too long.
            self.expected_frames = min(mp3.samples, self.frames)

    def seekable(self):
        """Otherwise it would go to the place where it is, before and after every block."""
        return False


def open_audio(path):
    open(path, "rb").close()  # Tells why a file cannot be opened; the library does not.
    audio = AudioFile(path)
    if not 2000 <= audio.samplerate <= 768000:
        audio.close()
        raise ValueError(f"{path} is damaged: it cannot have {audio.samplerate} samples a second.")
    return audio


def read_blocks(audio):
    """Frames in rows. Float files can hold numbers that are none; they play as silence."""
    for block in read_to_end(audio):
        if not highest_peak(block) < HIGHEST_PEAK:
            block = np.nan_to_num(block, nan=0, posinf=0, neginf=0)
            if highest_peak(block) > HIGHEST_PEAK:
                raise ValueError(f"{audio.path} holds no audio.")
        yield block


def read_to_end(audio):
    """A copy that broke off ends before the file says so; the library's own blocks would repeat the last one there."""
    is_decodable = True
    while is_decodable:
        block = np.empty((BLOCK_SECONDS * audio.samplerate, audio.channels), np.float32)
        try:
            block = audio.read(out=block)
        except soundfile.SoundFileError:
            # Where FLAC breaks off, the library fails, but has decoded all that came before.
            if audio.format != "FLAC" or audio.tell() <= 0:
                raise
            is_decodable = False
            block = block[: audio.tell() - audio.frames_read]
        if len(block) == 0:
            return
        audio.frames_read += len(block)
        yield block


def is_cut_off(audio):
    """Whether a copy broke off, once it is read to its end. The application knows it of WAV and AIFF files itself."""
    if audio.format == "OGG":
        return not ends_with_page(audio.path)
    return audio.expected_frames - audio.frames_read > MOST_PADDING_SECONDS * audio.samplerate


def ends_with_page(path):
    """Ogg files have no length, but their pages do."""
    with open(path, "rb") as file:
        file.seek(max(0, os.path.getsize(path) - LONGEST_OGG_PAGE))
        _, _, page = file.read().rpartition(b"OggS")
    head = page[:OGG_PAGE_HEAD]
    count = head[-1] if len(head) == OGG_PAGE_HEAD else 0
    return count > 0 and len(page) >= OGG_PAGE_HEAD + count + sum(page[OGG_PAGE_HEAD : OGG_PAGE_HEAD + count])


def highest_peak(samples):
    return max(samples.max(initial=0), -samples.min(initial=0))


def read_stereo(audio):
    for block in read_blocks(audio):
        yield np.repeat(block, 2, axis=1) if audio.channels == 1 else block[:, :2]


def resample(blocks, source_rate, rate):
    """Stereo blocks at another rate."""
    if source_rate == rate:
        yield from blocks
        return

    from scipy.signal import resample_poly

    up, down = rate // gcd(rate, source_rate), source_rate // gcd(rate, source_rate)
    # What the filter hears on either side of a block, in steps that are whole at both rates.
    margin = down * ceil(20 * max(1, down / up) / down)
    silence = before = np.zeros((margin, 2), np.float32)
    for block, following in with_following(blocks):
        after = np.concatenate([following[:margin], silence])[:margin]
        resampled = resample_poly(np.concatenate([before, block, after]), up, down)
        first = margin * up // down
        yield resampled[first : first + ceil(len(block) * up / down)]
        before = np.concatenate([before, block[-margin:]])[-margin:]


def with_following(blocks):
    """Each block together with the next; after the last comes an empty one."""
    blocks = iter(blocks)
    block = next(blocks, NO_SOUND)
    for following in chain(blocks, [NO_SOUND]):
        yield block, following
        block = following


@contextmanager
def new_audio_file(path, rate, bits, channels=2):
    """A file in the making, AIFF or WAV by its name, under which it appears only when it is whole."""
    unfinished = f"{path}.{os.getpid()}.part"
    container = "AIFF" if path.lower().endswith((".aif", ".aiff")) else "WAV"
    try:
        with soundfile.SoundFile(unfinished, "w", rate, channels, ENCODINGS[bits], format=container) as audio:
            yield AudioWriter(audio, bits)
        put_in_place(unfinished, path)
    except soundfile.SoundFileError:
        # The library hides what the system says, for example of a full disk. Whoever writes on hears it.
        with open(unfinished, "ab") as file:
            file.write(bytes(2**20))
        raise
    finally:
        with suppress(OSError):
            os.remove(unfinished)


def put_in_place(unfinished, path):
    """On Windows, a virus scanner can hold a new file for a moment."""
    give_up_at = monotonic() + PATIENCE_SECONDS
    while True:
        try:
            return os.replace(unfinished, path)
        except PermissionError as error:
            if monotonic() > give_up_at:
                raise OSError(EBUSY, "open in another program or write-protected", path) from error
        sleep(PAUSE_SECONDS)


class AudioWriter:
    def __init__(self, audio, bits):
        self.audio, self.bits, self.steps = audio, bits, 2 ** (bits - 1)
        self.dither = np.random.default_rng(0)
        self.frames, self.highest_step = 0, 0

    def write(self, block):
        samples = np.multiply(block, self.steps, dtype=np.float64)
        whole = np.rint(samples)
        if self.bits == 16:
            between_steps = (samples != whole).any(axis=0)
            whole = np.rint(samples + between_steps * self.dither.triangular(-1, 0, 1, samples.shape))
        whole = np.clip(whole, -self.steps, self.steps - 1, out=whole)
        self.audio.write(whole.astype(np.int32) << (32 - self.bits))
        self.frames += len(block)
        self.highest_step = max(self.highest_step, highest_peak(whole))

    @property
    def peak_db(self):
        return float(20 * np.log10(self.highest_step / self.steps)) if self.highest_step else None


def add_up(streams, read_each=map):
    """The sum of several streams of stereo blocks, always in the same order, until the longest has ended."""
    while True:
        blocks = list(read_each(lambda stream: next(stream, NO_SOUND), streams))
        total = np.zeros((max(map(len, blocks)), 2), np.float32)
        if len(total) == 0:
            return
        for block in blocks:
            total[: len(block)] += block
        yield total
