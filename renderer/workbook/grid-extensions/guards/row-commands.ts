import { ICommandService, type IRange } from "@univerjs/core";
import { SetWorksheetRowIsAutoHeightCommand } from "@univerjs/sheets";
import { type Disposer, type GridRuntime, refuseCommand } from "../../grid/index.ts";

/** A double click on the edge of one of several selected rows fits the heights of them all. */
export function installRowCommandWidening({ univer, api }: GridRuntime): Disposer {
  const commands = univer.__getInjector().get(ICommandService);
  let isReissued = false;
  const hook = commands.beforeCommandExecuted((command) => {
    if (isReissued || command.id !== SetWorksheetRowIsAutoHeightCommand.id) return;
    const ranges = widenedRanges(api, command.params);
    if (!ranges) return;
    const params = { ...command.params, ranges };
    // The hook runs within the command that it refuses.
    queueMicrotask(() => {
      isReissued = true;
      const run = commands.executeCommand(command.id, params);
      void run.catch(() => {}).finally(() => (isReissued = false));
    });
    refuseCommand(commands, command, "it runs for every selected row");
  });
  return () => hook.dispose();
}

function widenedRanges(api: GridRuntime["api"], params: object | undefined): IRange[] | undefined {
  const ranges: unknown = params && Reflect.get(params, "ranges");
  const sheet = api.getActiveWorkbook()?.getActiveSheet();
  if (!Array.isArray(ranges) || ranges.length !== 1 || !sheet) return undefined;
  const own = ranges[0] as IRange;
  if (own.startRow !== own.endRow) return undefined;
  const lastColumn = sheet.getMaxColumns() - 1;
  const rows = (sheet.getSelection()?.getActiveRangeList() ?? [])
    .map((range) => range.getRange())
    // Whole rows may come without bounds.
    .filter(({ startColumn, endColumn }) => !(startColumn > 0) && !(endColumn < lastColumn));
  const count = rows.reduce((sum, { startRow, endRow }) => sum + endRow - startRow + 1, 0);
  const isOneOfThem = rows.some(({ startRow, endRow }) => startRow <= own.startRow && endRow >= own.startRow);
  return isOneOfThem && count > 1 ? rows.map(({ startRow, endRow }) => ({ ...own, startRow, endRow })) : undefined;
}
