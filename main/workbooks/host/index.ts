/** The workbook editor's host in the main process: its pages, their agents, and its part in a quit. See README.md. */
export type { XlsxAgentHooks } from "./agents/live-mcp.ts";
export { XlsxQuitLifecycle } from "./lifecycle/quit-lifecycle.ts";
export { XlsxNativeHost } from "./native-host.ts";
export type { ThreadBound, XlsxFactCheckSource, XlsxHostOptions } from "./state/host.ts";
