/** What is seen of a sheet, and moving about in it. */
import { BooleanNumber } from "@univerjs/core";
import { clamp } from "../../../../shared/index.ts";
import { scrollCellIntoView } from "../../grid/index.ts";
import { type CommandHandlers, gridCommand, onSelection } from "../../view/index.ts";
import { toggleShowFormulas } from "../formula-view.ts";
import { ribbonStore } from "../state.ts";

const ZOOM_STEPS = [50, 67, 75, 80, 90, 100, 110, 125, 150, 175, 200, 250, 300, 400] as const;
export const ZOOM_RANGE = { min: 10, max: 400 } as const;

const stepZoom = (step: 1 | -1) =>
  onSelection(({ sheet }) => {
    const now = Math.round(sheet.getZoom() * 100);
    const next = step > 0 ? ZOOM_STEPS.find((one) => one > now) : ZOOM_STEPS.findLast((one) => one < now);
    if (next) sheet.zoom(next / 100);
  });

/** The selection moves by as many rows or columns as are in sight. */
const page = (axis: "rows" | "columns") =>
  onSelection(({ sheet, range }, argument) => {
    const seen = sheet.getVisibleRange();
    const direction = Number(argument);
    if (!seen || !direction) return undefined;
    const step = axis === "rows" ? seen.endRow - seen.startRow : seen.endColumn - seen.startColumn;
    const moved = (now: number, on: boolean, last: number) =>
      clamp(on ? now + direction * Math.max(step, 1) : now, 0, last);
    const row = moved(range.getRow(), axis === "rows", sheet.getMaxRows() - 1);
    const column = moved(range.getColumn(), axis === "columns", sheet.getMaxColumns() - 1);
    sheet.setActiveRange(sheet.getRange(row, column));
    return scrollCellIntoView(sheet, row, column);
  });

export const VIEW_COMMANDS: CommandHandlers = {
  "freeze-panes": onSelection(({ sheet, range }) => {
    const [row, column] = [range.getRow(), range.getColumn()];
    sheet.setFreeze({ startRow: row || -1, startColumn: column || -1, ySplit: row, xSplit: column });
  }),
  "freeze-top-row": onSelection(({ sheet }) => sheet.setFreeze({ startRow: 1, startColumn: -1, ySplit: 1, xSplit: 0 })),
  "freeze-first-column": onSelection(({ sheet }) =>
    sheet.setFreeze({ startRow: -1, startColumn: 1, ySplit: 0, xSplit: 1 }),
  ),
  "freeze-none": gridCommand("sheet.command.cancel-frozen"),
  "toggle-gridlines": gridCommand("sheet.command.toggle-gridlines"),
  "toggle-right-to-left": onSelection(({ api, sheet }) =>
    api.executeCommand("sheet.command.set-worksheet-right-to-left", {
      rightToLeft: sheet.getSheet().isRightToLeft() === BooleanNumber.TRUE ? BooleanNumber.FALSE : BooleanNumber.TRUE,
    }),
  ),
  "toggle-show-formulas": onSelection(toggleShowFormulas),
  "watch-window": () => ribbonStore.setState(({ watchWindowOpen }) => ({ watchWindowOpen: !watchWindowOpen })),
  zoom: onSelection(({ sheet }, percent) => {
    const wanted = Number(percent);
    if (wanted) sheet.zoom(clamp(wanted, ZOOM_RANGE.min, ZOOM_RANGE.max) / 100);
  }),
  "zoom-in": stepZoom(1),
  "zoom-out": stepZoom(-1),
  "page-row": page("rows"),
  "page-col": page("columns"),
};
