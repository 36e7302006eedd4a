import type { FWorksheet } from "@univerjs/sheets/facade";
import type { CellArea } from "../../../shared/workbook/index.ts";
import { confirm, defineMessages } from "../../ui-kit/index.ts";
import { hasContent } from "../grid/index.ts";

const t = defineMessages({
  replaces: ["此处已有数据。是否替换它？", "There's already data here. Do you want to replace it?"],
  replace: ["替换", "Replace"],
});

/** Asked before something lands on filled cells beside the ones that people had in hand. */
export function mayReplaceCells(): Promise<boolean> {
  return confirm({ title: t.replaces(), confirmLabel: t.replace() });
}

/** For a block of which nobody has seen yet how far it reaches. Asks nothing where all cells are empty. */
export async function mayFill(sheet: FWorksheet, { startRow, endRow, startColumn, endColumn }: CellArea) {
  const cells = sheet.getSheet().getCellMatrix();
  for (let row = startRow; row <= endRow; row++) {
    const line = cells.getRow(row) ?? {};
    for (const column in line)
      if (Number(column) >= startColumn && Number(column) <= endColumn && hasContent(line[column]))
        return mayReplaceCells();
  }
  return true;
}
