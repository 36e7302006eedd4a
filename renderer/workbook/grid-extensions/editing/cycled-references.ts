import { DOCS_FORMULA_BAR_EDITOR_UNIT_ID_KEY, DOCS_NORMAL_EDITOR_UNIT_ID_KEY, ICommandService } from "@univerjs/core";
import { IEditorService } from "@univerjs/docs-ui";
import { ReferenceAbsoluteOperation } from "@univerjs/sheets-formula-ui";
import type { Disposer, GridRuntime } from "../../grid/index.ts";

const EDITORS = [DOCS_NORMAL_EDITOR_UNIT_ID_KEY, DOCS_FORMULA_BAR_EDITOR_UNIT_ID_KEY];

/**
 * Keeps the cell editor and the formula bar in step when F4 changes a reference. F4 replaces the whole text in one of
 * them, but the other only follows single insertions, and would apply the next ones to the old text.
 */
export function followCycledReferences({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const subscription = injector.get(ICommandService).onCommandExecuted(({ id }) => {
    if (id !== ReferenceAbsoluteOperation.id) return;
    const editors = injector.get(IEditorService);
    const typed = editors.getFocusEditor();
    const other = EDITORS.find((one) => one !== typed?.getEditorId());
    const text = typed?.getDocumentData().body?.dataStream.replace(/\r\n$/, "");
    if (other && text !== undefined) editors.getEditor(other)?.replaceText(text, false);
  });
  return () => subscription.dispose();
}
