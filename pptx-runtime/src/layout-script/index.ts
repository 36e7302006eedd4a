/** Short scripts by which agents adjust a slide's elements: interpreted, bounded, and with no way to the host. */
export {
  type PanelScriptRequest,
  type PanelScriptResult,
  panelNodeInfos,
  runPanelScript,
} from "./slide/panel-script.ts";
export { type LayoutScriptResult, runLayoutScript } from "./slide/runner.ts";
