import { compact } from "../../../../shared/index.ts";
import { type Executors, setJournalEntry, sheetOf } from "./target.ts";

export const PAGE_EXECUTORS: Executors<"set_page_setup"> = {
  set_page_setup(target, { op: _, sheetId, ...settings }) {
    sheetOf(target, sheetId);
    const { fitToWidth, fitToHeight, scale } = settings;
    const { pageSetup } = target.state.editJournal;
    // A page is either scaled or fitted.
    const fitToPage =
      fitToWidth !== undefined || fitToHeight !== undefined || (scale === undefined ? undefined : false);
    const wanted = compact({ ...pageSetup.get(sheetId), ...settings, fitToPage });
    setJournalEntry(target, pageSetup, sheetId, wanted);
  },
};
