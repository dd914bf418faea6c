"""The audio engine. Without its libraries it can do nothing but say so."""

import os
import sys

from .answer import failure, reply

# Files are worked on side by side; inside one of them, further threads would only get in the way.
os.environ.setdefault("OPENBLAS_NUM_THREADS", "1")

try:
    import numpy
    import scipy
    import soundfile
except (ImportError, OSError) as error:
    reply(failure("missing_dependencies", f"{error}: install numpy, scipy, soundfile for {sys.executable}"))
    sys.exit(1)
