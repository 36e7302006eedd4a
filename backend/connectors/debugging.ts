/** Calls a tool by hand, to check its answer. */
import type { JsonObject } from "../../ai-core/index.ts";
import { MCP_CONNECTOR_ERROR_MESSAGES as TEXTS } from "../../shared/conversation/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { publishConnectors } from "./connections.ts";
import { ConnectionFailure, isBroken } from "./failures.ts";
import { connectorById } from "./records.ts";

const underWay = new Set<string>();

export async function debugTool(
  backend: Backend,
  id: string,
  tool: string,
  input: JsonObject,
  signal: AbortSignal,
): Promise<{ result: unknown }> {
  if (!tool.trim()) refuse("CONNECTOR_INVALID", { error: TEXTS.debugToolNameInvalid });
  connectorById(backend, id);
  const server = backend.connectors.serverOf(id) ?? refuse("CONNECTOR_NOT_READY");
  if (!server.tools.some(({ name }) => name === tool)) refuse("NOT_FOUND", { error: TEXTS.connectorToolNotFound });
  const call = `${id} ${tool}`;
  if (underWay.has(call)) refuse("CONNECTOR_NOT_READY", { error: TEXTS.connectorDebugInProgress });
  underWay.add(call);
  try {
    return { result: await server.call(tool, input, signal) };
  } catch (error) {
    if (!signal.aborted && !(await backend.connectors.wantsLogin(backend, id, error)) && isBroken(error)) {
      await backend.connectors.giveUp(id, server);
      publishConnectors(backend);
    }
    return refuse("CONNECTOR_CALL_FAILED", { error: server.hideKeys(ConnectionFailure.of(error, "", []).message) });
  } finally {
    underWay.delete(call);
  }
}
