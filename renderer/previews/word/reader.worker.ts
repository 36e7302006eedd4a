/** Prepares a Word document for rendering, or returns only its text if the rendering would take too long. */
import { zipSync } from "fflate";
import { inflateEntry, type ListedEntry, listZip } from "../../../ooxml/portable.ts";
import { preparedParts } from "../../../ooxml/word/portable.ts";
import { errorCode, MIB, sumOf } from "../../../shared/index.ts";

/** A document that can't be read is returned unchanged. Rendering it will report the error. */
export type ReadWord =
  | { readonly isLarge: false; readonly document?: Uint8Array<ArrayBuffer> }
  | { readonly isLarge: true; readonly text: string };

/** The main part of a document. Word on the web adds a number to its name. */
const MAIN = /^word\/document\d*\.xml$/;

const MAX_XML_SIZE = 48 * MIB;
const MAX_INFLATED_SIZE = 256 * MIB;
const MAX_PARAGRAPHS = 20_000;
const MAX_DEPTH = 60;
/** The size of the beginning from which the text is read. */
const READ_SIZE = 8 * MIB;

function depthOf(xml: string): number {
  let depth = 0;
  let deepest = 0;
  for (const [, isEnd] of xml.matchAll(/<(\/?)w:(?:tbl|sdt|txbxContent|ins|smartTag)(?=[\s>])(?![^>]*\/>)/g)) {
    depth += isEnd ? -1 : 1;
    deepest = Math.max(deepest, depth);
  }
  return deepest;
}

function wordsOf(xml: string): string {
  const entities: Record<string, string> = { lt: "<", gt: ">", quot: '"', apos: "'", amp: "&" };
  return xml
    .replace(/<w:(tab|br|noBreakHyphen)\b[^>]*>/g, (_, tag: string) => ({ tab: "\t", br: "\n" })[tag] ?? "-")
    .replace(/<\/w:p>/g, "\n")
    .replace(/<[^>]*>/g, "")
    .replace(/&(lt|gt|quot|apos|amp);/g, (_, name: string) => entities[name] ?? "");
}

async function read(bytes: Uint8Array): Promise<ReadWord> {
  const entries = listZip(bytes);
  const main = [...entries.values()].find(({ path }) => MAIN.test(path));
  if (!main) return { isLarge: false };
  const parts = [...entries.values()].filter(({ path }) => /\.xml$/i.test(path));
  const isHuge = sumOf(parts.map(({ size }) => size)) > MAX_XML_SIZE;
  if (main.size > MAX_INFLATED_SIZE) return { isLarge: true, text: "" };
  const content = await inflateEntry(main);
  if (!isHuge) {
    const xml = new TextDecoder().decode(content);
    const paragraphs = Array.from(xml.matchAll(/<w:p[ >]/g)).length;
    if (paragraphs <= MAX_PARAGRAPHS && depthOf(xml) <= MAX_DEPTH) {
      return { isLarge: false, document: await spelledOutFile(entries) };
    }
  }
  const text = wordsOf(new TextDecoder().decode(content.subarray(0, READ_SIZE)));
  return { isLarge: true, text: content.length > READ_SIZE ? `${text}\n……` : text };
}

/** Writes the prepared document without compression, since it isn't stored. */
async function spelledOutFile(entries: ReadonlyMap<string, ListedEntry>): Promise<Uint8Array<ArrayBuffer>> {
  const parts = await Promise.all(
    Array.from(entries, async ([path, entry]) => [path, await inflateEntry(entry)] as const),
  );
  return zipSync(Object.fromEntries(preparedParts(new Map(parts))), { level: 0 });
}

/**
 * A document that is much larger when it is decompressed must not be passed to the library, which would decompress it
 * nevertheless.
 */
function withoutReading(error: unknown): ReadWord {
  return errorCode(error) === "PPTX_ARCHIVE_UNSAFE" ? { isLarge: true, text: "" } : { isLarge: false };
}

self.onmessage = async ({ data }: MessageEvent<ArrayBuffer>) => {
  const answer = await read(new Uint8Array(data)).catch(withoutReading);
  const transfer = !answer.isLarge && answer.document ? [answer.document.buffer] : [];
  self.postMessage(answer, { transfer });
};
