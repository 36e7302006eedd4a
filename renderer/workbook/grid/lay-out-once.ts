import { ICommandService } from "@univerjs/core";
import { IRenderManagerService } from "@univerjs/engine-render";
import { SetSelectionsOperation } from "@univerjs/sheets";
import { SheetSkeletonManagerService } from "@univerjs/sheets-ui";
import { wrapMethod } from "./patches.ts";
import type { GridRuntime } from "./runtime.ts";

/**
 * The grid lays its sheet out anew after each change of lines, which takes longer than the change itself. Where `change`
 * makes many of them, once is enough.
 */
export function layOutOnce<Result>({ univer, api }: GridRuntime, unitId: string, change: () => Result): Result {
  const injector = univer.__getInjector();
  // What is typed into a cell has a history of its own.
  const isDrawn = injector.has(IRenderManagerService) && api.getWorkbook(unitId) !== null;
  const render = isDrawn ? injector.get(IRenderManagerService).getRenderById(unitId) : undefined;
  const layout = render?.with(SheetSkeletonManagerService);
  if (!layout) return change();
  let changed: Parameters<typeof layout.setCurrent>[0] | undefined;
  let layOut = () => {};
  const restore = wrapMethod(layout, "setCurrent", (own) => {
    layOut = () => {
      const sheet = changed;
      changed = undefined;
      if (sheet) own(sheet);
    };
    return (sheet) => {
      changed = sheet;
      // Another one has come to the front.
      if (layout.getCurrentParam()?.sheetId !== sheet.sheetId) layOut();
    };
  });
  // What is selected is brought into sight, which asks where it is by now.
  const selecting = injector.get(ICommandService).beforeCommandExecuted(({ id }) => {
    if (id === SetSelectionsOperation.id) layOut();
  });
  try {
    return change();
  } finally {
    selecting.dispose();
    restore();
    layOut();
  }
}
