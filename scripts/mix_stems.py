"""Mixes stems into one stereo file; the same stems always give the same bytes.

mix_stems.py --stems FILE… --output FILE [--rate HZ] [--bit-depth 16|24|32] [--target-peak-dbfs DB]
"""

from argparse import ArgumentParser
from concurrent.futures import ThreadPoolExecutor

from engine.answer import answer
from engine.audio import WavFile, add_up, open_audio, read_stereo, resample
from engine.limiter import Limiter


def mix():
    parser = ArgumentParser()
    parser.add_argument("--stems", nargs="+", required=True)
    parser.add_argument("--output", required=True)
    parser.add_argument("--rate", type=int, default=48000)
    parser.add_argument("--bit-depth", type=int, choices=[16, 24, 32], default=24)
    parser.add_argument("--target-peak-dbfs", type=float, default=-1)
    options = parser.parse_args()

    stems = [open_audio(path) for path in options.stems]
    limiter = Limiter(options.rate, options.target_peak_dbfs)
    with WavFile(options.output, options.rate, options.bit_depth) as output:
        for block in limiter.limit(sum_of(stems, options.rate)):
            output.write(block)

    reply = {
        "ok": True,
        "output_path": options.output,
        "output_duration_seconds": output.frames / options.rate,
        "stems": [{"path": stem.name, "duration_seconds": stem.frames / stem.samplerate} for stem in stems],
        "limiter_engaged": limiter.lowest_gain_db < 0,
    }
    if limiter.lowest_gain_db < 0:
        reply["limiter_gain_linear"] = 10 ** (limiter.lowest_gain_db / 20)
    if output.peak_db is not None:
        reply["peak_after_limit_dbfs"] = output.peak_db
    return reply


def sum_of(stems, rate):
    """Stems of one rate are added first, so that only their sum needs another one."""
    with ThreadPoolExecutor() as pool:
        sums = []
        for stem_rate in dict.fromkeys(stem.samplerate for stem in stems):
            streams = [read_stereo(stem) for stem in stems if stem.samplerate == stem_rate]
            sums.append(resample(add_up(streams, pool.map), stem_rate, rate))
        yield from add_up(sums)


if __name__ == "__main__":
    answer(mix)
