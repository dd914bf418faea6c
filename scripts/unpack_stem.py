"""Makes a stem one that Live plays: unpacked and, of surround sound, the front pair, as in a mix.

unpack_stem.py --input FILE --output FILE
"""

from argparse import ArgumentParser

from engine.answer import answer
from engine.audio import is_cut_off, new_audio_file, open_audio, read_blocks


def unpack():
    parser = ArgumentParser()
    parser.add_argument("--input", required=True)
    parser.add_argument("--output", required=True)
    options = parser.parse_args()

    with open_audio(options.input) as stem:
        bits = 16 if stem.subtype == "PCM_16" else 24
        with new_audio_file(options.output, stem.samplerate, bits, min(stem.channels, 2)) as output:
            for block in read_blocks(stem):
                output.write(block[:, :2])
        return {
            "ok": True,
            "output_path": options.output,
            "output_duration_seconds": output.frames / stem.samplerate,
            "channels": stem.channels,
            "cut_off": is_cut_off(stem),
        }


if __name__ == "__main__":
    answer(unpack)
