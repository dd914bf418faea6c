import { answerItems } from "../../services/workers.ts";
import { copyStem } from "./stemCopy.ts";

answerItems(copyStem);
