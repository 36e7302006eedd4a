import { ICommandService } from "@univerjs/core";
import { type Editor, IEditorService, ReplaceTextRunsCommand } from "@univerjs/docs-ui";
import { IDescriptionService } from "@univerjs/sheets-formula";
import { IShortcutService, KeyCode } from "@univerjs/ui";
import { isRecord } from "../../../shared/index.ts";
import { isHiddenName } from "../features/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../grid/index.ts";

const LIST = "sheet.formula-embedding-editor.search_function.";

/** The list itself puts the caret behind a function some time after it was taken, when more has been typed. */
function leaveCaretAlone(editor: Readonly<Editor>, offset: number): void {
  const restore = wrapMethod(editor, "setSelectionRanges", (set) => (ranges, shouldFocus) => {
    if (ranges.length !== 1 || ranges[0]?.startOffset !== offset) return set(ranges, shouldFocus);
    restore();
  });
}

/**
 * The list of functions is made once the keys have paused, and stays as it is until they pause again. Enter and Tab take
 * a function from it only while the formula is the one that it was made for; else they enter the formula. What is typed
 * next stands behind the function.
 */
export function keepToFittingSuggestions(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const editors = injector.get(IEditorService);
  const written = () => editors.getFocusEditor()?.getDocumentData().body?.dataStream;
  let listedFor: string | undefined;
  const taking = injector.get(ICommandService).beforeCommandExecuted(({ id, params }) => {
    // Without a place for the caret, the formula is only coloured anew.
    if (id !== ReplaceTextRunsCommand.id || !isRecord(params) || !params.textRanges) return;
    const [editor, before] = [editors.getFocusEditor(), written()];
    const after = isRecord(params.body) && params.body.dataStream;
    if (!editor || before === undefined || before !== listedFor || typeof after !== "string") return;
    const caret = editor.getCursorPosition();
    if (caret < 0) return;
    const offset = caret + `${after}\r\n`.length - before.length;
    params.textRanges = [{ startOffset: offset, endOffset: offset, collapsed: true }];
    leaveCaretAlone(editor, offset);
  });
  return inReverse([
    () => taking.dispose(),
    wrapMethod(injector.get(IDescriptionService), "getSearchListByNameFirstLetter", (search) => (name) => {
      listedFor = written();
      const unitId = runtime.api.getActiveWorkbook()?.getId() ?? "";
      return search(name).filter((found) => !isHiddenName(runtime, unitId, found.name));
    }),
    wrapMethod(injector.get(IShortcutService), "registerShortcut", (register) => (shortcut) => {
      const takes = shortcut.binding === KeyCode.ENTER || shortcut.binding === KeyCode.TAB;
      if (!takes || !shortcut.id.startsWith(LIST)) return register(shortcut);
      return register({ ...shortcut, preconditions: () => written() === listedFor });
    }),
  ]);
}
