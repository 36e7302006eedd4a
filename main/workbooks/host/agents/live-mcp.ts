/** Runs the agents' server for this host's workbooks. */
import { ended } from "../../../../shared/index.ts";
import { startRelayXlsxMcp, type XlsxMcpHost } from "../../../../xlsx-runtime/mcp/index.ts";
import { assertActive, type WorkbookHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { callWorkbook, describeWorkbook, saveWorkbook } from "./calls.ts";

const USUAL_PORT = "27203";

/** The calls that need a main window with surfaces. A workbook in a window of its own has none. */
export type XlsxAgentHooks = Pick<XlsxMcpHost, "openWorkbook" | "updateTaskUsage">;

/** Starts the server, or returns the one that is running. It ends with the host. */
export async function startLiveMcp(
  host: WorkbookHost,
  hooks: XlsxAgentHooks = {},
): Promise<{ port: number; url: string }> {
  assertActive(host);
  host.agents.server ??= start(host, hooks).catch((error) => {
    delete host.agents.server;
    throw error;
  });
  const { port, url } = await host.agents.server;
  return { port, url };
}

async function start(host: WorkbookHost, hooks: XlsxAgentHooks) {
  const server = await startRelayXlsxMcp({
    port: portFrom(process.env.TOVEL_XLSX_MCP_PORT),
    processToken: host.options.processToken,
    host: {
      ...hooks,
      describeWorkbook: (agent) => describeWorkbook(host, agent),
      callWorkbook: (...call) => callWorkbook(host, ...call),
      saveWorkbook: (agent) => saveWorkbook(host, agent),
    },
  });
  host.subscriptions.push(() => void ended(server.close()));
  logHost(`live MCP listening at ${server.url}`);
  return server;
}

function portFrom(setting = USUAL_PORT): number {
  const port = /^\d+$/.test(setting) ? Number(setting) : Number.NaN;
  if (!(port <= 65_535)) throw new Error("Invalid TOVEL_XLSX_MCP_PORT");
  return port;
}
