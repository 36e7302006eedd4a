import { IEditorService } from "@univerjs/docs-ui";
import { IDescriptionService } from "@univerjs/sheets-formula";
import { IShortcutService, KeyCode } from "@univerjs/ui";
import { isHiddenName } from "../features/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../grid/index.ts";

const LIST = "sheet.formula-embedding-editor.search_function.";

/**
 * Makes Enter and Tab only accept a suggested function if the list matches the present formula. The list is updated
 * after a pause in typing, so it may be outdated. In that case, the keys enter the formula.
 */
export function ignoreOutdatedSuggestions(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const editors = injector.get(IEditorService);
  const written = () => editors.getFocusEditor()?.getDocumentData().body?.dataStream;
  let listedFor: string | undefined;
  return inReverse([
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
