/** The routes for the local backend, which identifies itself by the process token. */
import type { IncomingMessage } from "node:http";
import { z } from "zod";
import { headerOf, tokenMatches } from "../../../machine/index.ts";
import { ended, errorMessage } from "../../../shared/index.ts";
import { taskUsageSnapshot } from "../../../shared/surfaces/index.ts";
import { LivePptxHttpError, PptxSurfaceUnavailableError, type SurfaceRef } from "../errors.ts";
import { grantLease, releaseAllLeases } from "../leases/lifetime.ts";
import { LIVE_MCP_PROCESS_TOKEN_HEADER } from "../portable.ts";
import { bindFocusedDocument } from "./focused-binding.ts";
import type { Server } from "./records.ts";
import { invalidRequest, readFields, readJson, requestedTtlMs } from "./wire.ts";

const MAX_CLIENT_ID_CHARS = 256;

const surfaceRef = z.object({ surfaceId: z.string().min(1).max(200), surfaceEpoch: z.int().positive() }).optional();

const leaseFields = z.object({
  pathPolicy: z
    .strictObject({ mode: z.enum(["allow", "deny"]), roots: z.array(z.string().min(1)).max(256) })
    .optional(),
  threadId: z.string().min(1).max(200).optional(),
});

function assertProcessToken({ settings }: Server, request: IncomingMessage): void {
  if (tokenMatches(headerOf(request, LIVE_MCP_PROCESS_TOKEN_HEADER), settings.processToken)) return;
  throw new LivePptxHttpError(401, "PROCESS_TOKEN_INVALID", "Unauthorized");
}

export async function taskUsage(server: Server, request: IncomingMessage): Promise<object> {
  assertProcessToken(server, request);
  try {
    const usage = taskUsageSnapshot.parse(await readJson(request));
    if (!server.settings.onTaskUsage) throw new Error("PPT task protection is unavailable");
    const hasRestarted = (server.usageGeneration ?? usage.generation) !== usage.generation;
    server.usageGeneration = usage.generation;
    // A restarted backend doesn't know the leases of the previous one, which would prevent people from editing until
    // they expire.
    if (hasRestarted && server.leases) await ended(releaseAllLeases(server.leases));
    server.settings.onTaskUsage(usage);
    return { ok: true };
  } catch (error) {
    const status = error instanceof z.ZodError ? 400 : 409;
    throw new LivePptxHttpError(status, "PPTX_SURFACE_UNAVAILABLE", errorMessage(error) || "Invalid task usage");
  }
}

/** Returns a lease, or a capability for the document of a surface or of an earlier binding. */
export async function bootstrap(server: Server, request: IncomingMessage): Promise<object> {
  assertProcessToken(server, request);
  const body = await readFields(request);
  const ttlMs = requestedTtlMs(body);
  const { success, data: surface } = surfaceRef.safeParse(body.surface);
  if (!success) throw invalidRequest("surface requires a non-empty surfaceId and a positive integer surfaceEpoch");
  if (body.allowOpen === true) return bootstrapLease(server, body, surface, ttlMs);

  const { adapter } = server.settings;
  const bindingId = trimmed(body.bindingId);
  if (bindingId && !surface) return adapter.renewExactSession({ bindingId, ttlMs });
  if (surface && !bindingId) return adapter.bindExactSession({ sourceAccessToken: accessOf(server, surface), ttlMs });
  throw new LivePptxHttpError(400, "PPTX_BINDING_SELECTOR_REQUIRED", "Provide exactly one of surface or bindingId");
}

function bootstrapLease(server: Server, body: Record<string, unknown>, surface?: SurfaceRef, ttlMs?: number) {
  const { workspaceRoot, bindingId } = body;
  const clientId = trimmed(body.clientId);
  if (!clientId || clientId.length > MAX_CLIENT_ID_CHARS || bindingId !== undefined) {
    throw invalidRequest("Opening requires clientId and cannot renew a bindingId");
  }
  if (!server.leases || typeof workspaceRoot !== "string") {
    throw new LivePptxHttpError(
      400,
      "OPEN_UNAVAILABLE",
      "Opening requires a host handler and invocation workspaceRoot",
    );
  }
  const sourceAccessToken = surface && accessOf(server, surface);
  return grantLease(server.leases, { clientId, workspaceRoot, ttlMs, sourceAccessToken, ...leaseFields.parse(body) });
}

/**
 * The access of a surface. If the surface was rebuilt, the error contains its present handle, with which the caller can
 * try again.
 */
function accessOf({ settings }: Server, surface: SurfaceRef): string {
  const accessToken = settings.resolveSourceAccessToken(surface);
  if (accessToken) return accessToken;
  const current = settings.resolveCurrentSurface?.(surface);
  const isRebuilt = current?.surfaceId === surface.surfaceId && current.surfaceEpoch !== surface.surfaceEpoch;
  throw new PptxSurfaceUnavailableError(surface, isRebuilt ? current : undefined);
}

function trimmed(value: unknown): string {
  return typeof value === "string" ? value.trim() : "";
}

/** Connects the clients without a capability to the document that has the focus now. */
export async function rebind(server: Server, request: IncomingMessage): Promise<object> {
  assertProcessToken(server, request);
  if (server.settings.authMode !== "none") {
    const message = "Rebind applies to no-auth mode only; capability clients bind through /bootstrap";
    throw new LivePptxHttpError(409, "REBIND_UNSUPPORTED", message);
  }
  return { previousDocumentId: server.focused?.documentId ?? null, ...(await bindFocusedDocument(server)) };
}
