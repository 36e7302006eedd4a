/** Manages the document of a lease, and tells the host about its use. */
import { errorCode, isOneOf, runUnobserved } from "../../../shared/index.ts";
import type { IssuedCapability } from "../adapter/issue.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { Lease, Leases, OpenedCopyAccess } from "./records.ts";

const NO_LONGER_BOUND = ["CAPABILITY_INVALID", "CAPABILITY_EXPIRED", "PPTX_DOCUMENT_CLOSED"] as const;

export function isLive({ now }: Leases, lease: Lease): boolean {
  return lease.expiresAt > now();
}

export function sourceOf(lease: Lease): string | undefined {
  return lease.bound?.opened?.sourceAccessToken ?? lease.sourceAccessToken;
}

/** Reports activity. Called after everything that may have changed the activity of these sources. */
export function notifyActivity(leases: Leases, ...sources: (string | undefined)[]): void {
  for (const source of new Set(sources)) {
    if (source === undefined) continue;
    const isActive =
      [...leases.creations].some(({ sourceAccessToken }) => sourceAccessToken === source) ||
      [...leases.byToken.values()].some(
        (lease) => sourceOf(lease) === source && (isLive(leases, lease) || lease.releasing !== undefined),
      );
    runUnobserved(() => leases.onRequestActivity?.(source, isActive));
  }
}

/** Removes the document of a lease. The lease stays valid, and can open another one. */
export function forgetBinding(leases: Leases, lease: Lease): void {
  const source = sourceOf(lease);
  delete lease.bound;
  notifyActivity(leases, source);
}

/** The lease's document. Undefined if it has none, or no longer. */
export function readBoundDocument(leases: Leases, lease: Lease): DeckSnapshot | undefined {
  try {
    return lease.bound && leases.adapter.read(lease.bound.capability);
  } catch (error) {
    if (!isOneOf(errorCode(error), NO_LONGER_BOUND)) throw error;
    forgetBinding(leases, lease);
    return undefined;
  }
}

/**
 * Issues a capability for the rest of the lease's lifetime. If the document or the lease no longer exists, this throws
 * `refusal`.
 */
export async function bindCopy(
  leases: Leases,
  lease: Lease,
  { sourceAccessToken, documentId }: OpenedCopyAccess,
  refusal: string,
): Promise<IssuedCapability> {
  const ttlMs = Math.max(1, lease.expiresAt - leases.now());
  const keepsRuns = lease.threadId !== undefined;
  const issued = await leases.adapter.bindExactSession({ sourceAccessToken, ttlMs, keepsRuns });
  if (issued.documentId === documentId && isLive(leases, lease)) return issued;
  leases.adapter.revoke(issued.capability);
  throw new Error(refusal);
}
