"""The one way in which the engine answers: a single JSON document on standard output."""

import json
import sys
from errno import errorcode


def answer(work):
    """Replies with the record that `work` returns, or with the reason why there is none."""
    try:
        record = work()
    except Exception as error:
        record = {**failure("engine_failed", reason_of(error)), **getattr(error, "facts", {})}
    reply(record)
    sys.exit(0 if record["ok"] else 1)


def reason_of(error):
    """The system's errors begin with their code: the application knows what each means for its user."""
    if isinstance(error, OSError) and error.errno in errorcode:
        return f"{errorcode[error.errno]}: {str(error).partition('] ')[2]}"
    return str(error) or type(error).__name__


def reply(record):
    json.dump(record, sys.stdout, allow_nan=False)


def failure(code, message):
    return {"ok": False, "errorCode": code, "errorMessage": message, "error": message, "results": {}}
