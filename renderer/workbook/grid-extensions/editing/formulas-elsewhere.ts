import { SheetPermissionCheckController } from "@univerjs/sheets";
import { EMBEDDING_FORMULA_EDITOR, IEditorBridgeService } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";

/** Whether people are typing a rule's formula in a panel. */
export const isInPanelFormula = (): boolean => document.activeElement?.id.includes(EMBEDDING_FORMULA_EDITOR) === true;

/**
 * Lets people continue a formula while another sheet is shown. With each key, the grid checks whether the selected cell
 * of the shown sheet is protected, although that isn't the edited cell. A sheet that was never shown has no selected
 * cell, which counts as protected. Whether the edited cell is protected was already checked when its editor opened.
 */
export function allowFormulasAcrossSheets({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  return wrapMethod(
    injector.get(SheetPermissionCheckController),
    "permissionCheckWithoutRange",
    (isAllowed) =>
      (...asked) =>
        injector.get(IEditorBridgeService).isVisible().visible || isInPanelFormula() || isAllowed(...asked),
  );
}
