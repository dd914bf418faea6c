/** One section of a song. */
export interface SectionRecord {
	name: string;
	startSeconds: number;
	endSeconds: number;
	/** 0 to 1; 1 for every section that the user made or changed. */
	confidence: number;
	/** "user" for every section that the user made or changed, else the analysis that found it. */
	source?: string;
}
