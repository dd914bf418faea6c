"""Mixes stems into one stereo file; the same stems always give the same bytes.

mix_stems.py --stems FILE… --output FILE [--rate HZ] [--bit-depth 16|24|32] [--target-peak-dbfs DB]
"""

from argparse import ArgumentParser
from concurrent.futures import ThreadPoolExecutor
from contextlib import contextmanager

from engine.answer import answer, reason_of
from engine.audio import add_up, is_cut_off, new_audio_file, open_audio, read_stereo, resample
from engine.limiter import Limiter


class UnreadableStems(Exception):
    """Tells all of them, by their places in the list: without them, the others can be mixed."""

    def __init__(self, paths, faults):
        super().__init__("; ".join(f"{path}: {reason}" for path, reason in faults.items()))
        self.facts = {"unreadable_stems": [place for place, path in enumerate(paths) if path in faults]}


def mix():
    parser = ArgumentParser()
    parser.add_argument("--stems", nargs="+", required=True)
    parser.add_argument("--output", required=True)
    parser.add_argument("--rate", type=int, default=48000)
    parser.add_argument("--bit-depth", type=int, choices=[16, 24, 32], default=24)
    parser.add_argument("--target-peak-dbfs", type=float, default=-1)
    options = parser.parse_args()

    stems, faults = [], {}
    for path in options.stems:
        with noting_fault(path, faults):
            stems.append(open_audio(path))
    if faults:
        raise UnreadableStems(options.stems, faults)

    limiter = Limiter(options.rate, options.target_peak_dbfs)
    with new_audio_file(options.output, options.rate, options.bit_depth) as output:
        for block in limiter.limit(sum_of(stems, options.rate, faults)):
            output.write(block)
        if faults:
            raise UnreadableStems(options.stems, faults)

    reply = {
        "ok": True,
        "output_path": options.output,
        "output_duration_seconds": output.frames / options.rate,
        "stems": [
            {"path": stem.path, "duration_seconds": stem.frames_read / stem.samplerate, "cut_off": is_cut_off(stem)}
            for stem in stems
        ],
        "limiter_engaged": limiter.lowest_gain_db < 0,
    }
    if limiter.lowest_gain_db < 0:
        reply["limiter_gain_linear"] = 10 ** (limiter.lowest_gain_db / 20)
    if output.peak_db is not None:
        reply["peak_after_limit_dbfs"] = output.peak_db
    return reply


@contextmanager
def noting_fault(path, faults):
    try:
        yield
    except (OSError, RuntimeError, ValueError) as error:
        faults[path] = reason_of(error)


def sum_of(stems, rate, faults):
    """Stems of one rate are added first, so that only their sum needs another one."""
    with ThreadPoolExecutor() as pool:
        sums = []
        for stem_rate in dict.fromkeys(stem.samplerate for stem in stems):
            streams = [sound_of(stem, faults) for stem in stems if stem.samplerate == stem_rate]
            sums.append(resample(add_up(streams, pool.map), stem_rate, rate))
        yield from add_up(sums)


def sound_of(stem, faults):
    """A damaged stem falls silent, and the others go on: further ones can be damaged near their end."""
    with noting_fault(stem.path, faults):
        yield from read_stereo(stem)


if __name__ == "__main__":
    answer(mix)
