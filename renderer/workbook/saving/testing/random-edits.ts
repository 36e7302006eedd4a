/** Random edits as people make them in a sheet. They are always the same for a seed. */
import { Dimension } from "@univerjs/core";
import type { FUniver } from "@univerjs/core/facade";
import { MoveRangeCommand, SheetCopyDownCommand, SheetCopyRightCommand } from "@univerjs/sheets";
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { SortRangeCommand, SortType } from "@univerjs/sheets-sort";
import { pause } from "../../../../shared/index.ts";
import { cellAddress } from "../../../../shared/workbook/index.ts";
import { MAX_HISTORY_STEPS } from "../../grid/history.ts";
import { dice } from "./dice.ts";

export interface RandomEdits {
  /** Makes an edit, and returns its description. */
  next(): Promise<string>;
  /** Returns what the editor knows about the workbook. The saved file must contain the same. */
  told?(): Promise<unknown>;
}

type Edit = (sheet: FWorksheet) => string | Promise<string>;

export function randomEdits(api: FUniver, workbook: FWorkbook, seed: number): RandomEdits {
  const roll = dice(seed);
  /** A random cell, most of the time within the used range. */
  const place = (sheet: FWorksheet) => {
    const { endRow, endColumn } = sheet.getDataRange().getRange();
    return { row: roll(Math.min(endRow + 3, 400)), column: roll(Math.min(endColumn + 3, 30)) };
  };
  const block = (sheet: FWorksheet) => {
    const { row, column } = place(sheet);
    const height = Math.min(1 + roll(5), sheet.getMaxRows() - row);
    const width = Math.min(1 + roll(3), sheet.getMaxColumns() - column);
    return sheet.getRange(row, column, height, width);
  };
  const edits: readonly Edit[] = [
    (sheet) => {
      const [from, to] = [place(sheet).row, place(sheet).row];
      sheet.moveRows(sheet.getRange(from, 0), to);
      return `move row ${from + 1} before row ${to + 1}`;
    },
    (sheet) => {
      const [from, to] = [place(sheet).column, place(sheet).column];
      sheet.moveColumns(sheet.getRange(0, from), to);
      return `move the column of ${cellAddress(0, from)} before ${cellAddress(0, to)}`;
    },
    (sheet) => {
      const [{ row }, count] = [place(sheet), 1 + roll(3)];
      sheet.insertRows(row, count);
      return `insert ${count} rows before row ${row + 1}`;
    },
    (sheet) => {
      const { row } = place(sheet);
      // With a filter, several rows are deleted at once.
      const count = sheet.getFilter() ? Math.min(1 + roll(12), sheet.getMaxRows() - row) : 1;
      sheet.deleteRows(row, count);
      return `delete ${count} rows from row ${row + 1} on`;
    },
    (sheet) => {
      const { column } = place(sheet);
      sheet.insertColumns(column, 1);
      return `insert a column before ${cellAddress(0, column)}`;
    },
    (sheet) => {
      const { column } = place(sheet);
      sheet.deleteColumns(column, 1);
      return `delete the column of ${cellAddress(0, column)}`;
    },
    (sheet) => {
      const [{ row, column }, value] = [place(sheet), roll(1000)];
      sheet.getRange(row, column).setValue(value);
      return `put ${value} into ${cellAddress(row, column)}`;
    },
    (sheet) => {
      const [{ row, column }, of] = [place(sheet), block(sheet).getA1Notation()];
      sheet.getRange(row, column).setValue({ f: `=SUM(${of})` });
      return `put =SUM(${of}) into ${cellAddress(row, column)}`;
    },
    async (sheet) => {
      const { row, column } = place(sheet);
      const height = Math.min(2 + roll(6), sheet.getMaxRows() - row);
      const filled = sheet.getRange(row, column, height, 1);
      // People can't drag the handle of a hidden cell, and merged cells would have to be selected together.
      if (!sheet.getSheet().getRowVisible(row) || sheet.getSheet().getMergedCell(row, column)) return "fill nothing";
      if (height > 1) await sheet.getRange(row, column).autoFill(filled);
      return `fill ${filled.getA1Notation()} from its first cell`;
    },
    (sheet) => {
      const range = block(sheet);
      range.sort({ column: 0, ascending: roll(2) === 0 });
      return `sort ${range.getA1Notation()}`;
    },
    (sheet) => {
      const range = block(sheet);
      range.clearContent();
      return `clear ${range.getA1Notation()}`;
    },
    (sheet) => {
      const [range, down] = [block(sheet), roll(2) === 0];
      range.insertCells(down ? Dimension.ROWS : Dimension.COLUMNS);
      return `insert cells at ${range.getA1Notation()}, and shift what was there ${down ? "down" : "right"}`;
    },
    (sheet) => {
      const [range, up] = [block(sheet), roll(2) === 0];
      range.deleteCells(up ? Dimension.ROWS : Dimension.COLUMNS);
      return `delete the cells ${range.getA1Notation()}, and shift others ${up ? "up" : "left"}`;
    },
    async (sheet) => {
      const [range, { row, column }] = [block(sheet), place(sheet)];
      const [height, width] = [range.getHeight(), range.getWidth()];
      if (row + height > sheet.getMaxRows() || column + width > sheet.getMaxColumns()) return "move nothing";
      const to = sheet.getRange(row, column, height, width);
      await api.executeCommand(MoveRangeCommand.id, { fromRange: range.getRange(), toRange: to.getRange() });
      return `move ${range.getA1Notation()} to ${to.getA1Notation()}`;
    },
    async (sheet) => {
      const others = workbook.getSheets().filter((other) => !other.isSheetHidden());
      const [range, other] = [block(sheet), others[roll(others.length)] ?? sheet];
      const { row, column } = place(other);
      const [height, width] = [range.getHeight(), range.getWidth()];
      if (row + height > other.getMaxRows() || column + width > other.getMaxColumns()) return "cut nothing";
      const to = other.getRange(row, column, height, width);
      await api.executeCommand(MoveRangeCommand.id, {
        fromRange: range.getRange(),
        toRange: to.getRange(),
        fromSubUnitId: sheet.getSheetId(),
        toSubUnitId: other.getSheetId(),
      });
      return `cut ${range.getA1Notation()}, and paste it at ${other.getSheetName()}!${to.getA1Notation()}`;
    },
    (sheet) => {
      const [{ row, column }, text] = [place(sheet), `Text ${roll(100)}`];
      sheet.getRange(row, column).setValue(text);
      return `put "${text}" into ${cellAddress(row, column)}`;
    },
    (sheet) => {
      const [range, color] = [block(sheet), ["#FFFF00", "#DDEBF7"][roll(2)] ?? ""];
      range.setNumberFormat(roll(2) === 0 ? "0.00" : "#,##0");
      range.setFontWeight(roll(3) === 0 ? "normal" : "bold").setBackgroundColor(color);
      return `format ${range.getA1Notation()}`;
    },
    (sheet) => {
      const name = `Peter's ${roll(1000)}`;
      if (!workbook.getSheetByName(name)) sheet.setName(name);
      return `name the sheet ${name}`;
    },
    (sheet) => {
      const range = block(sheet);
      if (range.isMerged() || roll(2) === 0) range.breakApart();
      else if (range.getHeight() * range.getWidth() > 1) range.merge({ isForceMerge: true });
      return `merge ${range.getA1Notation()}, or take it apart`;
    },
    async (sheet) => {
      const list = sheet.getFilter()?.getRange();
      if (!list) return "sort no list";
      const type = [SortType.ASC, SortType.DESC][roll(2)] ?? SortType.ASC;
      const colIndex = list.getColumn() + roll(list.getWidth());
      const place = { unitId: workbook.getId(), subUnitId: sheet.getSheetId(), range: list.getRange() };
      await api.executeCommand(SortRangeCommand.id, { ...place, orderRules: [{ type, colIndex }], hasTitle: true });
      return `sort the list ${list.getA1Notation()} by the column of ${cellAddress(0, colIndex)}, ${type}`;
    },
    async (sheet) => {
      const [range, down] = [block(sheet), roll(2) === 0];
      sheet.setActiveRange(range);
      await api.executeCommand(down ? SheetCopyDownCommand.id : SheetCopyRightCommand.id);
      return `copy ${down ? "down" : "right"} in ${range.getA1Notation()}`;
    },
    (sheet) => {
      const [{ row }, count] = [place(sheet), 1 + roll(3)];
      if (roll(2) === 0) sheet.hideRows(row, count);
      else sheet.showRows(row, count);
      return `hide ${count} rows from row ${row + 1} on, or show them`;
    },
    async (sheet) => {
      const others = workbook.getSheets().filter((other) => other !== sheet && !other.isSheetHidden());
      if (others.length < 2) return "delete no sheet";
      workbook.deleteSheet(sheet);
      const isBack = roll(3) > 0;
      if (isBack) await workbook.undo();
      return `delete the sheet${isBack ? ", and undo it" : ""}`;
    },
    (sheet) => {
      const filter = sheet.getFilter();
      if (filter) filter.remove();
      else {
        const { row, column } = place(sheet);
        const height = Math.min(3 + roll(20), sheet.getMaxRows() - row);
        const width = Math.min(1 + roll(4), sheet.getMaxColumns() - column);
        const filtered = sheet.getRange(row, column, height, width);
        if (filtered.createFilter()) {
          const shown = String(sheet.getRange(row + 1, column).getValue() ?? "");
          sheet.getFilter()?.setColumnFilterCriteria(column, { colId: column, filters: { filters: [shown] } });
        }
        return `filter ${filtered.getA1Notation()} by its second cell`;
      }
      return "take the filter away";
    },
    (sheet) => {
      const isCopied = workbook.getSheets().length < 4;
      if (isCopied) workbook.duplicateSheet(sheet);
      return isCopied ? "copy the sheet" : "copy nothing";
    },
    async () => {
      // When the keys are held down, undo and redo run faster than the formulas are computed.
      const steps = 1 + roll(roll(3) === 0 ? MAX_HISTORY_STEPS : 4);
      const again = roll(steps + 1);
      const between = roll(4) === 0 ? 30 : 0;
      for (let step = 0; step < steps + again; step += 1) {
        await (step < steps ? workbook.undo() : workbook.redo());
        await (between > 0 ? pause(between) : undefined);
      }
      return `undo ${steps} steps, and redo ${again}, ${between} ms apart`;
    },
  ];
  return {
    async next() {
      const sheets = workbook.getSheets().filter((sheet) => !sheet.isSheetHidden());
      const sheet = sheets[roll(sheets.length)] ?? workbook.getActiveSheet();
      workbook.setActiveSheet(sheet);
      const edit = edits[roll(edits.length)];
      return `${sheet.getSheetName()}: ${(await edit?.(sheet)) ?? ""}`;
    },
  };
}
