import { answerItems } from "../../services/workers.ts";
import { readWaveform } from "./waveformReader.ts";

answerItems(readWaveform);
