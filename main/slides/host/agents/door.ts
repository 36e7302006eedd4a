import { type Door, isExAgentDebugEnabled, openDoor } from "../../../../pptx-runtime/mcp/index.ts";
import { logHost } from "../state/log.ts";
import type { LiveMcpOptions } from "./live-mcp.ts";

/** Opens the port for agents' requests, which wait until the agent server has started. */
export async function openAgentsDoor({ port, resolveSurfaceAccessToken }: LiveMcpOptions): Promise<Door> {
  const setting = process.env.TOVEL_PPTX_MCP_PORT;
  const door = await openDoor({ port: port ?? (setting ? Number(setting) : undefined) });
  const auth = resolveSurfaceAccessToken ? "capability" : "none";
  logHost(`live MCP listening at ${door.url} (auth=${auth}${isExAgentDebugEnabled() ? ", EX_AGENT_DEBUG" : ""})`);
  return door;
}
