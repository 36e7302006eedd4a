/** Where several cells are selected, only those are searched. The form would speak of the whole sheet, and find nothing in it. */
import { changePackage } from "./change-package.ts";

const ofSelection = (isSo: string, key: string, other: string) =>
  `localeService.t(${isSo} ? "find-replace.dialog.${key}" : "find-replace.dialog.${other}")`;

export const searchedSelection = changePackage({
  name: "searched-selection",
  source: /\/@univerjs\/find-replace\/lib\/es\/index\.js$/,
  changes: [
    [
      'localeService.t("find-replace.dialog.no-result")',
      ofSelection(
        'findReplaceService._state.findScope !== "unit" && findReplaceService.areSeveralSelected?.()',
        "none-selected",
        "no-result",
      ),
    ],
    [
      "useFindScopeOptions(localeService);",
      "useFindScopeOptions(localeService, findReplaceService.areSeveralSelected?.());",
    ],
    ["function useFindScopeOptions(localeService) {", "function useFindScopeOptions(localeService, isSelection) {"],
    [
      'localeService.t("find-replace.dialog.find-scope.current-sheet")',
      ofSelection("isSelection", "find-scope.selection", "find-scope.current-sheet"),
    ],
    [
      'value: "unit"\n\t\t}];\n\t}, [localeService.getCurrentLocale()]);',
      'value: "unit"\n\t\t}];\n\t}, [localeService.getCurrentLocale(), isSelection]);',
    ],
  ],
  otherwise: "The grid's form for finding says in another way now where it searches",
});
