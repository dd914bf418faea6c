import { expect, test, vi } from "vitest";
import { emit, state, subscribe, update } from "./store.ts";

test("a view that fails keeps nobody from hearing of a change, and is reported", () => {
	const reported = vi.fn();
	vi.stubGlobal("reportError", reported);
	const failure = new Error("cannot draw");
	subscribe(() => {
		throw failure;
	});
	const heard: string[] = [];
	const stop = subscribe(({ project }) => heard.push(project.name));
	update({ project: { ...state.project, name: "Summer Tour" } });
	stop();
	emit();
	expect(heard).toEqual(["Summer Tour"]);
	expect(reported).toHaveBeenCalledWith(failure);
});
