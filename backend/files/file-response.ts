/** Serves a file, as a whole or in the range that a media player asks for. */
import { createReadStream } from "node:fs";
import { getMimeType } from "hono/utils/mime";
import { extensionOf } from "./file-name.ts";

/** A page or drawing that is opened directly runs no scripts, and doesn't share this server's origin. */
const SANDBOX = "sandbox; default-src 'none'; img-src data:; media-src 'self'; style-src 'unsafe-inline'";

const OFFICE_TYPE = "application/vnd.openxmlformats-officedocument";
const MORE_MEDIA_TYPES = new Map([
  ["docx", `${OFFICE_TYPE}.wordprocessingml.document`],
  ["pptx", `${OFFICE_TYPE}.presentationml.presentation`],
  ["xlsx", `${OFFICE_TYPE}.spreadsheetml.sheet`],
  ["md", "text/markdown"],
  ["flac", "audio/flac"],
  ["m4a", "audio/mp4"],
  ["ogg", "audio/ogg"],
  ["wav", "audio/wav"],
  ["mov", "video/quicktime"],
]);

export function mediaTypeOf(path: string): string {
  const extension = extensionOf(path);
  const known: unknown = MORE_MEDIA_TYPES.get(extension) ?? getMimeType(`.${extension}`);
  return typeof known === "string" ? known.replace(/;.*/, "") : "application/octet-stream";
}

export function fileResponse(path: string, size: number, rangeHeader: string | undefined): Response {
  const headers = new Headers({
    "Content-Type": mediaTypeOf(path),
    "Content-Security-Policy": SANDBOX,
    "Cross-Origin-Resource-Policy": "same-origin",
    "X-Content-Type-Options": "nosniff",
    "Cache-Control": "no-store",
    "Accept-Ranges": "bytes",
  });
  const range = rangeIn(rangeHeader, size);
  const { start, end } = range ?? { start: 0, end: size - 1 };
  if (range) headers.set("Content-Range", `bytes ${start > end ? "*" : `${start}-${end}`}/${size}`);
  if (start > end) return new Response(null, { status: range ? 416 : 200, headers });
  headers.set("Content-Length", String(end - start + 1));
  return new Response(bytesOf(path, start, end), { status: range ? 206 : 200, headers });
}

/**
 * The requested range. Gives nothing for several ranges or another unit, for which HTTP allows the whole file as an
 * answer.
 */
function rangeIn(header: string | undefined, size: number): { start: number; end: number } | undefined {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  if (first) return { start: Number(first), end: Math.min(last ? Number(last) : size, size - 1) };
  return last ? { start: Math.max(0, size - Number(last)), end: size - 1 } : undefined;
}

/** Opens the file only with the first read, so a response that nobody reads leaves no file open. */
function bytesOf(path: string, start: number, end: number): ReadableStream<Uint8Array> {
  let chunks: AsyncIterator<Uint8Array> | undefined;
  return new ReadableStream(
    {
      async pull(controller) {
        chunks ??= createReadStream(path, { start, end })[Symbol.asyncIterator]();
        const { done, value } = await chunks.next();
        if (done) controller.close();
        else controller.enqueue(value);
      },
      cancel: async () => void (await chunks?.return?.()),
    },
    { highWaterMark: 0 },
  );
}
