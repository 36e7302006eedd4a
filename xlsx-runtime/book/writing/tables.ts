import { xmlTag } from "../../../ooxml/portable.ts";
import { rangeOf, refOf } from "../model/addresses.ts";
import type { Table, TableColumn } from "../model/features.ts";
import { listTag, mainPart, on, storedText, textTag } from "./markup.ts";

function columnXml(column: TableColumn, at: number, hasTotals: boolean): string {
  const { name, totalsRowFunction = "none", totalsRowFormula, totalsRowLabel } = column;
  const totals = hasTotals
    ? { totalsRowFunction, totalsRowLabel: totalsRowLabel && storedText(totalsRowLabel) }
    : undefined;
  const formula =
    hasTotals && totalsRowFunction !== "none" && totalsRowFormula ? textTag("totalsRowFormula", totalsRowFormula) : "";
  return xmlTag("tableColumn", { id: at + 1, name: storedText(name), ...totals }, formula);
}

export function tableXml(table: Table, id: number): string {
  const { name, displayName = name, ref, columns, totalsRow = false, style = "TableStyleMedium2" } = table;
  const range = rangeOf(ref);
  const totalsRowCount = totalsRow ? 1 : 0;
  const filtered = range ? refOf({ ...range, endRow: range.endRow - totalsRowCount }) : ref;
  const look = xmlTag("tableStyleInfo", {
    name: style,
    showFirstColumn: on(table.showFirstColumn),
    showLastColumn: on(table.showLastColumn),
    showRowStripes: on(table.showRowStripes !== false),
    showColumnStripes: on(table.showColumnStripes),
  });
  const columnsXml = columns.map((column, at) => columnXml(column, at, totalsRow));
  return mainPart("table", xmlTag("autoFilter", { ref: filtered }) + listTag("tableColumns", columnsXml) + look, {
    id,
    name,
    displayName,
    ref,
    totalsRowCount,
  });
}
