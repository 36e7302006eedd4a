import { compact } from "../../../../shared/index.ts";
import { pageSetupChange } from "../../features/index.ts";
import { changeJournal, type Executors, sheetOf } from "./target.ts";

export const PAGE_EXECUTORS: Executors<"set_page_setup"> = {
  set_page_setup(target, { op: _, sheetId, ...settings }) {
    sheetOf(target, sheetId);
    const { fitToWidth, fitToHeight, scale } = settings;
    // A page is either scaled or fitted.
    const fitToPage =
      fitToWidth !== undefined || fitToHeight !== undefined || (scale === undefined ? undefined : false);
    changeJournal(target, pageSetupChange(target.state, sheetId, compact({ ...settings, fitToPage })));
  },
};
