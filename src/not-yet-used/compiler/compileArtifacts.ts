import { writeBoth } from "../../build/records/projectRecords.ts";
import {
	type CompileRequest,
	compileReferenceSession,
	type ReferenceCompileResult,
} from "../../compiler/referenceSessionCompiler.ts";

/** Runs one stage outside an export, for support, and files what it found, also when it refuses. */
export function writeReferenceSessionCompileArtifacts({
	projectPath,
	...request
}: Pick<CompileRequest, "referenceAlsPath" | "stage" | "projectAlsPath" | "defaultAlsPath"> & {
	projectPath: string;
}): ReferenceCompileResult {
	const result = compileReferenceSession(request);
	writeBoth(projectPath, "reference-session-analysis.json", result.analysis);
	writeBoth(projectPath, "reference-session-compile-report.json", result.report);
	return result;
}
