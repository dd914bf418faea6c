import { clamp } from "../../core/clamp.ts";

/** In pixels of the window. */
export interface Box {
	left: number;
	top: number;
	width: number;
	height: number;
}

type Size = Pick<Box, "width" | "height">;

export interface CardPlace {
	/** Of the shown element, on which the card stands. */
	side: "below" | "above" | "right" | "left";
	left: number;
	top: number;
	/** Where the beak sits on the card's edge, from its start. */
	beak: number;
}

/** Between the card and what it explains. */
const GAP = 16;
/** Between the card and the edge of the window. */
const MARGIN = 12;
/** The beak stays away from the card's round corners. */
const CORNER = 14;

/** Beside the element, on the first side with enough room, else on the one with the most. */
export function placeCard(target: Box, card: Size, window: Size): CardPlace {
	const { left, top, width, height } = target;
	const room = { below: window.height - top - height, above: top, right: window.width - left - width, left };
	const needed = { below: card.height, above: card.height, right: card.width, left: card.width };
	const sides = ["below", "above", "right", "left"] as const;
	const side =
		sides.find((one) => room[one] >= GAP + needed[one] + MARGIN) ??
		sides.reduce((best, one) => (room[one] > room[best] ? one : best));
	const center = { x: left + width / 2, y: top + height / 2 };
	const wanted = {
		below: { x: center.x - card.width / 2, y: top + height + GAP },
		above: { x: center.x - card.width / 2, y: top - card.height - GAP },
		right: { x: left + width + GAP, y: center.y - card.height / 2 },
		left: { x: left - card.width - GAP, y: center.y - card.height / 2 },
	}[side];
	const x = clamp(wanted.x, MARGIN, window.width - card.width - MARGIN);
	const y = clamp(wanted.y, MARGIN, window.height - card.height - MARGIN);
	const isBeside = side === "right" || side === "left";
	const beak = isBeside
		? clamp(center.y - y, CORNER, card.height - CORNER)
		: clamp(center.x - x, CORNER, card.width - CORNER);
	return { side, left: x, top: y, beak };
}
