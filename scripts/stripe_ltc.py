"""Lays timecode on one channel of a file and the programme, in mono, on the other.

stripe_ltc.py --program FILE --ltc FILE --output FILE --ltc-channel left|right
"""

from argparse import ArgumentParser

import numpy as np

from engine.answer import answer
from engine.audio import add_up, new_audio_file, open_audio, read_stereo, resample


def stripe():
    parser = ArgumentParser()
    parser.add_argument("--program", required=True)
    parser.add_argument("--ltc", required=True)
    parser.add_argument("--output", required=True)
    parser.add_argument("--ltc-channel", choices=["left", "right"], default="right")
    options = parser.parse_args()

    program, timecode = open_audio(options.program), open_audio(options.ltc)
    rate, bits = program.samplerate, {"PCM_16": 16, "PCM_32": 32}.get(program.subtype, 24)
    left, right = np.eye(2, dtype=np.float32)
    ltc_side, program_side = (left, right) if options.ltc_channel == "left" else (right, left)
    signals = [
        (block.mean(axis=1, keepdims=True) * program_side for block in read_stereo(program)),
        (block * ltc_side for block in resample(read_stereo(timecode), timecode.samplerate, rate)),
    ]
    with new_audio_file(options.output, rate, bits) as output:
        for block in add_up(signals):
            output.write(block)
        # The result can take the programme's own place, which Windows allows no file that is open.
        program.close()
    return {
        "ok": True,
        "output_path": options.output,
        "output_duration_seconds": output.frames / rate,
        "ltc_duration_seconds": timecode.frames_read / timecode.samplerate,
    }


if __name__ == "__main__":
    answer(stripe)
