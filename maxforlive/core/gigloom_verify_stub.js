// Runs in a js object: reads what the open set holds. Each function is a message from gigloom_core.js, whose
// first argument is the number of the question; the answer goes back under the same number.
autowatch = 1;
inlets = 1;
outlets = 1;

function tracks(question) {
	var names = children("tracks").map(function (track) {
		return String(track.get("name"));
	});
	outlet(0, ["answer", question].concat(names));
}

/** Beat and name of each locator in turn. */
function locators(question) {
	var answer = ["answer", question];
	children("cue_points").forEach(function (locator) {
		answer.push(Number(locator.get("time")), String(locator.get("name")));
	});
	outlet(0, answer);
}

function children(kind) {
	var found = [];
	var count = new LiveAPI("live_set").getcount(kind);
	for (var index = 0; index < count; index++) {
		found.push(new LiveAPI("live_set " + kind + " " + index));
	}
	return found;
}
