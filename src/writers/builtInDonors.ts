// The elements that writers clone, complete as Live writes them, one element per line. The files in
// assets/donors are made from them; where such a file is missing, the compiler takes the element from here.

/** A clip of four beats. `end`: where its content ends, in beats, or in seconds when the clip is unwarped. */
const clipMembers = (end: number) => `	<LomId Value="0" />
	<LomIdView Value="0" />
	<CurrentStart Value="0" />
	<CurrentEnd Value="4" />
	<Loop>
		<LoopStart Value="0" />
		<LoopEnd Value="${end}" />
		<StartRelative Value="0" />
		<LoopOn Value="false" />
		<OutMarker Value="${end}" />
		<HiddenLoopStart Value="0" />
		<HiddenLoopEnd Value="${end}" />
	</Loop>
	<Name Value="DONOR" />
	<Annotation Value="" />
	<Color Value="27" />
	<LaunchMode Value="0" />
	<LaunchQuantisation Value="0" />
	<TimeSignature>
		<TimeSignatures>
			<RemoteableTimeSignature Id="0">
				<Numerator Value="4" />
				<Denominator Value="4" />
				<Time Value="0" />
			</RemoteableTimeSignature>
		</TimeSignatures>
	</TimeSignature>
	<Envelopes>
		<Envelopes />
	</Envelopes>
	<ScrollerTimePreserver>
		<LeftTime Value="0" />
		<RightTime Value="${end}" />
	</ScrollerTimePreserver>
	<TimeSelection>
		<AnchorTime Value="0" />
		<OtherTime Value="0" />
	</TimeSelection>
	<Legato Value="false" />
	<Ram Value="false" />
	<GrooveSettings>
		<GrooveId Value="-1" />
	</GrooveSettings>
	<Disabled Value="false" />
	<VelocityAmount Value="0" />
	<FollowAction>
		<FollowTime Value="4" />
		<IsLinked Value="true" />
		<LoopIterations Value="1" />
		<FollowActionA Value="4" />
		<FollowActionB Value="0" />
		<FollowChanceA Value="100" />
		<FollowChanceB Value="0" />
		<JumpIndexA Value="1" />
		<JumpIndexB Value="1" />
		<FollowActionEnabled Value="false" />
	</FollowAction>
	<Grid>
		<FixedNumerator Value="1" />
		<FixedDenominator Value="16" />
		<GridIntervalPixel Value="20" />
		<Ntoles Value="2" />
		<SnapToGrid Value="true" />
		<Fixed Value="false" />
	</Grid>
	<FreezeStart Value="0" />
	<FreezeEnd Value="0" />`;

const audioClip = `<AudioClip Id="0" Time="0">
${clipMembers(2)}
	<IsWarped Value="false" />
	<TakeId Value="1" />
	<SampleRef>
		<FileRef>
			<RelativePathType Value="0" />
			<RelativePath Value="" />
			<Path Value="" />
			<Type Value="2" />
			<LivePackName Value="" />
			<LivePackId Value="" />
			<OriginalFileSize Value="0" />
			<OriginalCrc Value="0" />
		</FileRef>
		<LastModDate Value="0" />
		<SourceContext />
		<SampleUsageHint Value="0" />
		<DefaultDuration Value="96000" />
		<DefaultSampleRate Value="48000" />
	</SampleRef>
	<Onsets>
		<UserOnsets />
		<HasUserOnsets Value="false" />
	</Onsets>
	<WarpMode Value="0" />
	<GranularityTones Value="30" />
	<GranularityTexture Value="65" />
	<FluctuationTexture Value="25" />
	<TransientResolution Value="6" />
	<TransientLoopMode Value="2" />
	<TransientEnvelope Value="100" />
	<ComplexProFormants Value="100" />
	<ComplexProEnvelope Value="128" />
	<Sync Value="true" />
	<HiQ Value="true" />
	<Fade Value="true" />
	<Fades>
		<FadeInLength Value="0" />
		<FadeOutLength Value="0" />
		<ClipFadesAreInitialized Value="true" />
		<CrossfadeInState Value="0" />
		<FadeInCurveSkew Value="0" />
		<FadeInCurveSlope Value="0" />
		<FadeOutCurveSkew Value="0" />
		<FadeOutCurveSlope Value="0" />
		<IsDefaultFadeIn Value="true" />
		<IsDefaultFadeOut Value="true" />
	</Fades>
	<PitchCoarse Value="0" />
	<PitchFine Value="0" />
	<SampleVolume Value="1" />
	<WarpMarkers>
		<WarpMarker Id="0" SecTime="0" BeatTime="0" />
		<WarpMarker Id="1" SecTime="2" BeatTime="4" />
	</WarpMarkers>
	<SavedWarpMarkersForStretched />
	<MarkersGenerated Value="true" />
	<IsSongTempoLeader Value="false" />
</AudioClip>`;

const midiClip = `<MidiClip Id="0" Time="0">
${clipMembers(4)}
	<IsWarped Value="true" />
	<TakeId Value="1" />
	<Notes>
		<KeyTracks />
		<PerNoteEventStore>
			<EventLists />
		</PerNoteEventStore>
		<NoteProbabilityGroups />
		<ProbabilityGroupIdGenerator>
			<NextId Value="1" />
		</ProbabilityGroupIdGenerator>
		<NoteIdGenerator>
			<NextId Value="1" />
		</NoteIdGenerator>
	</Notes>
	<BankSelectCoarse Value="-1" />
	<BankSelectFine Value="-1" />
	<ProgramChange Value="-1" />
	<NoteEditorFoldInZoom Value="-1" />
	<NoteEditorFoldInScroll Value="0" />
	<NoteEditorFoldOutZoom Value="-1" />
	<NoteEditorFoldOutScroll Value="0" />
	<NoteEditorFoldScaleZoom Value="-1" />
	<NoteEditorFoldScaleScroll Value="0" />
	<ScaleInformation>
		<Root Value="0" />
		<Name Value="0" />
	</ScaleInformation>
	<IsInKey Value="false" />
	<NoteSpellingPreference Value="0" />
	<AccidentalSpellingPreference Value="3" />
	<PreferFlatRootNote Value="false" />
	<ExpressionGrid>
		<FixedNumerator Value="1" />
		<FixedDenominator Value="16" />
		<GridIntervalPixel Value="20" />
		<Ntoles Value="2" />
		<SnapToGrid Value="false" />
		<Fixed Value="false" />
	</ExpressionGrid>
</MidiClip>`;

const locator = `<Locator Id="0">
	<LomId Value="0" />
	<Time Value="0" />
	<Name Value="DONOR" />
	<Annotation Value="" />
	<IsSongStart Value="false" />
</Locator>`;

export const builtInDonors = {
	"audio_clip_template.xml": audioClip,
	"midi_clip_template.xml": midiClip,
	"locator_template.xml": locator,
};
