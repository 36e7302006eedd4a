import type { VisualObject } from "../../../../shared/workbook/index.ts";
import { view } from "../../view/index.ts";
import { visualStore } from "../layer/visual-store.ts";
import { findShownVisual } from "../shown-visuals.ts";

/** The visual as it is now, however it has changed since a dialog was opened for it. */
export function useShownVisual(opened: VisualObject): VisualObject {
  visualStore((state) => state.revision);
  return findShownVisual(view, opened.id) ?? opened;
}
