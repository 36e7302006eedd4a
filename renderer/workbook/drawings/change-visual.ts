import type { VisualObject } from "../../../shared/workbook/index.ts";
import { changeJournal, type PlanTarget } from "../plans/index.ts";
import { visualChange } from "./visual-change.ts";

/** `write` changes the journal's entries of this visual alone; undo and redo take that back and make it again. */
export function changeVisual(target: PlanTarget, visual: VisualObject, write: () => void): void {
  changeJournal(target, visualChange(target.state, visual, write));
  target.refreshVisuals();
}
