import { type SlideModel, tableById } from "../../model/index.ts";
import { patchTableStyleXml, type TableStyleEdit } from "../../patch/index.ts";
import { storeTableXml } from "./cells.ts";

/** Changes the XML only. The model is updated when the slide is read again. */
export function editTableStyle(slide: SlideModel, tableId: string, edit: TableStyleEdit): boolean {
  const table = tableById(slide, tableId);
  if (table) storeTableXml(slide, table, patchTableStyleXml(table.anchor.originalXml, edit));
  return table !== undefined;
}
