import { ICommandService } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import type { GridRuntime } from "./runtime.ts";

/**
 * Changes the grid's data at once, past its history and its recalculation. For what comes from the file, under the write
 * flags.
 */
export function applyMutation(runtime: GridRuntime, id: string, params: object): void {
  runtime.univer.__getInjector().get(ICommandService).syncExecuteCommand(id, params, { onlyLocal: true });
}

/** How mutations name a sheet. */
export function targetOf(sheet: FWorksheet): { readonly unitId: string; readonly subUnitId: string } {
  return { unitId: sheet.getWorkbook().getUnitId(), subUnitId: sheet.getSheetId() };
}
