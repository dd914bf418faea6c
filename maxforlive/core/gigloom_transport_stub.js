// Runs in a js object: the transport's end in Live. Each function is a message from gigloom_core.js, whose
// first argument is the number of the question; the answer goes back under the same number.
autowatch = 1;
inlets = 1;
outlets = 1;

function play(question) {
	song().call("continue_playing");
	outlet(0, "answer", question);
}

function stop(question) {
	song().call("stop_playing");
	outlet(0, "answer", question);
}

function seek(question, beat) {
	song().set("current_song_time", beat);
	outlet(0, "answer", question);
}

function state(question) {
	var live = song();
	var facts = ["is_playing", "current_song_time", "tempo", "signature_numerator", "signature_denominator"];
	var values = facts.map(function (fact) {
		return Number(live.get(fact));
	});
	outlet(0, ["answer", question].concat(values));
}

function song() {
	return new LiveAPI("live_set");
}
