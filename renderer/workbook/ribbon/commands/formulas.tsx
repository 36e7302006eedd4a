import { useState } from "react";
import { sheetPrefix } from "../../../../xlsx-runtime/formulas/index.ts";
import { defineMessages, type RibbonTab } from "../../../ui-kit/index.ts";
import {
  calculationGate,
  clearTraces,
  installShowFormulasInterceptor,
  recalculateActiveSheet,
  recalculateWorkbook,
  traceDependents,
  tracePrecedents,
} from "../../formulas/index.ts";
import type { GridRuntime } from "../../grid/index.ts";
import {
  applyNameEdit,
  beginFunction,
  CATEGORIES,
  CATEGORY_NAMES,
  FunctionDialog,
  listDefinedNames,
  listFunctions,
  NameManager,
} from "../../panels/index.ts";
import { type CommandHandler, type GridTarget, onSelection, type ViewCommandContext } from "../../view/index.ts";
import { controlFor, defineAction, defineCommand, type Opening } from "../command.ts";
import { hasFile, hasSelection, hasWorkbook, type RibbonState, ribbonStore } from "../state.ts";
import { AUTO_FUNCTIONS, autoSum } from "./auto-function.ts";

const t = defineMessages({
  formulas: ["公式", "Formulas"],
  functionLibrary: ["函数库", "Function Library"],
  functionCategories: ["按类别", "By Category"],
  insertFunction: ["插入函数", "Insert Function"],
  definedNames: ["定义的名称", "Defined Names"],
  nameManager: ["名称管理器", "Name Manager"],
  defineName: ["定义名称…", "Define Name…"],
  auditing: ["公式审核", "Formula Auditing"],
  tracePrecedents: ["追踪引用单元格", "Trace Precedents"],
  traceDependents: ["追踪从属单元格", "Trace Dependents"],
  removeArrows: ["删除箭头", "Remove Arrows"],
  showFormulas: ["显示公式", "Show Formulas"],
  watchWindow: ["监视窗口", "Watch Window"],
  calculation: ["计算", "Calculation"],
  calcOptions: ["计算选项", "Calculation Options"],
  calcAuto: ["自动", "Automatic"],
  calcManual: ["手动", "Manual"],
  calcNow: ["开始计算", "Calculate Now"],
  calcSheet: ["计算工作表", "Calculate Sheet"],
  appCalcManualOn: ["已改为手动计算", "Formulas are calculated when you ask for it"],
  appCalcAutoOn: ["已改为自动计算", "Formulas are calculated automatically"],
  appRecalculated: ["已重新计算", "Recalculated"],
});

const insertFunction = defineCommand("insert-function-open", {
  label: t.insertFunction,
  icon: "formula",
  keys: ["Shift+F3"],
  opens: ({ target, choice, onClose }) => (
    <FunctionDialog
      functions={listFunctions(target.runtime)}
      startCategory={CATEGORY_NAMES.find((name) => name === choice)}
      onPick={(name) => beginFunction(target.runtime, name)}
      onClose={onClose}
    />
  ),
});

/** The reference to an area, such as `=Sheet1!$A$1:$C$9`. */
function absoluteReference({ sheet, range }: GridTarget): string {
  const address = range.getA1Notation().replace(/([A-Z]+)(\d+)/g, "$$$1$$$2");
  return `=${sheetPrefix(sheet.getSheetName())}${address}`;
}

function Names({ host, target, adding, onClose }: Opening & { readonly adding?: boolean }) {
  const [context] = useState(host.commandContext);
  return (
    <NameManager
      context={context}
      adding={adding}
      list={() => listDefinedNames(host.commandContext())}
      apply={(edit) => applyNameEdit(host.commandContext(), edit)}
      selection={absoluteReference(target)}
      onClose={onClose}
    />
  );
}

const prepared = new WeakSet<GridRuntime>();

function toggleShowFormulas({ runtime, sheet }: GridTarget, _: string, context: ViewCommandContext): void {
  if (!prepared.has(runtime)) {
    installShowFormulasInterceptor(runtime, context.lazyWorkbookRef, (sheetId) =>
      ribbonStore.getState().formulaSheets.has(sheetId),
    );
    prepared.add(runtime);
  }
  const formulaSheets = new Set(ribbonStore.getState().formulaSheets);
  if (!formulaSheets.delete(sheet.getSheetId())) formulaSheets.add(sheet.getSheetId());
  ribbonStore.setState({ formulaSheets });
  sheet.refreshCanvas();
}

