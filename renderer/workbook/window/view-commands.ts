/** The window's own commands; all others are the ribbon's. */
import { calculationGate, recalculateActiveSheet, recalculateWorkbook } from "../formulas/index.ts";
import { type CrossHighlightTracker, createCrossHighlightTracker } from "../grid-extensions/index.ts";
import { dispatchViewCommand, ribbonStore } from "../ribbon/index.ts";
import { commandContext, isWorkbookBusy, setMessage, view } from "../view/index.ts";
import { t } from "./messages.ts";

let crossTracker: CrossHighlightTracker | undefined;

/** The page's root element says in which theme it is drawn. */
const pageTheme = {
  get theme() {
    return document.documentElement.dataset.theme === "dark" ? "dark" : "light";
  },
} as const;

function toggleCrossHighlight(): void {
  const runtime = view.gridRef.current;
  if (!runtime) return;
  if (!crossTracker) {
    const tracker = createCrossHighlightTracker(runtime, pageTheme);
    new MutationObserver(tracker.refresh).observe(document.documentElement, { attributeFilter: ["data-theme"] });
    crossTracker = tracker;
  }
  const crossHighlight = !ribbonStore.getState().crossHighlight;
  crossTracker.setVisible(crossHighlight);
  ribbonStore.setState({ crossHighlight });
  setMessage(crossHighlight ? t.appCrossHighlightOn() : t.appCrossHighlightOff());
}

function toggleFormulaBar(): void {
  const formulaBarVisible = !ribbonStore.getState().formulaBarVisible;
  ribbonStore.setState({ formulaBarVisible });
  setMessage(formulaBarVisible ? t.appFormulaBarShown() : t.appFormulaBarHidden());
}

function setCalculation(calcManual: boolean): void {
  const runtime = view.gridRef.current;
  if (!runtime) return;
  calculationGate(runtime).manual = calcManual;
  ribbonStore.setState({ calcManual });
  if (!calcManual) recalculateWorkbook(runtime);
  setMessage(calcManual ? t.appCalcManualOn() : t.appCalcAutoOn());
}

function recalculate(what: "workbook" | "sheet"): void {
  const runtime = view.gridRef.current;
  if (!runtime) return;
  if (what === "workbook") recalculateWorkbook(runtime);
  else recalculateActiveSheet(runtime);
  setMessage(t.appRecalculated());
}

const COMMANDS: Readonly<Record<string, () => void>> = {
  "toggle-cross-highlight": toggleCrossHighlight,
  "toggle-formula-bar": toggleFormulaBar,
  "calc-mode:auto": () => setCalculation(false),
  "calc-mode:manual": () => setCalculation(true),
  "calculate-now": () => recalculate("workbook"),
  "calculate-sheet": () => recalculate("sheet"),
};

export function runViewCommand(command: string): unknown {
  if (isWorkbookBusy(view)) return undefined;
  const own = Object.hasOwn(COMMANDS, command) ? COMMANDS[command] : undefined;
  return own ? own() : dispatchViewCommand(commandContext(), command);
}
