import { html, type TemplateResult } from "lit-html";

/** The Markdown of the legal texts as templates: whatever stands in a text, none of it becomes markup. */
export function markdown(text: string): TemplateResult[] {
	const blocks = text.trim().split(/\n\s*\n/);
	return blocks.map((block) => {
		if (block.startsWith("#")) return html`<h2 class="heading">${inline(block.replace(/^#+ /, ""))}</h2>`;
		if (block.startsWith("> ")) return html`<blockquote>${inline(block.replace(/^> ?/gm, ""))}</blockquote>`;
		if (block.startsWith("- ")) return html`<ul>${items(block, /^- /m)}</ul>`;
		return /^\d+\. /.test(block) ? html`<ol>${items(block, /^\d+\. /m)}</ol>` : html`<p>${inline(block)}</p>`;
	});
}

function items(list: string, sign: RegExp): TemplateResult[] {
	const [, ...texts] = list.split(sign);
	return texts.map((text) => html`<li>${inline(text)}</li>`);
}

/** "**bold**", "`code`", and in square brackets what somebody still has to fill in. */
export function inline(text: string): (string | TemplateResult)[] {
	return text.split(/(\*\*.+?\*\*|`.+?`|\[.+?\])/).map((part, index) => {
		if (index % 2 === 0) return part;
		if (part.startsWith("[")) return html`<mark>${part}</mark>`;
		return part.startsWith("`") ? html`<code>${part.slice(1, -1)}</code>` : html`<b>${part.slice(2, -2)}</b>`;
	});
}
