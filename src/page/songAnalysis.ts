import type { AnalysisScope } from "../planning/setlist/songsToAnalyse.ts";

export async function chooseAnalyse(_deep = false, _scope: AnalysisScope = {}): Promise<void> {}
