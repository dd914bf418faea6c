import { type ChildPart, Directive, directive } from "lit-html/directive.js";
import { clearPart, setCommittedValue } from "lit-html/directive-helpers.js";

/**
 * Draws a template with elements of its own for each key, and lets go of the last ones. Of the library's own
 * ways, `keyed` holds all templates that have a `ref`, and `repeat` leaves a comment in the page for each.
 */
class Renewed extends Directive {
	private key: unknown = this;

	render(_key: unknown, template: unknown): unknown {
		return template;
	}

	override update(part: ChildPart, [key, template]: [unknown, unknown]): unknown {
		if (key !== this.key) {
			clearPart(part);
			setCommittedValue(part);
			this.key = key;
		}
		return template;
	}
}

export const renewed = directive(Renewed);
