import type { RibbonTab } from "../../../ui-kit/index.ts";
import { CATEGORIES, CATEGORY_NAMES } from "../../panels/index.ts";
import { hasFile, hasSelection, sends } from "../send.ts";
import type { RibbonState } from "../state.ts";
import { AUTO_FUNCTIONS, autoSum } from "./editing-group.ts";
import { t } from "./messages.ts";

export const FORMULAS_TAB: RibbonTab<RibbonState> = {
  id: "formulas",
  label: t.formulas,
  groups: [
    {
      id: "functions",
      label: t.functionLibrary,
      icon: "formula",
      items: [
        sends("insert-function-open", { label: t.insertFunction, icon: "formula", keys: ["Shift+F3"] }),
        { kind: "split", command: autoSum, items: AUTO_FUNCTIONS },
        {
          kind: "menu",
          label: t.functionCategories,
          icon: "list",
          enabled: hasSelection,
          items: CATEGORY_NAMES.map((name) => sends(`insert-function-open:${name}`, { label: CATEGORIES[name] })),
        },
      ],
    },
    {
      id: "names",
      label: t.definedNames,
      icon: "tag",
      items: [
        sends("name-manager-open", { label: t.nameManager, icon: "tag", keys: ["Ctrl+F3"] }),
        {
          kind: "stack",
          items: [sends("name-define-open", { label: t.defineName, icon: "add", enabled: hasFile })],
        },
      ],
    },
    {
      id: "auditing",
      label: t.auditing,
      icon: "trace",
      items: [
        {
          kind: "stack",
          items: [
            sends("trace-precedents", { label: t.tracePrecedents, icon: "tracePrecedents" }),
            sends("trace-dependents", { label: t.traceDependents, icon: "traceDependents" }),
            sends("trace-clear", { label: t.removeArrows, icon: "eraser" }),
          ],
        },
        {
          kind: "stack",
          items: [
            sends("toggle-show-formulas", {
              label: t.showFormulas,
              icon: "eye",
              keys: ["Mod+`"],
              checked: (state) => state.formulaSheets.has(state.sheetId),
            }),
            sends("watch-window", {
              label: t.watchWindow,
              icon: "watch",
              enabled: hasSelection,
              checked: (state) => state.watchWindowOpen,
            }),
          ],
        },
      ],
    },
    {
      id: "calculation",
      label: t.calculation,
      icon: "calculator",
      items: [
        {
          kind: "menu",
          label: t.calcOptions,
          icon: "calculator",
          items: [
            sends("calc-mode:auto", { label: t.calcAuto, checked: (state) => !state.calcManual }),
            sends("calc-mode:manual", { label: t.calcManual, checked: (state) => state.calcManual }),
          ],
        },
        {
          kind: "stack",
          items: [
            sends("calculate-now", { label: t.calcNow, icon: "refresh", keys: ["F9"] }),
            sends("calculate-sheet", { label: t.calcSheet, icon: "fileSheet", keys: ["Shift+F9"] }),
          ],
        },
      ],
    },
  ],
};
