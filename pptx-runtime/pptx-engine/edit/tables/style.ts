/** New tables, and the look of tables. */
import { appendRawElements } from "../../document/index.ts";
import type { OpenedPptx, SlideModel } from "../../model/index.ts";
import {
  addContentTypeOverride,
  appendRel,
  PRESENTATION_PATH,
  relationshipType,
  relativeTarget,
  relsPathFor,
} from "../../package/index.ts";
import {
  buildTableXml,
  compileTableStyle,
  ensureTableStyleXml,
  NEUTRAL_TABLE_STYLE,
  type NewTableSpec,
  patchTableStyleXml,
  type TableStyleEdit,
} from "../../patch/index.ts";
import { TABLE_STYLES_PATH } from "../../slides/index.ts";
import { tableById } from "../find-element.ts";
import { storeTableXml } from "./cells.ts";

const TABLE_STYLES_CONTENT_TYPE = "application/vnd.openxmlformats-officedocument.presentationml.tableStyles+xml";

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

/** Adds a definition to the deck's table styles, unless it is there. A deck without that part gets one. */
export function ensureTableStylePart({ archive }: OpenedPptx, styleId: string, styleDefXml: string): void {
  const stored = archive.readText(TABLE_STYLES_PATH);
  const xml = ensureTableStyleXml(stored, styleId, styleDefXml);
  if (xml === stored) return;
  archive.writeText(TABLE_STYLES_PATH, xml);
  if (stored) return;
  addContentTypeOverride(archive, TABLE_STYLES_PATH, TABLE_STYLES_CONTENT_TYPE);
  if (!archive.has(relsPathFor(PRESENTATION_PATH)) || archive.relatedPath(PRESENTATION_PATH, "/tableStyles")) return;
  const target = relativeTarget(PRESENTATION_PATH, TABLE_STYLES_PATH);
  appendRel(archive, PRESENTATION_PATH, { type: relationshipType("tableStyles"), target });
}

/** Changes the XML alone: the model follows when the slide is read again. */
export function editTableStyle(slide: SlideModel, tableId: string, edit: TableStyleEdit): boolean {
  const table = tableById(slide, tableId);
  if (table) storeTableXml(slide, table, patchTableStyleXml(table.anchor.originalXml, edit));
  return table !== undefined;
}
