/** The rows of a sheet, with their cells. */
import { escapeXmlText, xmlTag } from "../../../ooxml/portable.ts";
import { columnLabel } from "../../../shared/workbook/index.ts";
import type { Cell, CellValue } from "../model/cell.ts";
import type { RowDefinition } from "../model/features.ts";
import type { Worksheet } from "../model/worksheet.ts";
import { on, storedText } from "./markup.ts";
import type { SharedStringTable } from "./shared-strings.ts";
import type { StyleRegistry } from "./style-registry.ts";

export interface Registries {
  readonly styles: StyleRegistry;
  readonly strings: SharedStringTable;
  readonly date1904: boolean;
}

const DAY_MS = 86_400_000;
const EPOCH = Date.UTC(1899, 11, 30);
const EPOCH_1904 = Date.UTC(1904, 0, 1);

/** The type and the content of a value. */
function storedValue(value: CellValue, date1904: boolean): readonly [type: string, content: string] {
  if (typeof value === "string") return ["str", escapeXmlText(storedText(value))];
  if (typeof value === "boolean") return ["b", value ? "1" : "0"];
  if (value instanceof Date) return ["", String((value.getTime() - (date1904 ? EPOCH_1904 : EPOCH)) / DAY_MS)];
  if (typeof value === "number") return Number.isFinite(value) ? ["", String(value)] : ["e", "#NUM!"];
  return value ? ["e", escapeXmlText(value.error)] : ["", ""];
}

function formulaXml({ formula, arrayFormula, arrayRef, _sharedIdx, _sharedRef }: Cell, address: string): string {
  if (arrayFormula !== undefined)
    return `<f t="array" ref="${arrayRef ?? address}">${escapeXmlText(storedText(arrayFormula))}</f>`;
  if (_sharedIdx === undefined) return formula === undefined ? "" : `<f>${escapeXmlText(storedText(formula))}</f>`;
  if (formula === undefined || _sharedRef === undefined) return `<f t="shared" si="${_sharedIdx}"/>`;
  return `<f t="shared" ref="${_sharedRef}" si="${_sharedIdx}">${escapeXmlText(storedText(formula))}</f>`;
}

function cellXml(cell: Cell, address: string, picture: number | undefined, to: Registries): string {
  const style = to.styles.register(cell.style);
  const opening = `<c r="${address}"${style ? ` s="${style}"` : ""}${picture ? ` vm="${picture}"` : ""}`;
  const { value = null } = cell;
  const formula = formulaXml(cell, address);
  if (formula) {
    // The last result stays readable for programs that don't calculate.
    const [type, content] = storedValue(value ?? (cell.arrayFormula === undefined ? null : 0), to.date1904);
    return `${opening}${type && ` t="${type}"`}>${formula}${content === "" && type !== "str" ? "" : `<v>${content}</v>`}</c>`;
  }
  if (cell.richText) return `${opening} t="s"><v>${to.strings.internRichText(cell.richText)}</v></c>`;
  if (typeof value === "string") return `${opening} t="s"><v>${to.strings.intern(value)}</v></c>`;
  if (value === null) {
    if (picture) return `${opening} t="e"><v>#VALUE!</v></c>`;
    return cell.style ? `${opening}/>` : "";
  }
  const [type, content] = storedValue(value, to.date1904);
  return `${opening}${type && ` t="${type}"`}><v>${content}</v></c>`;
}

function rowAttributes(row: number, definition: RowDefinition = {}, { styles }: Registries) {
  const { height, customHeight, hidden, outlineLevel, collapsed, style, thickTop, thickBot } = definition;
  const look = styles.register(style) || undefined;
  return {
    r: row,
    ht: height,
    customHeight: on(height !== undefined && customHeight !== false),
    hidden: on(hidden),
    outlineLevel: outlineLevel || undefined,
    collapsed: on(collapsed),
    s: look,
    customFormat: on(look),
    thickTop: on(thickTop),
    thickBot: on(thickBot),
  };
}

const inOrder = <Value>(map: ReadonlyMap<number, Value>) => [...map].sort(([left], [right]) => left - right);

/** `pictureAt` tells the metadata index of a picture that is the value of a cell. */
export function sheetDataXml(sheet: Worksheet, pictures: ReadonlyMap<string, number>, to: Registries): string {
  const letters: string[] = [];
  const rows = inOrder(sheet.cells).map(([row, cells]) => {
    const content = inOrder(cells).map(([col, cell]) => {
      letters[col] ??= columnLabel(col - 1);
      const address = `${letters[col]}${row}`;
      return cellXml(cell, address, pictures.get(address), to);
    });
    return xmlTag("row", rowAttributes(row, sheet.rowDefs.get(row), to), content.join(""));
  });
  return xmlTag("sheetData", {}, rows.join(""));
}
