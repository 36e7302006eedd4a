/** Adds a table to a slide, and the definition of its style to the deck. */
import { ensureTableStylePart } from "../../deck/index.ts";
import { appendRawElement, type RereadElement } from "../../document/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { buildTableXml, compileTableStyle, NEUTRAL_TABLE_STYLE, type NewTableSpec } from "../../patch/index.ts";

/**
 * Adds the table. An invalid style throws before anything is written. Borders of the cells themselves are set by
 * `editTableStyle`.
 */
export function addTable(opened: OpenedPptx, slideIndex: number, spec: NewTableSpec): RereadElement | null {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return null;
  const { styleId, styleDefXml } = compileTableStyle(spec.style ?? NEUTRAL_TABLE_STYLE);
  if (styleId && styleDefXml) ensureTableStylePart(opened, styleId, styleDefXml);
  return appendRawElement(opened, slideIndex, buildTableXml(slide, spec));
}
