import { IRenderManagerService } from "@univerjs/engine-render";
import type { ISheetLocationBase } from "@univerjs/sheets";
import { HoverManagerService } from "@univerjs/sheets-ui";
import type { Disposer } from "./patches.ts";
import type { GridRuntime } from "./runtime.ts";

/** Returns the hint for a cell, if any. */
export type CellHint = (cell: ISheetLocationBase) => string | undefined;

/** Shows hints while the pointer is over a cell. */
export function showCellHints({ univer }: GridRuntime, hints: readonly CellHint[]): Disposer {
  const injector = univer.__getInjector();
  const subscription = injector.get(HoverManagerService).currentCell$.subscribe((cell) => {
    const place = cell?.location;
    const canvas = place && injector.get(IRenderManagerService).getRenderById(place.unitId)?.engine.getCanvasElement();
    if (canvas) canvas.title = hints.flatMap((hint) => hint(place) ?? []).join("\n");
  });
  return () => subscription.unsubscribe();
}
