import { IEditorBridgeService } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, wrapMethod } from "../grid/index.ts";

/**
 * When a cell changes, the grid puts its new content into the cell editor, also over what is just being typed there: the rest
 * of a file comes in, a result changes, or an agent writes. It looks at the cell again once the editor is left.
 */
export function keepTypedText({ univer }: GridRuntime): Disposer {
  const editor = univer.__getInjector().get(IEditorBridgeService);
  return wrapMethod(editor, "refreshEditCellState", (refresh) => () => {
    if (!editor.isVisible().visible) refresh();
  });
}
