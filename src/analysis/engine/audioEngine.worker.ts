import { answerItems } from "../../services/workers.ts";
import { runEngine } from "./audioEngineSubprocess.ts";

answerItems(runEngine);
