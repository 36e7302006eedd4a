import { serialOfDate } from "../../panels/index.ts";
import { activeCellOf, onSelection } from "../../view/index.ts";
import { inOneStep } from "./one-step.ts";
import { makeRoomForNumbers } from "./room-for-numbers.ts";

const PATTERNS: Readonly<Record<string, string>> = { date: "yyyy/m/d", time: "h:mm" };

/** Today, or the time of day without its seconds, as a value that stays. */
export const enterNow = onSelection((target, part, { lazyWorkbookRef }) => {
  const now = new Date();
  const today = new Date(Date.UTC(now.getFullYear(), now.getMonth(), now.getDate()));
  const value =
    part === "date"
      ? serialOfDate(today, lazyWorkbookRef.current?.file.date1904)
      : (now.getHours() * 60 + now.getMinutes()) / (24 * 60);
  const cell = activeCellOf(target);
  inOneStep(target, () => {
    cell.setValue({ v: value, s: { n: { pattern: PATTERNS[part] ?? "General" } } });
    makeRoomForNumbers({ sheet: target.sheet, ranges: [cell.getRange()] });
  });
});
