/**
 * The controls around the grid. The window renders `WorkbookRibbon` above the grid and `NameBox` within the element that
 * holds the grid, and calls `connectRibbon` once the grid is there.
 */
export type { CommandHandler, CommandHandlers } from "./commands/handlers.ts";
export { connectRibbon } from "./connect.ts";
export { dispatchViewCommand } from "./dispatch.ts";
export { NameBox } from "./name-box.tsx";
export { sendCommand, sends } from "./send.ts";
export { type RibbonHost, type RibbonState, ribbonStore, type WorkbookCommand } from "./state.ts";
export { WatchPane } from "./watch-pane.tsx";
export { WorkbookRibbon } from "./workbook-ribbon.tsx";
export { ZoomControl } from "./zoom-control.tsx";
