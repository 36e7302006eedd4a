/** Charts, pictures, shapes and sparklines over the grid. `connectVisuals` has them follow it, `VisualLayer` draws them. */

export { VISUAL_COMMANDS } from "./commands/handlers.ts";
export { connectVisuals } from "./connect.ts";
export { scheduleChartSync, scheduleChartSyncForChart } from "./data/chart-sync.ts";
export { VisualLayer } from "./layer/visual-layer.tsx";
export { refreshVisuals } from "./layer/visual-store.ts";