const setCalculation = defineAction("calc-mode", ({ gridRef, setMessage }, mode) => {
  const runtime = gridRef.current;
  if (!runtime) return;
  const calcManual = mode === "manual";
  calculationGate(runtime).manual = calcManual;
  ribbonStore.setState({ calcManual });
  if (!calcManual) recalculateWorkbook(runtime);
  setMessage(calcManual ? t.appCalcManualOn() : t.appCalcAutoOn());
});

const recalculate =
  (act: (runtime: GridRuntime) => void): CommandHandler =>
  ({ gridRef, setMessage }) => {
    if (!gridRef.current) return;
    act(gridRef.current);
    setMessage(t.appRecalculated());
  };

export const FORMULAS_TAB: RibbonTab<RibbonState> = {
  id: "formulas",
  label: t.formulas,
  groups: [
    {
      id: "functions",
      label: t.functionLibrary,
      icon: "formula",
      items: [
        insertFunction,
        { kind: "split", command: autoSum, items: AUTO_FUNCTIONS },
        {
          kind: "menu",
          label: t.functionCategories,
          icon: "list",
          enabled: hasSelection,
          items: CATEGORY_NAMES.map((choice) => controlFor(insertFunction, { choice, label: CATEGORIES[choice] })),
        },
      ],
    },
    {
      id: "names",
      label: t.definedNames,
      icon: "tag",
      items: [
        defineCommand("name-manager-open", {
          enabled: hasWorkbook,
          label: t.nameManager,
          icon: "tag",
          keys: ["Ctrl+F3"],
          opens: (dialog) => <Names {...dialog} />,
        }),
        {
          kind: "stack",
          items: [
            defineCommand("name-define-open", {
              label: t.defineName,
              icon: "add",
              enabled: hasFile,
              opens: (dialog) => <Names adding {...dialog} />,
            }),
          ],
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
            defineCommand("trace-precedents", {
              label: t.tracePrecedents,
              icon: "tracePrecedents",
              run: tracePrecedents,
            }),
            defineCommand("trace-dependents", {
              label: t.traceDependents,
              icon: "traceDependents",
              run: traceDependents,
            }),
            defineCommand("trace-clear", {
              enabled: hasWorkbook,
              label: t.removeArrows,
              icon: "eraser",
              run: clearTraces,
            }),
          ],
        },
        {
          kind: "stack",
          items: [
            defineCommand("toggle-show-formulas", {
              enabled: hasWorkbook,
              label: t.showFormulas,
              icon: "eye",
              keys: ["Mod+`"],
              gridKeys: ["Mod+Backquote"],
              checked: (state) => state.formulaSheets.has(state.sheetId),
              run: onSelection(toggleShowFormulas),
            }),
            defineCommand("watch-window", {
              enabled: hasWorkbook,
              label: t.watchWindow,
              icon: "watch",
              checked: (state) => state.watchWindowOpen,
              run: () => ribbonStore.setState(({ watchWindowOpen }) => ({ watchWindowOpen: !watchWindowOpen })),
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
            controlFor(setCalculation, {
              enabled: hasWorkbook,
              choice: "auto",
              label: t.calcAuto,
              checked: (state) => !state.calcManual,
            }),
            controlFor(setCalculation, {
              enabled: hasWorkbook,
              choice: "manual",
              label: t.calcManual,
              checked: (state) => state.calcManual,
            }),
          ],
        },
        {
          kind: "stack",
          items: [
            defineCommand("calculate-now", {
              enabled: hasWorkbook,
              label: t.calcNow,
              icon: "refresh",
              keys: ["F9"],
              run: recalculate(recalculateWorkbook),
            }),
            defineCommand("calculate-sheet", {
              enabled: hasWorkbook,
              label: t.calcSheet,
              icon: "fileSheet",
              keys: ["Shift+F9"],
              run: recalculate(recalculateActiveSheet),
            }),
          ],
        },
      ],
    },
  ],
};
