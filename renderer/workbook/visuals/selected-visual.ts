import type { VisualObject } from "../../../shared/workbook/index.ts";
import type { ViewContext } from "../view/index.ts";
import { refusesChange } from "./editing/visual-changes.ts";
import { visualStore } from "./layer/visual-store.ts";
import { findShownVisual } from "./shown-visuals.ts";

/** Creates a command for the selected object. It does nothing if none is selected, or if the object is protected. */
export function onSelectedVisual<Context extends ViewContext>(
  act: (visual: VisualObject, choice: string, context: Context) => unknown,
) {
  return (context: Context, choice: string) => {
    const { selectedId } = visualStore.getState();
    const visual = selectedId === undefined ? undefined : findShownVisual(context, selectedId);
    return visual && !refusesChange(context, visual) && act(visual, choice, context);
  };
}
