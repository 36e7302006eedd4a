import type { Bitmap } from "../../pptx-runtime/paint/index.ts";
import { errorMessage, MIB } from "../../shared/index.ts";
import { isEmf } from "./emf/header.ts";
import { playEmf } from "./emf/player.ts";
import { Reader } from "./reader.ts";
import type { Job, MetafileConvertOptions, MetafileHost } from "./target.ts";
import { isWmf } from "./wmf/header.ts";
import { playWmf } from "./wmf/player.ts";

const METAFILE_TYPE_RE = /^(?:image|application)\/(?:x-)?(?:emf|emz|wmf|wmz|msmetafile)$/i;
const EMF_TYPE_RE = /em[fz]$/i;
/** The maximum depth of metafiles within metafiles, which EMF+ images may contain. */
const MAX_NESTING = 3;
const MAX_INFLATED_BYTES = 256 * MIB;
/** The page doesn't react while a file is played. So a picture that takes longer is shown as far as it was drawn. */
const MAX_PLAYING_MS = 10_000;

export function isMetafileType(mediaType: string): boolean {
  return METAFILE_TYPE_RE.test(mediaType);
}

/** Plays a metafile on a canvas of the host. Never rejects. The result is `null` if the file can't be played. */
export async function playMetafile(
  host: MetafileHost,
  bytes: Uint8Array,
  mediaType: string,
  options: MetafileConvertOptions = {},
): Promise<Bitmap | null> {
  if (!isMetafileType(mediaType)) return null;
  let format = EMF_TYPE_RE.test(mediaType) ? "EMF" : "WMF";
  const deadline = performance.now() + MAX_PLAYING_MS;
  const play = async (file: Reader, depth: number): Promise<Bitmap | null> => {
    if (depth > MAX_NESTING) return null;
    // Many files have the type of another format, so the content is checked first.
    if (isEmf(file) || isWmf(file)) format = isEmf(file) ? "EMF" : "WMF";
    const job: Job = { host, options, deadline, playNested: (inner) => play(inner, depth + 1) };
    return format === "EMF" ? playEmf(job, file) : playWmf(job, file);
  };
  try {
    return await play(new Reader(bytes[0] === 0x1f && bytes[1] === 0x8b ? await inflate(bytes) : bytes), 0);
  } catch (error) {
    console.warn(`[pptx-editor] ${format} conversion failed:`, errorMessage(error));
    return null;
  }
}

async function inflate(bytes: Uint8Array): Promise<Uint8Array> {
  let size = 0;
  const limit = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      size += chunk.length;
      if (size > MAX_INFLATED_BYTES) throw new RangeError("The compressed picture is too large");
      controller.enqueue(chunk);
    },
  });
  const inflated = new Blob([new Uint8Array(bytes)]).stream().pipeThrough(new DecompressionStream("gzip"));
  return new Uint8Array(await new Response(inflated.pipeThrough(limit)).arrayBuffer());
}
