import type { Scene, SpreadsheetSkeleton } from "@univerjs/engine-render";
import { RefSelectionsRenderService } from "@univerjs/sheets-formula-ui";
import type { SelectionControl } from "@univerjs/sheets-ui";

interface Pointer {
  readonly _scene: Scene;
  readonly _skeleton: SpreadsheetSkeleton | undefined;
  /** The reference behind which the caret stands, or -1. */
  readonly _activeControlIndex: number;
  getActiveSelectionControl(): SelectionControl | undefined;
  _onPointerDown(press: { readonly shiftKey: boolean }, ...rest: unknown[]): void;
}

let isPatched = false;

/**
 * Whoever drags over cells for a formula may let go beside them: over a hint, the formula bar or the sheet tabs. As with other
 * cells, the grid has to hold the pointer until then, or they go on following it, and Enter and Escape do nothing.
 *
 * Who points at a cell or a heading for a formula, and then with Shift at another, means all from the one to the other. The
 * grid goes on from the active cell, which what a formula refers to doesn't have, and would add a second reference.
 */
export function patchExtendedReferences(): void {
  if (isPatched) return;
  isPatched = true;
  const pointer = RefSelectionsRenderService.prototype as unknown as Pointer;
  const { _onPointerDown: press } = pointer;
  pointer._onPointerDown = function pressOn(this: Pointer, event, ...rest) {
    const reference = this._activeControlIndex < 0 ? undefined : this.getActiveSelectionControl();
    if (event.shiftKey && reference && !reference.model.currentCell && this._skeleton) {
      const { startRow, startColumn } = reference.model;
      reference.model.setCurrentCell(this._skeleton.getCellWithCoordByIndex(startRow, startColumn));
    }
    press.call(this, event, ...rest);
    this._scene.getEngine()?.setCapture();
  };
}
