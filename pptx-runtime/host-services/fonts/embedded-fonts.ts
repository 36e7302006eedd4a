import { sha256 } from "../../../machine/index.ts";
import { getOrCreate, orElse } from "../../../shared/index.ts";
import type { EmbeddedFontFace } from "../../file/index.ts";
import { rankFaces } from "./discovery/face-ranking.ts";
import { type FontEntry, fontEntry } from "./font-entry.ts";
import { type FaceStyle, fontKey, REGULAR, styleCode } from "./font-key.ts";
import { ParsedFace } from "./parsed-face.ts";
import { registerPrivateFace } from "./private-faces.ts";
import { extractFace } from "./sfnt/extract-face.ts";
import { readFaceDir } from "./sfnt/face-directory.ts";
import { WeakResourceCache } from "./weak-resource-cache.ts";

const embeddedFontHashes = new WeakMap<Uint8Array, string>();
/**
 * The parsed faces by their bytes. Documents that embed the same font share one, which is kept as long as any of them
 * uses it.
 */
const embeddedFontResources = new WeakResourceCache<ParsedFace>();

/** Returns the embedded face for a family and style. If that style isn't embedded, this is the regular face. */
type EmbeddedOverlay = (family: string, style: FaceStyle) => FontEntry | undefined;

/**
 * Creates the function. A face is only parsed when text needs it, and then offered to the page for `owner`. If two
 * faces have the same style, the first usable one is used.
 */
export function buildEmbeddedOverlay(fonts: readonly EmbeddedFontFace[], owner?: string): EmbeddedOverlay {
  const entries = new Map<EmbeddedFontFace, FontEntry | undefined>();
  const inSlot = (key: string, style: FaceStyle) => {
    for (const font of fonts) {
      if (styleCode(font) !== styleCode(style) || fontKey(font.family) !== key) continue;
      const entry = entries.has(font) ? entries.get(font) : orElse(() => embeddedEntry(font, owner), undefined);
      entries.set(font, entry);
      if (entry) return entry;
    }
    return undefined;
  };
  return (family, style) => inSlot(fontKey(family), style) ?? inSlot(fontKey(family), REGULAR);
}

function embeddedEntry({ family, bold, italic, data }: EmbeddedFontFace, owner: string | undefined): FontEntry {
  const key = fontKey(family);
  const offset = rankFaces(readFaceDir(data), key, { bold, italic }, key)[0]?.offset ?? 0;
  const digest = getOrCreate(embeddedFontHashes, data, () => sha256(data));
  const face = embeddedFontResources.getOrCreate(`${digest}#${offset}`, () => {
    const parsed = ParsedFace.parse(extractFace(data, offset));
    if (!parsed) throw new RangeError(`The embedded font ${family} is unusable`);
    return parsed;
  });
  registerPrivateFace({ family, bold, italic, data, offset, digest }, owner);
  return { ...fontEntry(face, family, bold), faceStyle: { bold, italic } };
}
