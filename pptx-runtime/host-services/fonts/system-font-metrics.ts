import { LruCache, orElse } from "../../../shared/index.ts";
import type { EmbeddedFontFace } from "../../file/index.ts";
import { graphemes, HeuristicMetrics, type TextMetrics, type TextRunStyle } from "../../render/index.ts";
import { COMPLEX_SCRIPT_FAMILIES } from "./discovery/substitutes.ts";
import { buildEmbeddedOverlay } from "./embedded-fonts.ts";
import { fontEngine } from "./font-engine.ts";
import { type FontEntry, fontEntry } from "./font-entry.ts";
import { type FaceStyle, fontKey, REGULAR, styleCode, weightNumber } from "./font-key.ts";
import { type FontRegistry, type FontRequest, type ResolvedFace, sharedRegistry } from "./font-registry.ts";
import { type HarfBuzzShaper, hasComplexScript } from "./harfbuzz-shaper.ts";
import { certifiedInk } from "./ink-bounds.ts";
import { type PrivateFace, registerPrivateFace } from "./private-faces.ts";

const MAX_ENTRIES = 96;
const HEURISTIC = new HeuristicMetrics();

/**
 * Measures text with the fonts that the editing page uses: those that the document embeds, or else those of the
 * computer. Without either, the results are estimates. `owner` is the id of the document for which private faces are
 * kept.
 */
export function createSystemFontMetrics(
  embeddedFonts: readonly EmbeddedFontFace[] = [],
  shaper?: HarfBuzzShaper,
  owner?: string,
  registry: FontRegistry = sharedRegistry,
): Required<TextMetrics> {
  const embeddedEntry = buildEmbeddedOverlay(embeddedFonts, owner);
  const entries = new LruCache<string, FontEntry | undefined>(MAX_ENTRIES);

  function resolveEntry(style: TextRunStyle): FontEntry | undefined {
    // Without the engine, no face can be parsed. This must not be stored as a missing family.
    if (!fontEngine()) return undefined;
    const fontFamily = primaryFamily(style.fontFamily);
    return entries.getOrCreate(
      `${styleCode(style)}${style.substScript ?? ""}|${fontFamily}`,
      () => embeddedEntry(fontFamily, style) ?? installedEntry(registry, { ...style, fontFamily }, owner),
    );
  }

  function advanceWidth({ face, font }: FontEntry, text: string, style: TextRunStyle): number | undefined {
    const size = style.fontSizePx;
    return shaper?.shape(face, text, size, style) ?? font.advanceWidth(text, size, style.kerning !== false);
  }

  /**
   * The face for a text. If a family doesn't have the letters of a complex script, another one with these is used,
   * since estimates for such letters are so inaccurate that words would overlap.
   */
  function entryFor(text: string, style: TextRunStyle): FontEntry | undefined {
    const own = resolveEntry(style);
    const serves = (entry: FontEntry) => orElse(() => advanceWidth(entry, text, style), undefined) !== undefined;
    if (!hasComplexScript(text) || (own && serves(own))) return own;
    for (const fontFamily of COMPLEX_SCRIPT_FAMILIES) {
      const entry = resolveEntry({ fontFamily, fontSizePx: style.fontSizePx, bold: style.bold, italic: style.italic });
      if (entry && !entry.substituted && serves(entry)) return entry;
    }
    return own;
  }

  /**
   * The width of a text with missing characters. The page draws these with another face, and everything else still with
   * this one.
   */
  function patchedWidth({ font }: FontEntry, text: string, style: TextRunStyle): number {
    const size = style.fontSizePx;
    const kerning = style.kerning !== false;
    let [width, known] = [0, ""];
    for (const cluster of graphemes(text)) {
      const isKnown = font.advanceWidth(cluster, size, false) !== undefined;
      if (isKnown) known += cluster;
      else {
        width += (font.advanceWidth(known, size, kerning) ?? 0) + HEURISTIC.measure(cluster, style);
        known = "";
      }
    }
    return width + (font.advanceWidth(known, size, kerning) ?? 0);
  }

  return {
    metrics: (style) => resolveEntry(style)?.font.metrics(style.fontSizePx) ?? HEURISTIC.metrics(style),
    measure(text, style) {
      const entry = entryFor(text, style);
      const width = entry && orElse(() => advanceWidth(entry, text, style), undefined);
      if (width !== undefined) return width;
      const isPatched = entry && !hasComplexScript(text);
      return (
        (isPatched ? orElse(() => patchedWidth(entry, text, style), undefined) : undefined) ??
        HEURISTIC.measure(text, style)
      );
    },
    displayFamily: (style, text) => entryFor(text, style)?.family ?? style.fontFamily,
    substituted: (style) => resolveEntry(style)?.substituted ?? false,
    runInkBounds(text, style) {
      const entry = resolveEntry(style);
      return entry && orElse(() => certifiedInk(entry, text, style), undefined);
    },
  };
}

export function primaryFamily(families: string): string {
  const comma = families.indexOf(",");
  return comma < 0 ? families : families.slice(0, comma).trim();
}

/** The installed face for a request. If the page can't find it by name, it is offered to the page. */
function installedEntry(registry: FontRegistry, request: FontRequest, owner?: string): FontEntry | undefined {
  const found = registry.resolve(request);
  if (!found) return undefined;
  const offered = registry.isPrivate(found.path)
    ? privateFolderFace(registry, found, request)
    : weightNumberedFace(found, request);
  if (offered) registerPrivateFace(offered, owner);
  const entry = fontEntry(found.font, offered?.family ?? found.family, request.bold);
  return { ...entry, substituted: found.substituted ?? false };
}

/**
 * A face from a private folder. If the family doesn't have the style, the regular face is offered as such, and the page
 * synthesises the style.
 */
function privateFolderFace(registry: FontRegistry, found: ResolvedFace, request: FontRequest): PrivateFace {
  const regular = request.bold || request.italic ? registry.resolve({ ...request, ...REGULAR }) : found;
  const isRegular = regular?.path === found.path && regular.offset === found.offset;
  return isRegular ? privateFace(regular, regular.family, REGULAR) : privateFace(found, found.family, request);
}

/**
 * A face whose family name has a weight number. A page knows "Hiragino Sans" but not the meaning of "W6", so it gets
 * the face under the full name.
 */
function weightNumberedFace(found: ResolvedFace, request: FontRequest): PrivateFace | undefined {
  const weight = weightNumber(request.fontFamily);
  if (!weight) return undefined;
  const family = fontKey(found.family).endsWith(weight) ? found.family : `${found.family} ${weight.toUpperCase()}`;
  return privateFace(found, family, request);
}

function privateFace({ path, offset }: ResolvedFace, family: string, { bold, italic }: FaceStyle): PrivateFace {
  return { family, bold, italic, path, offset };
}
