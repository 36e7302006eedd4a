import { ICommandService, type IRange } from "@univerjs/core";
import { SetWorksheetRowIsAutoHeightCommand } from "@univerjs/sheets";
import { SetWorksheetColAutoWidthCommand } from "@univerjs/sheets-ui";
import type { Disposer, GridRuntime } from "../../grid/index.ts";

type Bound = "startRow" | "endRow" | "startColumn" | "endColumn";

/** For each command, the properties of a range that name its rows or columns, and those that name their extent. */
const BOUNDS: Readonly<Record<string, readonly [first: Bound, last: Bound, from: Bound, to: Bound]>> = {
  [SetWorksheetRowIsAutoHeightCommand.id]: ["startRow", "endRow", "startColumn", "endColumn"],
  [SetWorksheetColAutoWidthCommand.id]: ["startColumn", "endColumn", "startRow", "endRow"],
};

/** A double click on the border of a selected row or column fits all selected ones, even if they aren't adjacent. */
export function installFittedLines({ univer, api }: GridRuntime): Disposer {
  const commands = univer.__getInjector().get(ICommandService);
  const hook = commands.beforeCommandExecuted(({ id, params }) => {
    const bounds = BOUNDS[id];
    const fit = params as { ranges?: readonly IRange[] } | undefined;
    const own = fit?.ranges?.[0];
    const sheet = api.getActiveWorkbook()?.getActiveSheet();
    if (!bounds || !own || fit.ranges?.length !== 1 || !sheet) return;
    const [first, last, from, to] = bounds;
    const end = (to === "endRow" ? sheet.getMaxRows() : sheet.getMaxColumns()) - 1;
    const lines = (sheet.getSelection()?.getActiveRangeList() ?? [])
      .map((range) => range.getRange())
      // Ranges of whole rows and columns may lack some of their ends.
      .filter((range) => !(range[from] > 0) && !(range[to] < end));
    if (lines.some((line) => line[first] <= own[first] && line[last] >= own[last]))
      fit.ranges = lines.map((line) => ({ ...own, [first]: line[first], [last]: line[last] }));
  });
  return () => hook.dispose();
}
