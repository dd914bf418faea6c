import { answerItems } from "../../services/workers.ts";
import { type AudioMetadataJob, analyzeAudioMetadata } from "./audioMetadata.ts";

answerItems(({ path, options }: AudioMetadataJob) => analyzeAudioMetadata(path, options));
