// What this device can do, by the names that GigLoom asks for. gigloom_core.js sends it as it stands.
module.exports = {
	canHandshakeRealRemote: true,
	canControlTransportReal: true,
	canObserveLivePosition: true,
	canObserveLiveTempo: true,
	canObserveLiveTracks: true,
	canObserveLiveMarkers: true,
	canRunRemoteVerifyReal: true,
	canExecuteRemotePatch: false,
};
