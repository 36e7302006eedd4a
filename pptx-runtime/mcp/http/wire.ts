/** Reads requests and writes answers. */
import type { IncomingMessage, ServerResponse } from "node:http";
import { headerOf, readBody } from "../../../machine/index.ts";
import { errorMessage, isRecord, MIB } from "../../../shared/index.ts";
import { LivePptxHttpError } from "../errors.ts";
import { LIVE_MCP_CAPABILITY_HEADER } from "../portable.ts";

const MAX_BODY_BYTES = 2 * MIB;

export function presentedCapability(request: IncomingMessage): string | undefined {
  return headerOf(request, LIVE_MCP_CAPABILITY_HEADER) || undefined;
}

/** Reads a request's JSON. Undefined for an empty body. */
export async function readJson(request: IncomingMessage): Promise<unknown> {
  const body = await readBody(request, MAX_BODY_BYTES);
  if (!body) throw new LivePptxHttpError(400, "INTERNAL_ERROR", "request body is too large");
  try {
    return body.length === 0 ? undefined : JSON.parse(body.toString());
  } catch (error) {
    throw new LivePptxHttpError(400, "INTERNAL_ERROR", errorMessage(error));
  }
}

export async function readFields(request: IncomingMessage): Promise<Record<string, unknown>> {
  const body = await readJson(request);
  return isRecord(body) ? body : {};
}

export function requestedTtlMs({ ttlMs }: Record<string, unknown>): number | undefined {
  if (ttlMs === undefined || (typeof ttlMs === "number" && Number.isSafeInteger(ttlMs) && ttlMs > 0)) return ttlMs;
  throw invalidRequest("ttlMs must be a positive integer");
}

export function invalidRequest(message: string): LivePptxHttpError {
  return new LivePptxHttpError(400, "INVALID_REQUEST", message);
}

export function sendJson(response: ServerResponse, status: number, body: object): void {
  if (response.headersSent || response.destroyed) return;
  response.writeHead(status, { "content-type": "application/json; charset=utf-8" }).end(JSON.stringify(body));
}
