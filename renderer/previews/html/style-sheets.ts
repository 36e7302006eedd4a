/** Embeds everything that a style sheet refers to. References that can't be read stay as they are. */
import { type Place, placeOf } from "./references.ts";
import type { Resources } from "./resources.ts";

const MAX_IMPORT_DEPTH = 8;

const STRING = `"([^"\\n]*)"|'([^'\\n]*)'`;
const ADDRESS = `url\\(\\s*(?:${STRING}|([^"'()\\s]+))\\s*\\)`;
/** Comments are also matched, so that references in them are skipped. */
const REFERENCE = new RegExp(`/\\*[^]*?(?:\\*/|$)|@import\\s*(?:${ADDRESS}|${STRING})([^;{}@]*);|${ADDRESS}`, "gi");

const dataUrlOf = (css: string) => `data:text/css;charset=utf-8,${encodeURIComponent(css)}`;

/**
 * An import remains a rule, with the imported sheet as a data URL. So its media query still applies, and a later import
 * from the web remains valid. `inlined` has the sheets that were already imported, since each is only embedded once.
 */
export async function inlineCssImports(
  css: string,
  place: Place,
  resources: Resources,
  inlined = new Set<string>(),
  depth = 0,
): Promise<string> {
  async function replacement([written, ...groups]: RegExpExecArray): Promise<string> {
    const reference = groups.find((group) => group !== undefined);
    if (!reference) return written;
    if (!written.startsWith("@")) {
      const file = await resources.dataUrl(reference, place);
      return file ? `url("${file.content}")` : written;
    }
    const sheet = depth < MAX_IMPORT_DEPTH ? await resources.text(reference, place) : undefined;
    if (!sheet || inlined.has(sheet.path)) return written;
    inlined.add(sheet.path);
    const own = placeOf(sheet.path, place.projectPath);
    const text = await inlineCssImports(sheet.content, own, resources, inlined, depth + 1);
    return `@import url("${dataUrlOf(text)}")${groups[5]};`;
  }
  const replacements = (await Promise.all(Array.from(css.matchAll(REFERENCE), replacement))).values();
  return css.replace(REFERENCE, (written) => replacements.next().value ?? written);
}
