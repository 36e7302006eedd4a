/** Writes typefaces into themes. */
import { removeAttr, rewriteElement, setAttr } from "../../../../ooxml/index.ts";
import { isCjkFontFamily } from "../../patch/index.ts";

/**
 * Sets the font of a theme's headings or texts. East Asian text has it as well if it has such characters, and otherwise
 * keeps its own.
 */
export function withFont(xml: string, fontName: string, typeface: string | undefined): string {
  if (!typeface) return xml;
  const slots = isCjkFontFamily(typeface) ? ["a:latin", "a:ea"] : ["a:latin"];
  return rewriteElement(xml, fontName, (font) =>
    slots.reduce((fonts, slot) => rewriteElement(fonts, slot, (tag) => withTypeface(tag, typeface)), font),
  );
}

/** The attributes that describe the old typeface, and don't apply to the new one. */
const DESCRIPTION = ["panose", "pitchFamily", "charset"];

/** Replaces the typeface of a tag such as `<a:latin>`. */
export function withTypeface(tag: string, typeface: string): string {
  const bare = DESCRIPTION.reduce((rest, name) => removeAttr(rest, name), tag);
  return setAttr(bare, "typeface", typeface);
}
