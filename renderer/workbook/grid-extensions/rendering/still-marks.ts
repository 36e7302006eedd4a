import { IMarkSelectionService } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";

/** The grid lets the dashes around copied cells wander, and draws the whole sheet anew for each of their steps. */
export function stillCopyMarks({ univer }: GridRuntime): Disposer {
  const marks = univer.__getInjector().get(IMarkSelectionService);
  return wrapMethod(
    marks,
    "addShape",
    (add) =>
      (selection, ...rest) =>
        add({ ...selection, style: { ...selection.style, isAnimationDash: false } }, ...rest),
  );
}
