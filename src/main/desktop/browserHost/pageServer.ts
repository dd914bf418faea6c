import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { createReadStream, readFileSync, statSync } from "node:fs";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { basename, extname, join } from "node:path";
import { text } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { errorMessage } from "../../../core/errorMessage.ts";
import type { PushChannel, RequestChannel } from "../../bridge.ts";
import type { HostEvent } from "./hostProtocol.ts";

/** One open page, reached by its event stream. */
export interface ServedPage {
	/** The name that the page has given itself. */
	name: string;
	push<Payload>(push: PushChannel<Payload>, payload: Payload): void;
	/** At once for a page that left before its last request was read. */
	onGone(listener: () => void): void;
}

type Handler<Payload, Answer> = (payload: Payload, page: ServedPage) => Answer | Promise<Answer>;

export interface PageServer {
	/** Gives the page's address. Whoever knows it can reach the user's files; others see the background alone. */
	open(preferredPort: number, background: string): Promise<URL>;
	/** Done when everything that was sent before has been received. */
	close(): Promise<void>;
	pages(): ServedPage[];
	answer<Payload, Answer>(request: RequestChannel<Payload, Answer>, handler: Handler<Payload, Answer>): void;
	serveMedia(handler: (request: Request) => Promise<Response>): void;
}

const HTML = { "Content-Type": "text/html; charset=utf-8" };

const CONTENT_TYPES = new Map([
	[".js", "text/javascript; charset=utf-8"],
	[".css", "text/css; charset=utf-8"],
	[".svg", "image/svg+xml"],
	[".png", "image/png"],
	[".woff2", "font/woff2"],
]);

/**
 * Serves the page and answers it, to nobody else: its requests reach the file system. The first part of
 * every path is a secret of this start; pages of other origins and other names of this machine are refused.
 */
export function createPageServer(pageFolder: string, hostScript: string): PageServer {
	const secret = randomBytes(24).toString("base64url");
	const handlers = new Map<string, (payload: string, page: ServedPage) => unknown>();
	/** Each page's event stream, by the name that the page has given itself. */
	const streams = new Map<string, ServerResponse>();
	let origin = "";
	/** The first thing that the application's window shows. */
	let refusal = "";
	let serveMedia = async (_request: Request) => new Response(null, { status: 404 });

	const server = createServer((request, response) => {
		respond(request, response).catch((error) => {
			if (!response.headersSent) response.writeHead(500);
			response.end(errorMessage(error));
		});
	});

	async function open(port: number, background: string): Promise<URL> {
		refusal = `<title>GigLoom</title><body bgcolor="${background}">`;
		server.listen(port, "127.0.0.1");
		try {
			await once(server, "listening");
		} catch (error) {
			if (port === 0) throw error;
			return open(0, background);
		}
		const address = server.address();
		origin = `http://127.0.0.1:${typeof address === "object" ? address?.port : port}`;
		return new URL(`${secret}/`, origin);
	}

	function isRefused({ headers }: IncomingMessage, firstPart: string | undefined): boolean {
		return (
			firstPart !== secret ||
			`http://${headers.host}` !== origin ||
			(headers.origin !== undefined && headers.origin !== origin)
		);
	}

	async function respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
		const url = new URL(request.url ?? "", origin);
		const [, firstPart, ...rest] = url.pathname.split("/");
		const path = rest.join("/");
		if (isRefused(request, firstPart)) response.writeHead(403, HTML).end(refusal);
		else if (path === "events") openStream(url, response);
		else if (path === "request" && request.method === "POST") await takeRequest(url, request, response);
		else if (path === "media") await sendMedia(url, request, response);
		else if (path === "") sendIndex(response);
		else if (path === basename(hostScript)) await sendFile(hostScript, response);
		// The URL has no ".." left, and what is still encoded is no file's name.
		else await sendFile(join(pageFolder, path), response);
	}

	function openStream({ searchParams }: URL, stream: ServerResponse): void {
		const name = searchParams.get("page") ?? "";
		stream.writeHead(200, { "Content-Type": "text/event-stream", "Cache-Control": "no-store" });
		stream.flushHeaders();
		// Every file dialog waits for its end.
		stream.setMaxListeners(0);
		streams.set(name, stream);
		stream.on("close", () => streams.delete(name));
	}

	/** Acknowledged at once: an open request would hold one of the six connections that a browser allows. */
	async function takeRequest(url: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
		const payload = await text(request);
		response.writeHead(204).end();
		const answerTo = Number(url.searchParams.get("number"));
		const channel = url.searchParams.get("channel") ?? "";
		const name = url.searchParams.get("page") ?? "";
		const stream = streams.get(name);
		try {
			const handler = handlers.get(channel);
			if (!handler) throw new Error(`No handler registered for '${channel}'`);
			send(stream, { answerTo, value: await handler(payload, servedPage(name, stream)) });
		} catch (error) {
			send(stream, { answerTo, error: errorMessage(error) });
		}
	}

	async function sendMedia(url: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
		const { range } = request.headers;
		const answer = await serveMedia(new Request(url, { headers: range ? { range } : {} }));
		response.writeHead(answer.status, Object.fromEntries(answer.headers));
		// A player that jumps elsewhere leaves the rest unread.
		if (answer.body) await pipeline(answer.body, response).catch(() => response.destroy());
		else response.end();
	}

	function sendIndex(response: ServerResponse): void {
		const page = readFileSync(join(pageFolder, "index.html"), "utf8");
		response.writeHead(200, { ...HTML, "Referrer-Policy": "no-referrer" });
		// Before the page's own script, which looks for the object that this one makes.
		response.end(page.replace("<script", `<script src="${basename(hostScript)}"></script><script`));
	}

	async function sendFile(file: string, response: ServerResponse): Promise<void> {
		if (!statSync(file, { throwIfNoEntry: false })?.isFile()) return void response.writeHead(404).end();
		response.writeHead(200, {
			"Content-Type": CONTENT_TYPES.get(extname(file)) ?? "application/octet-stream",
		});
		await pipeline(createReadStream(file), response);
	}

	return {
		open,
		close: () => new Promise((resolve) => server.close(() => resolve())),
		pages: () => [...streams].map(([name, stream]) => servedPage(name, stream)),
		answer: ({ channel }, handler) => {
			handlers.set(channel, (payload, page) => handler(JSON.parse(payload), page));
		},
		serveMedia: (handler) => {
			serveMedia = handler;
		},
	};
}

function servedPage(name: string, stream: ServerResponse | undefined): ServedPage {
	return {
		name,
		push: ({ channel }, payload) => send(stream, { channel, payload }),
		onGone: (listener) => (stream ? stream.on("close", listener) : listener()),
	};
}

function send(stream: ServerResponse | undefined, event: HostEvent): void {
	stream?.write(`data: ${JSON.stringify(event)}\n\n`);
}
