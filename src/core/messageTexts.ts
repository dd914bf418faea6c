import type { Language } from "./language.ts";

/**
 * What the user reads of planning and export, in both languages: what happened, and what to do next. A text
 * about one song does not name it; its name goes before.
 */
export const MESSAGE_TEXTS = {
	// Why the show cannot be built. These are codes of the plan's issues: {file} is what an issue is about, {text}
	// what it says itself.
	build_no_project: {
		de: "Das Projekt hat keinen Namen. Einen Namen eingeben.",
		en: "The project has no name. Enter one.",
	},
	build_no_songs: {
		de: "Die Setlist ist leer. Songs hinzufügen.",
		en: "The setlist is empty. Add songs.",
	},
	build_plan_internal_error: {
		de: "Der Export konnte nicht geplant werden: {text}",
		en: "The export could not be planned: {text}",
	},
	empty_song_name: {
		de: "{file} hat keinen Namen. Dem Song einen Namen geben.",
		en: "{file} has no name. Give the song one.",
	},
	build_no_buildable_items: {
		de: "Kein Stem kann ins Set: Alle sind ausgeschlossen, ignoriert oder unlesbar. Dateien ersetzen oder im Song wieder aktivieren.",
		en: "No stem can go into the set: all are excluded, ignored or unreadable. Replace the files, or switch them on again in the song.",
	},
	build_invalid_mapping: {
		de: "Kein Stem hat einen Platz im Set. In den Songs die Rollen prüfen.",
		en: "No stem has a place in the set. Check the roles in the songs.",
	},
	template_routing_blocker: {
		de: "Das Routing des Projekts passt nicht zu seinen Stems. In den Songs die Rollen prüfen.",
		en: "The project’s routing does not fit its stems. Check the roles in the songs.",
	},
	stem_file_unreadable: {
		de: "„{file}“ ist nicht lesbar. Die Datei ersetzen oder reparieren.",
		en: "“{file}” cannot be read. Replace or repair the file.",
	},
	stem_without_slot: {
		de: "„{file}“ hat keine Rolle. Im Song eine Rolle wählen.",
		en: "“{file}” has no role. Choose one in the song.",
	},
	stem_slot_routing_missing: {
		de: "Das Routing hat keinen Platz für „{file}“. Im Song eine andere Rolle wählen.",
		en: "The routing has no place for “{file}”. Choose another role in the song.",
	},
	stem_slot_group_disabled: {
		de: "Die Gruppe für „{file}“ ist ausgeschaltet. Im Song eine andere Rolle wählen.",
		en: "The group for “{file}” is switched off. Choose another role in the song.",
	},
	technical_track_missing: {
		de: "Die Spur für „{file}“ ist ausgeschaltet. Im Song eine andere Rolle wählen.",
		en: "The track for “{file}” is switched off. Choose another role in the song.",
	},

	// Why there is no new set.
	template_missing: {
		de: "Kein Ableton-Template gewählt.",
		en: "No Ableton template is chosen.",
	},
	template_invalid_extension: {
		de: "Template-Datei ist keine .als.",
		en: "The template file is no Live set (.als).",
	},
	template_not_found: {
		de: "Template-Datei nicht gefunden.",
		en: "The template file was not found.",
	},
	template_damaged: {
		de: "Die Template-Datei ist beschädigt. Ein anderes Template wählen.",
		en: "The template file is damaged. Choose another template.",
	},
	template_placeholder_blocked: {
		de: "Template enthält MOCK_ALS_PLACEHOLDER und wird nicht als echte .als genutzt.",
		en: "The template holds MOCK_ALS_PLACEHOLDER and is not used as a real Live set.",
	},
	set_reference_missing: {
		de: "Das Set wurde nicht fertig ({failure}): Das Referenz-Set von GigLoom fehlt oder ist beschädigt. GigLoom neu installieren.",
		en: "The set was not finished ({failure}): GigLoom’s reference set is missing or damaged. Install GigLoom again.",
	},
	set_length_unknown: {
		de: "Das Set wurde nicht fertig ({failure}): Ohne Stem ist die Länge von {songs} nicht bekannt. Stems hinzufügen oder den Song entfernen.",
		en: "The set was not finished ({failure}): without a stem, the length of {songs} is not known. Add stems or remove the song.",
	},
	set_without_stems: {
		de: "Das Set wurde nicht fertig ({failure}): Stems sind nicht ins Set gekommen. Die Warnungen nennen die Gründe.",
		en: "The set was not finished ({failure}): stems did not reach the set. The warnings say why.",
	},
	set_stems_vanished: {
		de: "Während des Exports sind Stems aus dem Projektordner verschwunden, vielleicht durch einen zweiten Export. Das letzte Set ist geblieben. Bitte noch einmal exportieren.",
		en: "Stems have vanished from the project folder during the export, perhaps because of a second export. The last set has stayed. Please export again.",
	},
	set_profile_unknown: {
		de: "Gold-Profil wurde im Simple-Pfad nicht korrekt propagiert.",
		en: "There is no new set: it can only be built with GigLoom’s own playback profile.",
	},
	set_not_verified: {
		de: "Das Set wurde nicht fertig ({failure}): Die Stufe davor ist noch nicht in Live geprüft.",
		en: "The set was not finished ({failure}): the stage before has not been checked in Live yet.",
	},
	template_verify_blocked: {
		de: "Template Manifest Verify blockiert Template Copy Build.",
		en: "The template’s manifest does not allow a build: its verification found blockers.",
	},
	set_failed: {
		de: "Das Set wurde nicht fertig ({failure}): Das ist ein Fehler in GigLoom. In den Einstellungen ein Diagnose-Bundle erzeugen und melden.",
		en: "The set was not finished ({failure}): this is a fault in GigLoom. Make a diagnostic bundle in the settings and report it.",
	},
	set_without_automation: {
		de: "Tempo, Taktarten, Locators und Fader fehlen im Set. In Live ergänzen.",
		en: "The set has no tempo, meters, locators and faders. Add them in Live.",
	},
	build_process_ended: {
		de: "Build-Prozess unerwartet beendet (Code {code}). Details: gigloom.log",
		en: "The build process ended unexpectedly (code {code}). Details: gigloom.log",
	},

	// Stems that the set lacks, or plays otherwise than its user may think.
	source_missing: {
		de: "Quelldatei fehlt: {file}",
		en: "Source file is missing: {file}",
	},
	source_missing_copy_plays: {
		de: "Quelldatei fehlt: {file}. Das Set spielt die Kopie aus dem Projektordner.",
		en: "Source file is missing: {file}. The set plays the copy in the project’s folder.",
	},
	sources_missing_copies_play: {
		de: "Quelldateien fehlen. Das Set spielt ihre Kopien aus dem Projektordner.",
		en: "Source files are missing. The set plays their copies in the project’s folder.",
	},
	stems_renamed_old_play: {
		de: "Neben den Stems liegen andere Audiodateien, die nicht zur Show gehören. Das Set spielt noch die alten Stems. Sind die anderen ein neuer Mix, ihnen die alten Namen geben und das Set neu erstellen.",
		en: "Beside the stems lie other audio files, which are not in the show. The set still plays the old stems. If the others are a new mix, give them the old names and make the set again.",
	},
	stems_older_copies_play: {
		de: "Die Stems auf diesem Computer sind älter als die des letzten Exports. Das Set spielt die neueren Kopien aus dem Projektordner. Sollen die älteren spielen, sie noch einmal an ihren Platz exportieren oder kopieren.",
		en: "The stems on this computer are older than those of the last export. The set plays the newer copies in the project’s folder. To play the older ones, bounce or copy them to their places again.",
	},
	stems_may_be_old: {
		de: "Ein früheres Set hatte andere Stems, die neuer sein können. Dieses spielt die, die jetzt an ihrem Platz liegen. Sind das nicht die neuesten, die neuesten dorthin legen und das Set neu erstellen; die früheren liegen im Projektordner unter „Samples“.",
		en: "An earlier set had other stems, which may be newer. This one plays those that lie in their places now. If they are not the latest, put the latest there and make the set again; the others are in the project’s folder, under “Samples”.",
	},
	source_unreadable: {
		de: "Quelldatei nicht lesbar: {file}",
		en: "Source file cannot be read: {file}",
	},
	source_not_unpacked: {
		de: "„{file}“ fehlt im Set, weil es sich nicht umwandeln ließ. Als Stereo-WAV neu exportieren.",
		en: "“{file}” is missing from the set, because it could not be converted. Export it again as a stereo WAV.",
	},
	stem_ignored: {
		de: "Ignore-Stem übersprungen: {file}",
		en: "Ignored stem left out: {file}",
	},
	stem_format_unsupported: {
		de: "„{file}“ fehlt im Set, weil sich das Format nicht lesen lässt. Als WAV neu exportieren.",
		en: "“{file}” is missing from the set, because its format cannot be read. Export it again as WAV.",
	},
	stem_role_unknown: {
		de: "„{file}“ fehlt im Set, weil die Rolle nicht erkannt wurde. Im Song eine Rolle wählen.",
		en: "“{file}” is missing from the set, because its role is not known. Choose one in the song.",
	},
	stem_without_lane: {
		de: "„{file}“ fehlt im Set, weil in „{group}“ keine Spur mehr frei ist. Stems zusammenmischen.",
		en: "“{file}” is missing from the set, because no track is left in “{group}”. Mix stems together.",
	},
	stem_without_track: {
		de: "„{file}“ fehlt im Set, weil das Template keine Spur dafür hat. Ein anderes Template wählen.",
		en: "“{file}” is missing from the set, because the template has no track for it. Choose another template.",
	},
	stem_vanished: {
		de: "„{file}“ fehlt im Set, weil die Datei nicht da ist. Die Datei zurücklegen oder neu importieren.",
		en: "“{file}” is missing from the set, because the file is gone. Put it back, or import it again.",
	},
	stem_without_audio: {
		de: "„{file}“ fehlt im Set, weil es keine Audiodatei ist. Die Audiodatei selbst importieren.",
		en: "“{file}” is missing from the set, because it is no audio file. Import the audio file itself.",
	},
	stem_to_place: {
		de: "„{file}“ fehlt im Set. In Live auf „{track}“ legen.",
		en: "“{file}” is missing from the set. Place it on “{track}” in Live.",
	},
	stem_not_planned: {
		de: "„{file}“ fehlt im Set, weil die Datei in keinem Plan steht. Das Projekt neu exportieren.",
		en: "“{file}” is missing from the set, because no plan holds it. Export the project again.",
	},
	stem_cut_by_next_song: {
		de: "„{file}“ endet, sobald „{nextSong}“ beginnt, weil in „{group}“ keine Spur mehr frei ist. Abstand der Songs vergrößern oder Stems zusammenmischen.",
		en: "“{file}” ends where “{nextSong}” begins, because no track is left in “{group}”. Leave more room between the songs, or mix stems together.",
	},
	stem_truncated: {
		de: "„{file}“ ist abgeschnitten und verstummt zu früh. Neu exportieren oder kopieren.",
		en: "“{file}” is cut off and falls silent too early. Export or copy it again.",
	},
	stem_at_other_tempo: {
		de: "„{file}“ läuft mit {heard} BPM, der Song mit {bpm} BPM. Vielleicht ist die Datei von einem älteren Mix oder aus einem anderen Song. Sie neu exportieren oder entfernen.",
		en: "“{file}” plays at {heard} BPM, but the song at {bpm} BPM. The file may be of an older mix or another song. Export it again, or remove it.",
	},
	stem_front_pair: {
		de: "„{file}“ hat mehr als zwei Kanäle, und das Set spielt nur die ersten beiden. Sollen alle klingen, in Stereo neu exportieren.",
		en: "“{file}” has more than two channels, and the set plays only the first two. To hear them all, export it again in stereo.",
	},
	older_mix_sounds_too: {
		de: "„{file}“ ist vielleicht von einem älteren Mix und klingt zugleich mit dem neuen. Wenn ja, im Tab „Lautstärke“ stummschalten.",
		en: "“{file}” may be of an older mix, and sounds on top of the new one. If so, mute it in the “Volume” tab.",
	},
	song_repeated: {
		de: "Der Song steht mehrmals in der Setlist. Ist einer davon ein älterer Mix, ihn entfernen. Nachgelieferte Stems gehören in den Tab „Stems“ des anderen.",
		en: "The song is in the setlist more than once. If one of them is an older mix, remove it. Stems that came later belong in the “Stems” tab of the other.",
	},
	song_repeated_as: {
		de: "„{other}“ ist vielleicht derselbe Song in einem anderen Mix. Ist einer davon älter, ihn entfernen oder ihm den neuen Mix geben.",
		en: "“{other}” may be the same song in another mix. If one of them is older, remove it or give it the new mix.",
	},
	full_mix_sounds_too: {
		de: "Der Full Mix „{file}“ klingt zusätzlich zu den einzelnen Stems. Den Full Mix stummschalten.",
		en: "The full mix “{file}” sounds on top of the single stems. Mute the full mix.",
	},
	full_mix_silent: {
		de: "Der Full Mix „{file}“ ist stumm, weil der Song einzelne Instrumente hat.",
		en: "The full mix “{file}” is muted, because the song has single instruments.",
	},

	// What else to know before the show.
	set_is_template_copy: {
		de: "ALS Writer nicht aktiv (Feature Flag aus).",
		en: "The set is a plain copy of its template, as the export asked for.",
	},
	tempo_unknown: {
		de: "Das Tempo ist nicht bekannt, Click und Takte laufen mit 120 BPM. Im Song das Tempo eintragen. Hat er keines, genügt ein beliebiger Wert, bei ausgeschaltetem „Click-Track generieren“.",
		en: "The tempo is not known; click and bars run at 120 BPM. Enter the tempo in the song. If it has none, any value will do, with “Generate click track” switched off.",
	},
	click_ends_early: {
		de: "Der Click „{file}“ endet bei {time}, danach hört die Band keinen mehr. Ihn stummschalten: Dann spielt der generierte Click.",
		en: "The click “{file}” ends at {time}, and the band hears none after that. Mute it: the generated click then plays.",
	},
	only_click_ends_early: {
		de: "Der Click „{file}“ endet bei {time}, danach hört die Band keinen mehr. Ihn stummschalten und „Click-Track generieren“ einschalten.",
		en: "The click “{file}” ends at {time}, and the band hears none after that. Mute it, and switch on “Generate click track”.",
	},
	changing_click_ends_early: {
		de: "Der Click „{file}“ endet bei {time}, danach hört die Band keinen mehr. Ihn bis zum Ende des Songs neu exportieren.",
		en: "The click “{file}” ends at {time}, and the band hears none after that. Export it again up to the end of the song.",
	},
	click_outlasts_music: {
		de: "Nach dem Ende der Stems läuft der generierte Click weiter, bis auch die stumme Datei „{file}“ endet. Wenn dort niemand spielt, sie aus dem Song entfernen.",
		en: "After the stems have ended, the generated click plays on until the silent file “{file}” ends, too. If nobody plays there, remove it from the song.",
	},
	click_on_one_side: {
		de: "Eine Seite von „{file}“ ist ein Click, den das Publikum hört. Eine Datei ohne ihn verwenden.",
		en: "One side of “{file}” is a click, which the audience hears. Use a file without it.",
	},
	own_click_beside_music: {
		de: "Der Click „{file}“ läuft versetzt zur Musik. Ihn neu exportieren, ab derselben Stelle wie die Stems.",
		en: "The click “{file}” is out of time with the music. Export it again from the same point as the stems.",
	},
	counted_in_twice: {
		de: "Nach dem Vorzähler ist anfangs nur der Click zu hören. Zählt schon dieser die Band ein, den Vorzähler auf 0 Takte stellen.",
		en: "After the count-in, only the click is heard at first. If that already counts the band in, set the count-in to 0 bars.",
	},
	not_counted_in: {
		de: "Die Musik beginnt erst nach einer Stille, und nichts führt die Band dorthin. „Click-Track generieren“ einschalten.",
		en: "The music begins after some silence, and nothing leads the band there. Switch on “Generate click track”.",
	},
	counted_in_at_other_tempo: {
		de: "Der Vorzähler läuft mit {bpm} BPM, der Click des Songs beginnt aber mit {heard} BPM. {heard} BPM eintragen. Wechselt der Click später das Tempo, folgen ihm Cues und Sektionen von selbst.",
		en: "The count-in plays at {bpm} BPM, but the song's own click begins at {heard} BPM. Enter {heard} BPM. Where the click changes its tempo later, cues and sections follow it by themselves.",
	},
	first_bar_guessed: {
		de: "Vorzähler und Takte beginnen vielleicht an der falschen Stelle. Reinhören und, falls es nicht stimmt, den Song neu analysieren. Hilft das nicht, alle Dateien ab einem Taktstrich neu exportieren.",
		en: "Count-in and bars may begin in the wrong place. Listen to it and, if it is wrong, re-analyze the song. If that does not help, export all files again from a bar line.",
	},
	bars_at_other_tempo: {
		de: "Vorzähler, Cues und Sektionen laufen mit {bpm} BPM, die Musik mit {heard} BPM, in Vierteln gezählt. {heard} BPM eintragen.",
		en: "Count-in, cues and sections run at {bpm} BPM, but the music at {heard} BPM, counted in quarters. Enter {heard} BPM.",
	},
	click_beside_music: {
		de: "Der generierte Click läuft versetzt zur Musik, weil die Stems nicht auf einem Schlag beginnen. Sie ab einem Taktstrich schneiden oder neu exportieren, einen passenden Click als Stem hinzufügen, der dann an seiner Stelle spielt, oder „Click-Track generieren“ ausschalten.",
		en: "The generated click is out of time with the music, because the stems do not begin on a beat. Cut them or export them again from a bar line, add a click that fits them as a stem, which then plays in its place, or switch off “Generate click track”.",
	},
	click_may_lie_between: {
		de: "Der generierte Click läuft vielleicht um einen halben Schlag versetzt, denn die Musik beginnt zwischen zweien seiner Schläge. Reinhören und, falls es so ist, die Stems ab einem Taktstrich schneiden oder neu exportieren.",
		en: "The generated click may be half a beat off, since the music begins between two of its beats. Listen to it and, if it is, cut the stems or export them again from a bar line.",
	},
	click_at_other_tempo: {
		de: "Der generierte Click läuft mit {bpm} BPM und damit der Musik davon: Die Analyse hat {heard} BPM gehört, in Vierteln gezählt. Stems behalten ihr Tempo. Sie im neuen exportieren oder {heard} BPM eintragen.",
		en: "The generated click plays at {bpm} BPM and drifts away from the music, in which the analysis heard {heard} BPM, counted in quarters. Stems keep their tempo: export them at the new one, or enter {heard} BPM.",
	},
	click_in_other_meter: {
		de: "Der generierte Click bleibt nicht bei der Musik, in der die Analyse {heard} gehört hat. Diese Taktart eintragen, oder einen eigenen Click als Stem hinzufügen, der dann an seiner Stelle spielt.",
		en: "The generated click does not stay with the music, in which the analysis heard {heard}. Enter this time signature, or add a click of your own as a stem, which then plays in its place.",
	},
	click_of_other_music: {
		de: "Der Click „{file}“ passt nicht zur Musik, vielleicht gehört er zu einer älteren Aufnahme. An seiner Stelle spielt der generierte mit {bpm} BPM, dem Tempo der Musik. Den Click neu exportieren oder seine Datei löschen, dann den Song neu analysieren.",
		en: "The click “{file}” does not fit the music and may belong to an older recording. The generated one plays in its place at {bpm} BPM, the tempo of the music. Export the click again or delete its file, and re-analyze the song.",
	},
	no_click_fits: {
		de: "Der Song hat keinen Click: „{file}“ passt nicht zur Musik. „Click-Track generieren“ einschalten, oder den Click neu exportieren und den Song neu analysieren.",
		en: "The song has no click: “{file}” does not fit the music. Switch on “Generate click track”, or export the click again and re-analyze the song.",
	},
	click_leaves_music: {
		de: "Der Click „{file}“ passt nicht zur Musik, vielleicht gehört er zu einer älteren Aufnahme. Ihn neu exportieren, oder ihn stummschalten: Dann spielt der generierte Click.",
		en: "The click “{file}” does not fit the music and may belong to an older recording. Export it again, or mute it: the generated click then plays.",
	},
	click_loses_music: {
		de: "Der generierte Click bleibt nicht bei der Musik, weil sie kein festes Tempo hält. Einen eigenen Click als Stem hinzufügen, der dann an seiner Stelle spielt, oder „Click-Track generieren“ ausschalten.",
		en: "The generated click does not stay with the music, which keeps no single tempo. Add a click of your own as a stem, which then plays in its place, or switch off “Generate click track”.",
	},
	cues_lose_music: {
		de: "Die gewählten Cues bleiben nicht bei der Musik, weil sie kein festes Tempo hält. Eine Click-Datei, die jeden Schlag deutlich spielt, als Stem hinzufügen: Die Cues folgen ihr, auch wenn sie stumm ist.",
		en: "The chosen cues do not stay with the music, which keeps no single tempo. Add a click file as a stem that clearly plays every beat: the cues follow it, even if it is muted.",
	},
	guide_instead_of_cues: {
		de: "Die gewählten Cues sind nicht zu hören, weil „{file}“ an ihrer Stelle spricht. Die Datei stummschalten, wenn sie sprechen sollen.",
		en: "The chosen cues are not heard, because “{file}” speaks in their place. Mute the file if they are to speak.",
	},
	loudness_no_longer_matched: {
		de: "Die Songs sind nicht mehr auf einheitliche Loudness angeglichen wie im letzten Set. Jeder Rechner hat dafür seine eigene Einstellung: im Tab „Lautstärke“ eines Songs.",
		en: "The songs are no longer matched to a common loudness, as they were in the last set. Every computer has its own setting for that: in the tab “Volume” of a song.",
	},
	songs_below_loudness: {
		de: "Zu leise für die einheitliche Loudness: {songs}. Die Stems lauter exportieren oder das Ziel senken.",
		en: "Too quiet for the common loudness: {songs}. Export the stems louder, or lower the target.",
	},
	one_tempo_for_all: {
		de: "Achtung: In Ableton spielen alle Songs im selben Tempo — alle Songs haben dasselbe Tempo. Bitte die BPM pro Song prüfen.",
		en: "All songs play at one tempo in Live, since all have the same. Check the BPM of each song.",
	},
	one_tempo_unknown: {
		de: "Achtung: In Ableton spielen alle Songs im selben Tempo — kein Song hat ein erkanntes Tempo (Fallback 120). Bitte die BPM pro Song prüfen.",
		en: "All songs play at 120 BPM in Live, since the tempo of none is known. Check the BPM of each song.",
	},
	one_tempo_without_track: {
		de: "Achtung: In Ableton spielen alle Songs im selben Tempo — die Ableton-Vorlage hat keine passende Master-Tempo-Automationsspur. Bitte die BPM pro Song prüfen.",
		en: "All songs play at one tempo in Live, since the template has no place for tempo automation. Check the BPM of each song.",
	},
	faders_missing: {
		de: "Lautstärken und Stummschaltungen von „{lane}“ fehlen im Set, weil das Template dafür keinen Regler hat. In Live von Hand einstellen.",
		en: "Levels and mutes of “{lane}” are missing from the set, because the template has no fader for them. Set them by hand in Live.",
	},
	timecode_without_track: {
		de: "Der Timecode fehlt im Set, weil das Template keine Spur für ihn hat. Ein anderes Template wählen.",
		en: "The set has no timecode, because the template has no track for it. Choose another template.",
	},
	timecode_day_full: {
		de: "Der Timecode fehlt im Set, weil die Setlist mehr Songs hat, als an einem Tag Platz haben. Die Setlist teilen.",
		en: "The set has no timecode, because the setlist has more songs than fit into one day. Split the setlist.",
	},
	timecode_rate_changed: {
		de: "Die Framerate des Timecodes ist jetzt {fps}, vorher war sie {lastFps}. Prüfen, ob die Dateien für das Lichtpult dieselbe haben; sonst sie neu exportieren oder die Framerate in den Einstellungen ändern.",
		en: "The frame rate of the timecode is now {fps}; before, it was {lastFps}. Check that the files for the lighting desk have the same one; if not, export them again or change the frame rate in the settings.",
	},
	timecode_without_room: {
		de: "Der Song hat keinen Timecode, weil der nächste Song schon mit ihm beginnt. Den Abstand der Songs vergrößern.",
		en: "The song has no timecode, because the next one begins as soon as this one. Leave more room between the songs.",
	},
	timecode_slot_full: {
		de: "Der Timecode endet nach {minutes} Minuten, weil dann der des nächsten Songs beginnt. Die Setlist teilen.",
		en: "The timecode ends after {minutes} minutes, where that of the next song begins. Split the setlist.",
	},
	timecode_failed: {
		de: "Der Timecode fehlt im Set, weil er nicht geschrieben werden konnte: {error}",
		en: "The set has no timecode, because it could not be written: {error}",
	},
	cues_missing: {
		de: "Click und Ansagen fehlen im Set ({error}). Im Menü „Click & Cues neu einbauen“ wählen.",
		en: "The set has no click and cues ({error}). Choose “Re-embed Click & Cues” in the menu.",
	},
	track_missing: {
		de: "Im Set fehlt die MIDI-Spur „{track}“, und damit alles, was sie spielen soll. Eine Spur mit diesem Namen anlegen.",
		en: "The set lacks the MIDI track “{track}”, and so all that it should play. Add a track of that name.",
	},
	lane_missing: {
		de: "Im Set fehlt die Audiospur „{lane}“ in der Gruppe „{group}“, und damit alles, was sie spielen soll. Dort eine Spur mit diesem Namen anlegen.",
		en: "The set lacks the audio track “{lane}” in the group “{group}”, and so all that it should play. Add a track of that name there.",
	},
	own_clips_gone: {
		de: "Auf diesen Spuren lagen eigene Clips, die der Show gewichen sind: {tracks}. Sie im bisherigen Set auf andere Spuren legen und die Show dort neu einfügen.",
		en: "Clips of your own on these tracks gave way to the show: {tracks}. In the set as it was, move them to other tracks, and put the show in again.",
	},
	other_show_plays: {
		de: "Auf diesen Spuren spielen noch Stems, Timecode, Click oder Ansagen einer Show: {tracks}. Was nicht zur neuen Show gehört, dort löschen.",
		en: "Stems, timecode, click or cues of a show still play on these tracks: {tracks}. Delete there what is no part of the new show.",
	},
	cue_sounds_missing: {
		de: "Click und Ansagen sind unvollständig: {sounds} fehlt. GigLoom neu installieren.",
		en: "Click and cues are incomplete: {sounds} is missing. Install GigLoom again.",
	},
	midi_devices_missing: {
		de: "Die Spuren der MIDI-Geräte fehlen im Set ({error}). Die Geräte neu eintragen.",
		en: "The set has no tracks for the MIDI devices ({error}). Enter the devices again.",
	},
	midi_device_unnamed: {
		de: "Das {number}. MIDI-Gerät fehlt im Set, weil es keinen Namen hat. Einen Namen eingeben.",
		en: "MIDI device {number} is missing from the set, because it has no name. Enter one.",
	},
	set_changed_since_export: {
		de: "Das Set wurde seit dem letzten Export geändert. So, wie es war, liegt es in „Backups“: {file}",
		en: "The set was changed since the last export. It is kept as it was in “Backups”: {file}",
	},
	live11_failed: {
		de: "Das Set ist nicht für Live 11 umgewandelt und öffnet sich nur in Live 12 ({error}).",
		en: "The set was not converted for Live 11 and opens only in Live 12 ({error}).",
	},

	// Why an archive could not be unpacked, where it is nothing that the system tells.
	archive_damaged: {
		de: "Vielleicht ist es beschädigt oder nicht ganz kopiert. Neu kopieren oder selbst entpacken.",
		en: "It may be damaged or not copied whole. Copy it again, or unpack it yourself.",
	},

	// Why an export for the lighting desk did not succeed, where it is nothing that the user knows.
	desk_failed: {
		de: "Ein Fehler in GigLoom kam dazwischen ({text}). Noch einmal exportieren. Hilft das nicht, GigLoom neu installieren.",
		en: "A fault in GigLoom came between ({text}). Export again. If that does not help, install GigLoom again.",
	},

	// What the main process says by itself.
	export_still_runs: {
		de: "Ein Export läuft noch. Bitte warten, bis er fertig ist.",
		en: "An export is still running. Please wait until it has finished.",
	},
	project_linked: {
		de: "„{folder}“ ist eine Verknüpfung. GigLoom könnte dort fremde Dateien überschreiben. Den Ordner selbst an ihre Stelle legen.",
		en: "“{folder}” is a link. GigLoom could overwrite other files there. Put the folder itself in its place.",
	},
	project_newer: {
		de: "Eine neuere Version von GigLoom hat dieses Projekt gesichert. Mit dieser hier ginge etwas davon verloren. Bitte GigLoom aktualisieren.",
		en: "A newer version of GigLoom has saved this project. With this one, some of it would be lost. Please update GigLoom.",
	},
	project_gone: {
		de: "Den Projektordner „{folder}“ gibt es nicht mehr. Falls er umbenannt oder verschoben wurde, das bitte rückgängig machen.",
		en: "There is no project folder “{folder}” any more. If it was renamed or moved, put it back.",
	},
	choose_lightshow_folder: {
		de: "Lightshow-Ausgabeordner wählen",
		en: "Choose Lightshow output folder",
	},
	choose_cuepoints_folder: {
		de: "CuePoints-Ausgabeordner wählen",
		en: "Choose CuePoints output folder",
	},
	choose_folder: {
		de: "Ordner wählen",
		en: "Choose folder",
	},
	all_files: {
		de: "Alle Dateien",
		en: "All files",
	},
	opened_zip: {
		de: "ZIP-Archive bitte im geöffneten Projekt über „Datei → ZIP-Archiv importieren…“ importieren.",
		en: 'Please import ZIP archives from an open project via "File → Import ZIP archive…".',
	},
	opened_unsupported: {
		de: "GIG LOOM kann diese Datei nicht direkt öffnen. Unterstützt: GigLoom-Projektordner oder project.gigloom.json.",
		en: "GIG LOOM cannot open this file directly. Supported: GigLoom project folder or project.gigloom.json.",
	},

	// What the system says of the disk.
	disk_full: {
		de: "Auf der Festplatte ist kein Platz mehr. ({error})",
		en: "There is no room left on the disk. ({error})",
	},
	disk_refused: {
		de: "GigLoom darf an diesem Ort nicht schreiben. ({error})",
		en: "GigLoom may not write in this place. ({error})",
	},
	disk_no_place: {
		de: "An diesem Ort lässt sich nichts ablegen. ({error})",
		en: "Nothing can be stored in this place. ({error})",
	},
	disk_linked: {
		de: "„{file}“ ist eine Verknüpfung. GigLoom könnte dort fremde Dateien überschreiben. Den Ordner, zu dem sie führt, selbst wählen oder die Verknüpfung entfernen.",
		en: "“{file}” is a link. GigLoom could overwrite other files there. Choose the folder that it leads to, or remove the link.",
	},
	disk_held: {
		de: "„{file}“ ist in einem anderen Programm geöffnet oder schreibgeschützt. Dort schließen und noch einmal versuchen.",
		en: "“{file}” is open in another program or write-protected. Close it there, and try again.",
	},

	/** Behind a note about a stem. */
	same_for_others: { de: "(Ebenso: {names})", en: "(Also: {names})" },

	/** A text from elsewhere that has only one language. */
	as_it_is: { de: "{text}", en: "{text}" },
} as const satisfies Record<string, Record<Language, string>>;

export type MessageCode = keyof typeof MESSAGE_TEXTS;
