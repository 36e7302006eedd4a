import { compact } from "../../../../shared/index.ts";
import { pageSetupChange } from "../../features/index.ts";
import { sheetInFile } from "../../journal/index.ts";
import { changeJournal, type Executors, sheetOf } from "./target.ts";

/** The settings that a file can have for the page of a chart sheet. */
const OF_CHART_PAGES: ReadonlySet<string> = new Set(["orientation", "paperSize", "margins"]);

export const PAGE_EXECUTORS = {
  set_page_setup(target, { op: _, sheetId, ...settings }) {
    sheetOf(target, sheetId);
    const ofCells = Object.keys(compact(settings)).filter((name) => !OF_CHART_PAGES.has(name));
    if (sheetInFile(target.state, sheetId)?.hasNoCells && ofCells.length > 0)
      throw new Error(`This sheet is a chart, which fills its page: ${ofCells.join(", ")} can't be set.`);
    const { fitToWidth, fitToHeight, scale } = settings;
    // A page is either scaled or fitted.
    const fitToPage =
      fitToWidth !== undefined || fitToHeight !== undefined || (scale === undefined ? undefined : false);
    changeJournal(target, pageSetupChange(target.state, sheetId, compact({ ...settings, fitToPage })));
  },
} satisfies Partial<Executors>;
