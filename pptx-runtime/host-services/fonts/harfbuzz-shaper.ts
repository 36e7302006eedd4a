import { clamp, getOrCreate, LruCache } from "../../../shared/index.ts";
import { type FaceInstance, MISSING_GLYPH, totalAdvance } from "./face-instance.ts";
import { fontEngineReady } from "./font-engine.ts";
import { cssWeight, type ParsedFace } from "./parsed-face.ts";

/** Matches letters in Hebrew, Arabic, Devanagari and Thai, including their supplements and presentation forms. */
const COMPLEX_SCRIPT = /[\u0590-\u06ff\u0750-\u077f\u08a0-\u097f\u0e00-\u0e7f\ufb1d-\ufdff\ufe70-\ufeff]/;

const READY_TIMEOUT_MS = 3000;
const MAX_INSTANCES_PER_FACE = 32;
const MAX_OPTICAL_SIZE_PT = 144;

export function hasComplexScript(text: string): boolean {
  return COMPLEX_SCRIPT.test(text);
}

/** Measures scripts whose glyphs depend on their neighbours, so that adding up single widths would be wrong. */
export class HarfBuzzShaper {
  readonly #instances = new WeakMap<ParsedFace, LruCache<string, FaceInstance>>();

  ready(timeoutMs = READY_TIMEOUT_MS): Promise<void> {
    return fontEngineReady(timeoutMs);
  }

  /** The width of a text in pixels. Undefined if it needs no shaping, or the face doesn't have all letters. */
  shape(face: ParsedFace, text: string, sizePx: number, { bold }: { bold: boolean }): number | undefined {
    if (!hasComplexScript(text)) return undefined;
    const glyphs = this.#instance(face, sizePx, bold).shape(text);
    if (glyphs.some(({ id }) => id === MISSING_GLYPH)) return undefined;
    return (totalAdvance(glyphs) / face.facts.unitsPerEm) * sizePx;
  }

  #instance(face: ParsedFace, sizePx: number, bold: boolean): FaceInstance {
    if (!face.isVariable) return face.defaultInstance;
    const wght = cssWeight(bold);
    const opsz = clamp((sizePx * 72) / 96, 1, MAX_OPTICAL_SIZE_PT);
    const instances = getOrCreate(this.#instances, face, () => new LruCache(MAX_INSTANCES_PER_FACE));
    return instances.getOrCreate(`${wght}|${opsz.toFixed(3)}`, () => face.instantiate({ wght, opsz }));
  }
}
