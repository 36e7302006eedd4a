import type { Scene, SpreadsheetSkeleton } from "@univerjs/engine-render";
import { RefSelectionsRenderService } from "@univerjs/sheets-formula-ui";
import type { SelectionControl } from "@univerjs/sheets-ui";

interface Pointer {
  readonly _scene: Scene;
  readonly _skeleton: SpreadsheetSkeleton | undefined;
  /** The reference behind which the caret stands, or -1. */
  readonly _activeControlIndex: number;
  readonly selectionMoveStart$: RefSelectionsRenderService["selectionMoveStart$"];
  _selectionMoving: boolean;
  getActiveSelectionControl(): SelectionControl | undefined;
  _onPointerDown(press: { readonly shiftKey: boolean }, ...rest: unknown[]): void;
}

let isPatched = false;

/**
 * Corrects how people select cells for a formula.
 *
 * If they release the mouse outside the cells, as over the formula bar or the sheet tabs, the grid doesn't notice. The
 * selection then follows the pointer, and Enter and Escape do nothing. So the grid captures the pointer, as for other
 * selections.
 *
 * A click with Shift extends the reference from the cell or heading clicked before. The grid would extend it from the
 * active cell, which a reference doesn't have, and add a second one.
 *
 * A moment after a formula's text has changed, the grid marks its references anew. It spares a selection that people
 * are making only once the pointer has moved, so on a busy computer a quick click added nothing. Here, the selection is
 * spared from the press on.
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
    const begins = this.selectionMoveStart$.subscribe(() => {
      this._selectionMoving = true;
    });
    press.call(this, event, ...rest);
    begins.unsubscribe();
    this._scene.getEngine()?.setCapture();
  };
}
