/** The routes with which the owner of a lease extends and ends it. */
import type { IncomingMessage } from "node:http";
import { recalledDeckSchema } from "../../workspace/index.ts";
import { LivePptxHttpError } from "../errors.ts";
import { documentCapabilityOf, leaseGone } from "../leases/invocation.ts";
import { liveLease, releaseLease, touchLease } from "../leases/lifetime.ts";
import type { Lease } from "../leases/records.ts";
import { closeSession } from "./mcp-sessions.ts";
import type { McpSession, Server } from "./records.ts";
import { invalidRequest, presentedCapability, readFields, requestedTtlMs } from "./wire.ts";

export async function renew(server: Server, request: IncomingMessage): Promise<object> {
  const { leases, lease } = presentedLease(server, request);
  const ttlMs = requestedTtlMs(await readFields(request)) ?? leases.renewTtlMs;
  const renewal = touchLease(leases, lease, ttlMs);
  if (!renewal) throw leaseGone();
  for (const session of sessionsOf(server, lease)) session.lastActivity = leases.now();
  const { expiresAt, cappedByAbsoluteMax } = leases.adapter.touch(documentCapabilityOf(leases, lease), ttlMs);
  return { expiresAt, cappedByAbsoluteMax: cappedByAbsoluteMax || renewal.cappedByAbsoluteMax };
}

export async function release(server: Server, request: IncomingMessage): Promise<object> {
  const { leases, lease } = presentedLease(server, request);
  const { strategy } = await readFields(request);
  await releaseLease(leases, lease, strategy === "idle" ? "idle" : "close-now");
  await Promise.all(sessionsOf(server, lease).map((session) => closeSession(server, session, "release")));
  return { released: true };
}

/** Returns what the lease's agent knows of its document, which a later lease can restore. */
export async function remember(server: Server, request: IncomingMessage): Promise<object> {
  const { leases, lease } = presentedLease(server, request);
  return leases.adapter.rememberTexts(documentCapabilityOf(leases, lease));
}

export async function recall(server: Server, request: IncomingMessage): Promise<object> {
  const { leases, lease } = presentedLease(server, request);
  const { success, data } = recalledDeckSchema.safeParse(await readFields(request));
  if (!success) throw invalidRequest("known must be what /remember has answered");
  const capability = documentCapabilityOf(leases, lease);
  return { isChanged: leases.adapter.recallTexts(capability, data) };
}

/**
 * Returns the person's changes that the agent doesn't know of. The agent may then replace the texts that are mentioned
 * here. If it goes on without reading them, only changed pages are reported.
 */
export async function reportNews(server: Server, request: IncomingMessage): Promise<object> {
  const { leases, lease } = presentedLease(server, request);
  const { isAboutPages } = await readFields(request);
  const capability = documentCapabilityOf(leases, lease);
  const pages = leases.adapter.describeChangedPages(capability);
  const texts = isAboutPages === true ? undefined : leases.adapter.describeUnknownTexts(capability);
  return { news: [pages, texts].filter(Boolean).join(" ") || undefined };
}

/** Commits what the person is typing before an agent writes. */
export async function takeOverTyping(server: Server, request: IncomingMessage): Promise<object> {
  const { leases, lease } = presentedLease(server, request);
  await leases.adapter.takeOverTyping(documentCapabilityOf(leases, lease));
  return {};
}

function presentedLease({ leases }: Server, request: IncomingMessage) {
  const lease = liveLease(leases, presentedCapability(request));
  if (!leases || !lease) throw new LivePptxHttpError(401, "CAPABILITY_INVALID", "Invalid invocation capability");
  return { leases, lease };
}

function sessionsOf({ sessions }: Server, { token }: Lease): McpSession[] {
  return [...sessions].filter(({ presented }) => presented === token);
}
