/** Serves page files from disk. Only files within the page's root folder can be read. */
import { createReadStream } from "node:fs";
import { readFile, realpath, stat } from "node:fs/promises";
import { extname, isAbsolute, relative, sep } from "node:path";
import { buffer } from "node:stream/consumers";
import { fileURLToPath } from "node:url";
import { ignore } from "../base/waiting.ts";

const MEDIA_TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".txt": "text/plain; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".wasm": "application/wasm",
  ".pdf": "application/pdf",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".ico": "image/x-icon",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".ttf": "font/ttf",
  ".otf": "font/otf",
  ".mp3": "audio/mpeg",
  ".wav": "audio/wav",
  ".mp4": "video/mp4",
  ".webm": "video/webm",
};

/** The content of a `Response`, without the cost of creating one. */
export interface Answer {
  readonly status: number;
  readonly headers: Headers;
  readonly body: Uint8Array;
}

/** Answers a request with a file. Undefined if the file is missing or, after resolving links, outside `root`. */
export async function answerFromDisk(root: string, url: string, range: string | null): Promise<Answer | undefined> {
  const file = await fileWithin(root, url).catch(ignore);
  if (!file) return undefined;
  const headers = new Headers({
    "Content-Type": MEDIA_TYPES[extname(file.path).toLowerCase()] ?? "application/octet-stream",
    "Accept-Ranges": "bytes",
    "X-Content-Type-Options": "nosniff",
  });
  const span = /^bytes=(\d+)-(\d*)$/.exec(range ?? "");
  if (!span) return { status: 200, headers, body: await readFile(file.path) };
  const start = Number(span[1]);
  const end = Math.min(span[2] ? Number(span[2]) : Number.POSITIVE_INFINITY, file.size - 1);
  if (start > end) {
    return { status: 416, headers: new Headers({ "Content-Range": `bytes */${file.size}` }), body: new Uint8Array() };
  }
  headers.set("Content-Range", `bytes ${start}-${end}/${file.size}`);
  return { status: 206, headers, body: await buffer(createReadStream(file.path, { start, end })) };
}

async function fileWithin(root: string, url: string): Promise<{ path: string; size: number } | undefined> {
  const [realRoot, path] = await Promise.all([realpath(root), realpath(fileURLToPath(url))]);
  const way = relative(realRoot, path);
  if (way.split(sep)[0] === ".." || isAbsolute(way)) return undefined;
  const status = await stat(path);
  return status.isFile() ? { path, size: status.size } : undefined;
}
