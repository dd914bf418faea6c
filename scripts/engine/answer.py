"""The one way in which the engine answers: a single JSON document on standard output."""

import json
import sys


def answer(work):
    """Replies with the record that `work` returns, or with the reason why there is none."""
    try:
        record = work()
    except Exception as error:
        record = failure("engine_failed", str(error) or type(error).__name__)
    reply(record)
    sys.exit(0 if record["ok"] else 1)


def reply(record):
    json.dump(record, sys.stdout, allow_nan=False)


def failure(code, message):
    return {"ok": False, "errorCode": code, "errorMessage": message, "error": message, "results": {}}
