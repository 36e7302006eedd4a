/** The loopback MCP server through which agents read and edit the presentations that are open in editors. */
export { LiveMcpSessionAdapter } from "./adapter/live-session-adapter.ts";
export type { SurfaceRef } from "./errors.ts";
export { isExAgentDebugEnabled } from "./http/debug-setting.ts";
export { type Door, openDoor } from "./http/door.ts";
export { type LivePptxMcpServerHandle, startLivePptxMcpServer } from "./http/live-mcp-server.ts";
export type { LivePptxMcpServerOptions, McpSessionCloseEvent } from "./http/records.ts";
export type { LeaseHost, OpenContext, OpenedCopyAccess, SwitchContext, SwitchHooks } from "./leases/records.ts";
export { LIVE_MCP_CAPABILITY_HEADER, LIVE_MCP_PROCESS_TOKEN_HEADER } from "./portable.ts";
