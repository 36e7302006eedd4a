/**
 * Downloads media for the tool, which never gets addresses to fetch by itself. The files are in a folder that only
 * exists during the request.
 */
import { mkdtemp, open, rm } from "node:fs/promises";
import { join } from "node:path";
import { makePrivateFolder, PRIVATE_FILE_MODE, withOpenFile } from "../../../../machine/index.ts";
import { ended, MIB } from "../../../../shared/index.ts";
import type { AiHostOptions } from "../service/state.ts";

const MAX_STAGED_MEDIA_BYTES = 64 * MIB;
const MAX_STAGED_MEDIA_TOTAL_BYTES = 256 * MIB;

const ACCEPTED_TYPES = { image: /^image\//, media: /^(image|audio|video)\// };
const ENDINGS: Readonly<Record<string, string>> = {
  "image/png": ".png",
  "image/jpeg": ".jpg",
  "image/webp": ".webp",
  "image/gif": ".gif",
  "video/mp4": ".mp4",
  "audio/mpeg": ".mp3",
};

export async function withStagedMedia<Result>(
  { brw, networkEgress }: AiHostOptions,
  urls: readonly string[],
  kind: keyof typeof ACCEPTED_TYPES,
  use: (paths: string[]) => Promise<Result>,
): Promise<Result> {
  const spool = brw.options.allowedSpoolRoot;
  await makePrivateFolder(spool);
  const folder = await mkdtemp(join(spool, "request-"));
  try {
    const paths: string[] = [];
    let room = MAX_STAGED_MEDIA_TOTAL_BYTES;
    for (const url of urls) {
      const response = await networkEgress.request({ url, maxResponseBytes: MAX_STAGED_MEDIA_BYTES });
      const body = response.body?.getReader();
      try {
        if (!response.ok) throw new Error(`Media download failed with HTTP ${response.status}`);
        if (!body) throw new Error("Media download returned no body");
        const path = join(folder, paths.length + endingFor(response, ACCEPTED_TYPES[kind]));
        room -= await copyToFile(body, path, room);
        paths.push(path);
      } finally {
        if (body) await ended(body.cancel());
      }
    }
    return await use(paths);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

function endingFor({ headers }: Response, accepted: RegExp): string {
  const type = headers.get("content-type")?.split(";")[0]?.trim().toLowerCase() || "(missing)";
  if (!accepted.test(type)) throw new Error(`Media download returned unsupported content type ${type}`);
  return ENDINGS[type] ?? ".bin";
}

/** Writes the response to a file, and returns the file's size. */
function copyToFile(body: ReadableStreamDefaultReader<Uint8Array>, path: string, room: number): Promise<number> {
  return withOpenFile(open(path, "ax", PRIVATE_FILE_MODE), async (file) => {
    let size = 0;
    for (let chunk = await body.read(); !chunk.done; chunk = await body.read()) {
      size += chunk.value.length;
      if (size > room) throw new Error("Media download exceeds the staging byte limit");
      await file.appendFile(chunk.value);
    }
    if (size === 0) throw new Error("Media download returned an empty body");
    await file.sync();
    return size;
  });
}
