"""Measures audio files: analyze_audio.py --files FILE… [--deep-sections] [--roles ROLE…]"""

import json
import multiprocessing
import os
import sys
from argparse import ArgumentParser
from concurrent.futures import ProcessPoolExecutor
from threading import Thread

from engine.analysis import analyse_file, analyse_song
from engine.answer import answer, reason_of

# Windows can wait for no more than 61.
MOST_PROCESSES = 60


def analyse():
    parser = ArgumentParser()
    parser.add_argument("--files", nargs="+", required=True)
    parser.add_argument("--deep-sections", action="store_true")
    parser.add_argument("--roles", nargs="*", default=[])
    options = parser.parse_args()

    roles = dict(zip(options.files, options.roles))
    files = list(dict.fromkeys(options.files))
    processes = min(len(files), os.cpu_count() or 1, MOST_PROCESSES)
    # A fork has the libraries loaded already; other systems have no safe one.
    context = multiprocessing.get_context("fork" if sys.platform == "linux" else "spawn")
    with ProcessPoolExecutor(processes, context, initializer=end_with_parent) as pool:
        pending = {path: pool.submit(analyse_file, path, roles.get(path, ""), len(files) == 1) for path in files}
        heard = {path: outcome_of(future) for path, future in pending.items()}
    results = {path: result for path, (result, _) in heard.items()}
    stems = {path: stem for path, (_, stem) in heard.items() if stem}
    if stems:
        analyse_song(results, stems, options.deep_sections)
    return {"ok": True, "version": 1, "engineMarker": "gigloom-engine-1", "results": results}


def outcome_of(future):
    """A number that JSON has no word for fails its own file, not all of them."""
    try:
        result, stem = future.result()
        json.dumps(result, allow_nan=False)
        return result, stem
    except Exception as error:
        return {"ok": False, "error": reason_of(error)}, None


def end_with_parent():
    def wait():
        multiprocessing.parent_process().join()
        os._exit(1)

    Thread(target=wait, daemon=True).start()


if __name__ == "__main__":
    answer(analyse)
