import { BooleanNumber } from "@univerjs/core";
import { defineMessages, type RibbonTab } from "../../../ui-kit/index.ts";
import { showsHeadings } from "../../grid/index.ts";
import { type CrossHighlightTracker, createCrossHighlightTracker } from "../../grid-extensions/index.ts";
import { changePageSetup } from "../../panels/index.ts";
import { gridCommand, onSelection, type ViewCommandContext } from "../../view/index.ts";
import { defineAction, defineCommand } from "../command.ts";
import { hasWorkbook, type RibbonState, ribbonStore, WITH_FILE } from "../state.ts";
import { goToRowStart, goToSheetEnd, goToSheetStart, page, select, stepSheet } from "./moves.ts";
import { ZOOM_GROUP } from "./zoom.tsx";

const t = defineMessages({
  view: ["视图", "View"],
  show: ["显示", "Show"],
  formulaBar: ["编辑栏", "Formula Bar"],
  gridlines: ["网格线", "Gridlines"],
  headings: ["标题", "Headings"],
  rightToLeft: ["从右到左显示", "Right to Left"],
  crossHighlight: ["行列高亮", "Highlight Row and Column"],
  window: ["窗口", "Window"],
  freeze: ["冻结窗格", "Freeze Panes"],
  freezeHere: ["冻结至所选单元格", "Freeze at the Selection"],
  freezeTopRow: ["冻结首行", "Freeze Top Row"],
  freezeFirstColumn: ["冻结首列", "Freeze First Column"],
  unfreeze: ["取消冻结窗格", "Unfreeze Panes"],
  appCrossHighlightOn: ["已打开十字高亮", "Row and column are highlighted"],
  appCrossHighlightOff: ["已关闭十字高亮", "Row and column are no longer highlighted"],
  appFormulaBarShown: ["已显示编辑栏", "The formula bar is shown"],
  appFormulaBarHidden: ["已隐藏编辑栏", "The formula bar is hidden"],
});

defineAction("go-row-start", goToRowStart, { Home: "", "Shift+Home": "extend" });
defineAction("go-sheet-start", goToSheetStart, { "Mod+Home": "", "Mod+Shift+Home": "extend" });
defineAction("go-sheet-end", goToSheetEnd, { "Mod+End": "", "Mod+Shift+End": "extend" });
defineAction("select-rows", select("rows"), { "Shift+Space": "" });
defineAction("select-columns", select("columns"), { "Mod+Space": "" });
defineAction("page-row", page("rows"), { PageDown: "1", PageUp: "-1" });
defineAction("page-col", page("columns"), { "Alt+PageDown": "1", "Alt+PageUp": "-1" });
defineAction("sheet-step", stepSheet, { "Mod+PageDown": "1", "Mod+PageUp": "-1" });

function toggleFormulaBar({ setMessage }: ViewCommandContext): void {
  const formulaBarVisible = !ribbonStore.getState().formulaBarVisible;
  ribbonStore.setState({ formulaBarVisible });
  setMessage(formulaBarVisible ? t.appFormulaBarShown() : t.appFormulaBarHidden());
}

/** The theme of the page, which is an attribute of its root element. */
const pageTheme = {
  get theme() {
    return document.documentElement.dataset.theme === "dark" ? "dark" : "light";
  },
} as const;

let crossTracker: CrossHighlightTracker | undefined;

function toggleCrossHighlight({ gridRef, setMessage }: ViewCommandContext): void {
  if (!gridRef.current) return;
  if (!crossTracker) {
    const tracker = createCrossHighlightTracker(gridRef.current, pageTheme);
    new MutationObserver(tracker.refresh).observe(document.documentElement, { attributeFilter: ["data-theme"] });
    crossTracker = tracker;
  }
  const crossHighlight = !ribbonStore.getState().crossHighlight;
  crossTracker.setVisible(crossHighlight);
  ribbonStore.setState({ crossHighlight });
  setMessage(crossHighlight ? t.appCrossHighlightOn() : t.appCrossHighlightOff());
}

export const VIEW_TAB: RibbonTab<RibbonState> = {
  id: "view",
  label: t.view,
  groups: [
    {
      id: "show",
      label: t.show,
      icon: "eye",
      items: [
        {
          kind: "stack",
          ticks: true,
          items: [
            defineCommand("toggle-formula-bar", {
              enabled: hasWorkbook,
              label: t.formulaBar,
              icon: "formula",
              checked: (state) => state.formulaBarVisible,
              run: toggleFormulaBar,
            }),
            defineCommand("toggle-gridlines", {
              enabled: hasWorkbook,
              label: t.gridlines,
              icon: "grid",
              checked: (state) => state.showsGridlines,
              run: gridCommand("sheet.command.toggle-gridlines"),
            }),
            defineCommand("toggle-headings", {
              label: t.headings,
              icon: "tableRows",
              ...WITH_FILE,
              checked: (state) => state.showsHeadings,
              run: onSelection(({ sheet }, _, context) => {
                const failure = changePageSetup(context, { showHeadings: !showsHeadings(sheet) });
                if (failure !== null) context.setMessage(failure);
              }),
            }),
          ],
        },
        {
          kind: "stack",
          ticks: true,
          items: [
            defineCommand("toggle-cross-highlight", {
              enabled: hasWorkbook,
              label: t.crossHighlight,
              icon: "laser",
              checked: (state) => state.crossHighlight,
              run: toggleCrossHighlight,
            }),
            defineCommand("toggle-right-to-left", {
              enabled: hasWorkbook,
              label: t.rightToLeft,
              icon: "flipHorizontal",
              checked: (state) => state.rightToLeft,
              run: onSelection(({ api, sheet }) => {
                const isMirrored = sheet.getSheet().isRightToLeft() === BooleanNumber.TRUE;
                return api.executeCommand("sheet.command.set-worksheet-right-to-left", {
                  rightToLeft: isMirrored ? BooleanNumber.FALSE : BooleanNumber.TRUE,
                });
              }),
            }),
          ],
        },
      ],
    },
    ZOOM_GROUP,
    {
      id: "window",
      label: t.window,
      icon: "freeze",
      items: [
        {
          kind: "menu",
          label: t.freeze,
          icon: "freeze",
          enabled: hasWorkbook,
          checked: (state) => state.frozen,
          items: [
            defineCommand("freeze-panes", {
              label: t.freezeHere,
              run: onSelection(({ sheet, range }) => {
                const [row, column] = [range.getRow(), range.getColumn()];
                sheet.setFreeze({ startRow: row || -1, startColumn: column || -1, ySplit: row, xSplit: column });
              }),
            }),
            defineCommand("freeze-top-row", {
              enabled: hasWorkbook,
              label: t.freezeTopRow,
              run: onSelection(({ sheet }) => sheet.setFreeze({ startRow: 1, startColumn: -1, ySplit: 1, xSplit: 0 })),
            }),
            defineCommand("freeze-first-column", {
              enabled: hasWorkbook,
              label: t.freezeFirstColumn,
              run: onSelection(({ sheet }) => sheet.setFreeze({ startRow: -1, startColumn: 1, ySplit: 0, xSplit: 1 })),
            }),
            "separator",
            defineCommand("freeze-none", {
              label: t.unfreeze,
              enabled: (state) => state.frozen,
              run: gridCommand("sheet.command.cancel-frozen"),
            }),
          ],
        },
      ],
    },
  ],
};
