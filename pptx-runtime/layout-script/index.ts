/**
 * Runs short scripts with which agents adjust a slide's elements. They are interpreted with limits, and can't access
 * the program.
 */
export { auditPanelChange, panelFindings, underRunTimeIds } from "./slide/panel-audit.ts";
export { panelNodeInfos, runPanelScript } from "./slide/panel-script.ts";
export { runLayoutScript } from "./slide/runner.ts";
