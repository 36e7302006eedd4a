/** New tables, and the look of tables. */
import { ensureTableStylePart } from "../../deck/index.ts";
import { appendRawElements } from "../../document/index.ts";
import type { OpenedPptx, SlideModel } from "../../model/index.ts";
import {
  buildTableXml,
  compileTableStyle,
  NEUTRAL_TABLE_STYLE,
  type NewTableSpec,
  patchTableStyleXml,
  type TableStyleEdit,
} from "../../patch/index.ts";
import { tableById } from "../find-element.ts";
import { storeTableXml } from "./cells.ts";

/** A bad style throws before anything is written. Borders that the cells carry themselves are `editTableStyle`'s. */
export function addTable(
  opened: OpenedPptx,
  slideIndex: number,
  spec: NewTableSpec,
): { slide: SlideModel; elementId: string } | null {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return null;
  const { styleId, styleDefXml } = compileTableStyle(spec.style ?? NEUTRAL_TABLE_STYLE);
  if (styleId && styleDefXml) ensureTableStylePart(opened, styleId, styleDefXml);
  const appended = appendRawElements(opened, slideIndex, [buildTableXml(slide, spec)]);
  const elementId = appended?.elementIds.at(-1);
  return appended && elementId ? { slide: appended.slide, elementId } : null;
}

/** Changes the XML alone: the model follows when the slide is read again. */
export function editTableStyle(slide: SlideModel, tableId: string, edit: TableStyleEdit): boolean {
  const table = tableById(slide, tableId);
  if (table) storeTableXml(slide, table, patchTableStyleXml(table.anchor.originalXml, edit));
  return table !== undefined;
}
