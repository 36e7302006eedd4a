/** Gives an empty column the looks of another one. */
import {
  findElements,
  innerXml,
  insertChildAfter,
  ownChildrenXml,
  ownChildXml,
  removeChildren,
  rewriteElement,
} from "../../../../ooxml/index.ts";
import { type SlideModel, tableById } from "../../model/index.ts";
import { withEmptiedCells } from "../emptied-texts.ts";
import { cellXmls, rewriteCells, storeTableXml } from "./cells.ts";

const LINES = ["a:lnL", "a:lnR", "a:lnT", "a:lnB", "a:lnTlToBr", "a:lnBlToTr"];

/**
 * Copies the fills, the text formats and the margins of column `like`. Lines stay, since those at the edge of a table
 * are often different. Returns false, without changing anything, if the column has any text. The table has to be read
 * again afterwards.
 */
export function dressTableColumn(slide: SlideModel, tableId: string, col: number, like: number): boolean {
  const table = tableById(slide, tableId);
  const rows = table ? cellXmls(table.anchor.originalXml) : [];
  const isWritten = (cell: string) => findElements(cell, "a:t").some((text) => innerXml(cell, text).trim() !== "");
  if (!table || col === like || rows.some((cells) => isWritten(cells[col] ?? ""))) return false;
  const dressed = rewriteCells(table.anchor.originalXml, (cell, row, at) => {
    const model = at === col ? rows[row]?.[like] : undefined;
    return model ? dressedCell(cell, withEmptiedCells(model)) : cell;
  });
  storeTableXml(slide, table, dressed);
  return true;
}

function dressedCell(cell: string, model: string): string {
  const own = ownChildXml(cell, ["a:tcPr"]) ?? "";
  const lines = own && ownChildrenXml(own, LINES).join("");
  const properties = removeChildren(ownChildXml(model, ["a:tcPr"]) ?? "<a:tcPr/>", LINES);
  const body = ownChildXml(model, ["a:txBody"]);
  const withBody = body ? rewriteElement(cell, "a:txBody", () => body) : cell;
  return own
    ? rewriteElement(withBody, "a:tcPr", () => insertChildAfter(properties, [], lines))
    : insertChildAfter(withBody, ["a:txBody"], properties);
}
