import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { createReadStream, readdirSync, readFileSync } from "node:fs";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { basename, extname, join } from "node:path";
import { text } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { errorMessage } from "../../../core/errorMessage.ts";
import type { PushChannel, RequestChannel } from "../../bridge.ts";
import type { HostEvent } from "./hostProtocol.ts";

/** One open page. What it is told waits until its event stream is there. */
export interface ServedPage {
	push<Payload>(push: PushChannel<Payload>, payload: Payload): void;
	onGone(listener: () => void): void;
}

type Handler<Payload, Answer> = (payload: Payload, page: ServedPage) => Answer | Promise<Answer>;

export interface PageServer {
	/** Gives the page's address. Whoever knows it can reach the user's files. */
	open(preferredPort: number): Promise<URL>;
	/** Done when everything that was sent before has been received. */
	close(): Promise<void>;
	pages(): ServedPage[];
	answer<Payload, Answer>(request: RequestChannel<Payload, Answer>, handler: Handler<Payload, Answer>): void;
	serveMedia(handler: (request: Request) => Promise<Response>): void;
}

interface ConnectedPage extends ServedPage {
	send(event: HostEvent): void;
	connect(stream: ServerResponse): void;
}

const CONTENT_TYPES = new Map([
	[".html", "text/html; charset=utf-8"],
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
	const pages = new Map<string, ConnectedPage>();
	const pageFiles = readdirSync(pageFolder, { recursive: true, encoding: "utf8" });
	const files = new Map(pageFiles.map((file) => [file.replaceAll("\\", "/"), join(pageFolder, file)]));
	files.set(basename(hostScript), hostScript);
	let origin = "";
	let serveMedia = async (_request: Request) => new Response(null, { status: 404 });

	const server = createServer((request, response) => {
		respond(request, response).catch((error) => {
			if (!response.headersSent) response.writeHead(500);
			response.end(errorMessage(error));
		});
	});

	async function open(port: number): Promise<URL> {
		server.listen(port, "127.0.0.1");
		try {
			await once(server, "listening");
		} catch (error) {
			if (port === 0) throw error;
			return open(0);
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
		if (isRefused(request, firstPart)) response.writeHead(403).end();
		else if (path === "events") pageOf(url).connect(response);
		else if (path === "request" && request.method === "POST") await takeRequest(url, request, response);
		else if (path === "media") await sendMedia(url, request, response);
		else if (path === "") sendIndex(response);
		else await sendFile(files.get(path), response);
	}

	function pageOf({ searchParams }: URL): ConnectedPage {
		const id = searchParams.get("page") ?? "";
		const page = pages.get(id) ?? connectedPage(() => pages.delete(id));
		pages.set(id, page);
		return page;
	}

	/** Acknowledged at once: an open request would hold one of the six connections that a browser allows. */
	async function takeRequest(url: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
		const payload = await text(request);
		response.writeHead(204).end();
		const answerTo = Number(url.searchParams.get("number"));
		const channel = url.searchParams.get("channel") ?? "";
		const page = pageOf(url);
		try {
			const handler = handlers.get(channel);
			if (!handler) throw new Error(`No handler registered for '${channel}'`);
			page.send({ answerTo, value: await handler(payload, page) });
		} catch (error) {
			page.send({ answerTo, error: errorMessage(error) });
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
		response.writeHead(200, { "Content-Type": "text/html; charset=utf-8", "Referrer-Policy": "no-referrer" });
		// Before the page's own scripts, which look for the object that this one makes.
		response.end(page.replace("<head>", `<head><script src="${basename(hostScript)}"></script>`));
	}

	async function sendFile(file: string | undefined, response: ServerResponse): Promise<void> {
		if (!file) return void response.writeHead(404).end();
		response.writeHead(200, {
			"Content-Type": CONTENT_TYPES.get(extname(file)) ?? "application/octet-stream",
		});
		await pipeline(createReadStream(file), response);
	}

	return {
		open,
		close: () => new Promise((resolve) => server.close(() => resolve())),
		pages: () => [...pages.values()],
		answer: ({ channel }, handler) => {
			handlers.set(channel, (payload, page) => handler(JSON.parse(payload), page));
		},
		serveMedia: (handler) => {
			serveMedia = handler;
		},
	};
}

function connectedPage(forget: () => void): ConnectedPage {
	let stream: ServerResponse | null = null;
	const waiting: HostEvent[] = [];
	const goneListeners: (() => void)[] = [];
	const send = (event: HostEvent) => {
		if (stream) stream.write(`data: ${JSON.stringify(event)}\n\n`);
		else waiting.push(event);
	};
	return {
		send,
		push: ({ channel }, payload) => send({ channel, payload }),
		onGone: (listener) => goneListeners.push(listener),
		connect(response) {
			stream = response;
			response.writeHead(200, { "Content-Type": "text/event-stream", "Cache-Control": "no-store" });
			response.flushHeaders();
			for (const event of waiting.splice(0)) send(event);
			response.on("close", () => {
				forget();
				for (const listener of goneListeners) listener();
			});
		},
	};
}
