/** The cover and the lyrics of an audio file. They are optional, so errors are ignored. */
import { type ProjectEntry, UPLOAD_PREFIX } from "../../../shared/conversation/index.ts";
import { folderOf, MIB, stemOf } from "../../../shared/index.ts";
import { extensionOf } from "../../rich-content/index.ts";
import type { PreviewHost } from "../host.ts";
import { previewKindOf } from "../preview-kind.ts";
import { fileUrl, type PreviewSource } from "../source.ts";
import { HEADER_LENGTH, readId3Lyrics, tagLength } from "./id3.ts";
import { type Lyrics, parseLyrics } from "./lyrics.ts";

const MAX_TAG_BYTES = 16 * MIB;

export interface CoverAndLyrics {
  readonly cover?: string;
  readonly lyrics?: Lyrics;
}

async function filesBeside({ call }: PreviewHost, { path }: PreviewSource, signal: AbortSignal) {
  if (path.startsWith(UPLOAD_PREFIX)) return [];
  return (await call("listFiles", { query: { path: folderOf(path), maxDepth: 1 } }, { signal })).entries;
}

/**
 * The file with the most similar name ("song1" doesn't belong to "song"). If the folder has only one audio file, its
 * only picture or lyrics file is used.
 */
function companionOf(audio: string, files: readonly ProjectEntry[], fits: (name: string) => boolean) {
  const stem = stemOf(audio).toLowerCase();
  const fitting = files.filter(({ name }) => fits(name));
  const [namesake] = fitting
    .filter(({ name }) => name.toLowerCase().startsWith(stem) && /^[^a-z\d]/i.test(name.slice(stem.length)))
    .sort((one, other) => stemOf(one.name).length - stemOf(other.name).length);
  const isAlone = files.filter(({ name }) => previewKindOf(name) === "audio").length === 1;
  return namesake ?? (isAlone && fitting.length === 1 ? fitting[0] : undefined);
}

/** Reads only the part of the file that contains the tag. */
async function embeddedLyrics({ fetch }: PreviewHost, source: PreviewSource, signal: AbortSignal) {
  const response = await fetch(fileUrl(source), { signal });
  if (!response.ok || !response.body) return undefined;
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  const joined = async () => new Uint8Array(await new Blob(chunks).arrayBuffer());
  let received = 0;
  let wanted: number | undefined;
  for await (const chunk of response.body) {
    chunks.push(chunk);
    received += chunk.length;
    if (received >= HEADER_LENGTH) wanted ??= Math.min(tagLength(await joined()), MAX_TAG_BYTES);
    if (wanted !== undefined && received >= wanted) break;
  }
  return readId3Lyrics(await joined());
}

export async function readCoverAndLyrics(
  host: PreviewHost,
  source: PreviewSource,
  signal: AbortSignal,
): Promise<CoverAndLyrics> {
  const { projectPath } = source;
  const beside = await filesBeside(host, source, signal).catch(() => []);
  const cover = companionOf(source.name, beside, (name) => previewKindOf(name) === "image");
  const lrc = companionOf(source.name, beside, (name) => extensionOf(name) === "lrc");
  async function readLyrics() {
    const file = lrc && (await host.call("readText", { body: { path: lrc.path, projectPath } }, { signal }));
    const given = file && parseLyrics(file.content);
    return given ?? (extensionOf(source.name) === "mp3" ? embeddedLyrics(host, source, signal) : undefined);
  }
  return {
    cover: cover && fileUrl({ path: cover.path, projectPath }),
    lyrics: await readLyrics().catch(() => undefined),
  };
}
