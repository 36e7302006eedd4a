/** The sheets whose cells show their formulas in place of the results. */
import { installShowFormulasInterceptor } from "../formulas/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import type { GridTarget, ViewCommandContext } from "../view/index.ts";
import { ribbonStore } from "./state.ts";

const prepared = new WeakSet<GridRuntime>();

export function toggleShowFormulas({ runtime, sheet }: GridTarget, _: string, context: ViewCommandContext): void {
  if (!prepared.has(runtime)) {
    installShowFormulasInterceptor(runtime, context.lazyWorkbookRef, (sheetId) =>
      ribbonStore.getState().formulaSheets.has(sheetId),
    );
    prepared.add(runtime);
  }
  const formulaSheets = new Set(ribbonStore.getState().formulaSheets);
  if (!formulaSheets.delete(sheet.getSheetId())) formulaSheets.add(sheet.getSheetId());
  ribbonStore.setState({ formulaSheets });
  sheet.refreshCanvas();
}
