/**
 * The development mode, which is only active if the environment asks for it. Clients without a capability get a lease
 * on the working directory.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { grantLease, liveLease } from "../leases/lifetime.ts";
import { isExAgentDebugEnabled } from "./debug-setting.ts";
import { AS_LONG_AS_POSSIBLE_MS, type Server } from "./records.ts";
import { presentedCapability } from "./wire.ts";

const DEBUG_CLIENT = "ex-agent-debug";

/** The addresses where MCP clients look for a way to sign in. */
export const DISCOVERY_PATHS = ["/.well-known/oauth-protected-resource", "/.well-known/oauth-protected-resource/mcp"];

/** A token for debugging. Undefined outside the development mode. */
export async function debugLeaseToken(server: Server): Promise<string | undefined> {
  const { leases, settings } = server;
  if (!leases || !isExAgentDebugEnabled(settings.env)) return undefined;
  if (liveLease(leases, server.debugLeaseToken)) return server.debugLeaseToken;
  server.debugLeaseCreation ??= grantLease(leases, {
    clientId: DEBUG_CLIENT,
    workspaceRoot: process.cwd(),
    ttlMs: AS_LONG_AS_POSSIBLE_MS,
    threadId: settings.env.EX_AGENT_DEBUG_THREAD || DEBUG_CLIENT,
  })
    .then(({ capability }) => {
      server.debugLeaseToken = capability;
      return capability;
    })
    .finally(() => delete server.debugLeaseCreation);
  return server.debugLeaseCreation;
}

export function traceRequest(request: IncomingMessage, response: ServerResponse, path: string): void {
  response.once("finish", () => {
    const capability = presentedCapability(request) ? "present" : "absent";
    process.stderr.write(
      `[pptx-mcp-debug] ${request.method} ${path} -> ${response.statusCode} capability=${capability} accept=${request.headers.accept ?? ""}\n`,
    );
  });
}
