/** Writes typefaces into themes. */
import { attrOfFirst, removeAttr, rewriteElement, setAttr } from "../../../../ooxml/index.ts";
import { isCjkFontFamily } from "../../patch/index.ts";

/**
 * Sets the font of a theme's headings or texts. East Asian text has it as well if it has such characters, and otherwise
 * keeps its own.
 */
export function withFont(xml: string, fontName: string, typeface: string | undefined): string {
  if (!typeface) return xml;
  return rewriteElement(xml, fontName, (font) => {
    const [latin, eastAsian] = ["a:latin", "a:ea"].map((slot) => attrOfFirst(font, slot, "typeface"));
    // In themes without any East Asian fonts, such text has the one for Latin letters.
    const hasNone = !eastAsian && !attrOfFirst(font, "a:font", "typeface");
    const next = isCjkFontFamily(typeface) ? typeface : hasNone && isCjkFontFamily(latin) ? latin : eastAsian;
    const written = rewriteElement(font, "a:latin", (tag) => withTypeface(tag, typeface));
    return next && next !== eastAsian ? rewriteElement(written, "a:ea", (tag) => withTypeface(tag, next)) : written;
  });
}

/** The attributes that describe the old typeface, and don't apply to the new one. */
const DESCRIPTION = ["panose", "pitchFamily", "charset"];

/** Replaces the typeface of a tag such as `<a:latin>`. */
export function withTypeface(tag: string, typeface: string): string {
  const bare = DESCRIPTION.reduce((rest, name) => removeAttr(rest, name), tag);
  return setAttr(bare, "typeface", typeface);
}
