import { Direction, ICommandService } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { MoveSelectionCommand } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, refuseCommand } from "../../grid/index.ts";

/** An arrow key stops at the last cell that can be seen, and doesn't go on into hidden rows and columns. */
export function installArrowMoveGuard({ univer, api }: GridRuntime): Disposer {
  const commands = univer.__getInjector().get(ICommandService);
  const hook = commands.beforeCommandExecuted((command) => {
    if (command.id !== MoveSelectionCommand.id) return;
    const direction: unknown = command.params && Reflect.get(command.params, "direction");
    const sheet = api.getActiveWorkbook()?.getActiveSheet();
    if (typeof direction === "number" && sheet && !hasVisibleBeyond(sheet, direction))
      refuseCommand(commands, command, "no cell can be seen beyond this one");
  });
  return () => hook.dispose();
}

function hasVisibleBeyond(sheet: FWorksheet, direction: Direction): boolean {
  const range = sheet.getActiveRange()?.getRange();
  if (!range) return true;
  const model = sheet.getSheet();
  const some = (from: number, step: number, count: number, isVisible: (index: number) => boolean) => {
    for (let index = from; index >= 0 && index < count; index += step) if (isVisible(index)) return true;
    return false;
  };
  const rows = (from: number, step: number) => some(from, step, model.getRowCount(), (row) => model.getRowVisible(row));
  const columns = (from: number, step: number) =>
    some(from, step, model.getColumnCount(), (column) => model.getColVisible(column));
  switch (direction) {
    case Direction.UP:
      return rows(range.startRow - 1, -1);
    case Direction.DOWN:
      return rows(range.endRow + 1, 1);
    case Direction.LEFT:
      return columns(range.startColumn - 1, -1);
    case Direction.RIGHT:
      return columns(range.endColumn + 1, 1);
  }
}
