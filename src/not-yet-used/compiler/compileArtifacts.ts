import { writeBoth } from "../../build/records/projectRecords.ts";
import {
	analyzeReferenceSession,
	type ReferenceSessionAnalysis,
} from "../../compiler/referenceSessionAnalyzer.ts";
import {
	type CompileRequest,
	compileReferenceSession,
	type ReferenceCompileResult,
} from "../../compiler/referenceSessionCompiler.ts";

// For support, outside an export. What fails is on record, too.

export function writeReferenceSessionAnalysis(
	referenceAlsPath: string | null,
	projectPath: string,
): ReferenceSessionAnalysis {
	const analysis = analyzeReferenceSession(referenceAlsPath);
	writeBoth(projectPath, "reference-session-analysis.json", analysis);
	return analysis;
}

/** Runs one stage by itself. Those that fill a set take their plans from the project. */
export function writeReferenceSessionCompileArtifacts({
	projectPath,
	...request
}: Pick<CompileRequest, "referenceAlsPath" | "stage" | "projectAlsPath" | "defaultAlsPath"> & {
	projectPath: string;
}): ReferenceCompileResult {
	const analysis = writeReferenceSessionAnalysis(request.referenceAlsPath ?? null, projectPath);
	const result = compileReferenceSession(request);
	writeBoth(projectPath, "reference-session-compile-report.json", result.report);
	return { ...result, analysis };
}
