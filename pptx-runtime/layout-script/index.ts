/** Short scripts by which agents adjust a slide's elements: interpreted, bounded, and with no way to the host. */
export { auditPanelChange } from "./slide/panel-audit.ts";
export { panelNodeInfos, runPanelScript } from "./slide/panel-script.ts";
export { runLayoutScript } from "./slide/runner.ts";
