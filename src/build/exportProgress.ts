/** One step of an export. The page moves its bar on towards `nextPercent` while the step works. */
export interface ExportProgressEvent {
	stage: string;
	percent: number;
	nextPercent: number;
}

export type TellProgress = (event: ExportProgressEvent) => void;

/** Announces a step, and gives the function that reports which share of it is done. */
export function startStep(step: ExportProgressEvent, tellProgress: TellProgress): (share: number) => void {
	let { percent } = step;
	const tell = () => {
		try {
			tellProgress({ ...step, percent });
		} catch {
			// The show matters, not its progress bar.
		}
	};
	tell();
	return (share) => {
		const reached = Math.floor(step.percent + share * (step.nextPercent - step.percent));
		if (reached <= percent) return;
		percent = reached;
		tell();
	};
}
