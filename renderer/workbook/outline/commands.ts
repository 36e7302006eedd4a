/** Groups are made of the selected rows, or of columns where those are selected whole. */

import { keepTyping } from "../grid/index.ts";
import { type CommandHandlers, coversColumns, onSelection } from "../view/index.ts";
import { shiftLevels } from "./fold.ts";

const shift = (by: 1 | -1) =>
  onSelection(async (target) => {
    await keepTyping(target.workbook);
    const { runtime, sheet, range } = target;
    const { startRow, endRow, startColumn, endColumn } = range.getRange();
    if (coversColumns(target, range.getRange()))
      shiftLevels(runtime, sheet, "column", { start: startColumn, end: endColumn }, by);
    else shiftLevels(runtime, sheet, "row", { start: startRow, end: endRow }, by);
  });

export const OUTLINE_COMMANDS: CommandHandlers = { "outline-group": shift(1), "outline-ungroup": shift(-1) };
