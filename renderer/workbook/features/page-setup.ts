import { compact } from "../../../shared/index.ts";
import { shiftFormula } from "../../../xlsx-runtime/formulas/index.ts";
import {
  acrossSaves,
  followedAreas,
  type JournalChange,
  type PageSetup,
  sheetInFile,
  shiftsOf,
} from "../journal/index.ts";
import type { LazyWorkbook } from "../view/index.ts";

/** The page setup of a sheet, including unsaved changes. */
export function effectivePageSetup(lazy: LazyWorkbook, sheetId: string): PageSetup {
  const { editJournal } = lazy;
  const { printArea, printTitles, ...stored } = sheetInFile(lazy, sheetId)?.pageSetup ?? {};
  const shifts = shiftsOf(editJournal.structuralOps.get(sheetId) ?? []);
  const nowAt = (areas: string) => followedAreas(areas, (area) => shiftFormula(area, () => shifts));
  return {
    ...stored,
    ...(printArea && { printArea: nowAt(printArea) }),
    ...(printTitles && { printTitles: nowAt(printTitles) }),
    ...compact(editJournal.pageSetup.get(sheetId) ?? {}),
  };
}

/** The defaults for missing settings. For all others, the view doesn't know what the file has. */
const UNSAID: PageSetup = {
  orientation: "portrait",
  paperSize: 1,
  scale: 100,
  fitToWidth: 1,
  fitToHeight: 1,
  fitToPage: false,
  margins: "normal",
  printGridlines: false,
  printHeadings: false,
  printArea: null,
  printTitles: null,
};

/** The change of a page setup, to be made by the caller. `known` has further known settings of the previous one. */
export function pageSetupChange(
  lazy: LazyWorkbook,
  sheetId: string,
  edit: PageSetup,
  known: PageSetup = {},
): JournalChange {
  const { pageSetup } = lazy.editJournal;
  const before = pageSetup.get(sheetId);
  const put = (setup: PageSetup | undefined) => () => {
    if (setup) pageSetup.set(sheetId, setup);
    else pageSetup.delete(sheetId);
  };
  const merge = (setup: PageSetup) => () => void pageSetup.set(sheetId, { ...pageSetup.get(sheetId), ...setup });
  const former = { ...UNSAID, ...compact(known), ...effectivePageSetup(lazy, sheetId) };
  const keys = Object.keys(edit) as (keyof PageSetup)[];
  const opposite: PageSetup = Object.fromEntries(keys.map((key) => [key, former[key]]));
  return {
    ...acrossSaves(
      lazy.editJournal,
      { undo: put(before), redo: put({ ...before, ...edit }) },
      { undo: merge(opposite), redo: merge(edit) },
    ),
    outlivesSaves: keys.every((key) => former[key] !== undefined),
  };
}
