/**
 * Manages the expiry of leases. Each use extends a lease up to an absolute limit, and it is released automatically at
 * the end.
 */
import { randomBytes } from "node:crypto";
import { realpath, stat } from "node:fs/promises";
import { isAbsolute, resolve } from "node:path";
import { unlessMissing } from "../../../machine/index.ts";
import { clamp } from "../../../shared/index.ts";
import type { Renewal } from "../adapter/issue.ts";
import { inBackground } from "../background-timer.ts";
import type { FileScope } from "../files/authorized-scope.ts";
import { forgetBinding, isLive, notifyActivity, sourceOf } from "./bound-document.ts";
import type { Lease, Leases } from "./records.ts";

interface LeaseRequest extends FileScope {
  readonly clientId: string;
  readonly ttlMs?: number;
  readonly threadId?: string;
  /** The access whose document the lease has from the beginning. */
  readonly sourceAccessToken?: string;
}

export interface LeaseRecord {
  /** The lease's token. */
  readonly capability: string;
  readonly documentId: string | null;
  readonly revision: number | null;
  readonly expiresAt: number;
}

/**
 * The kinds of release. With "idle", the document keeps its binding until that expires, in case another request
 * follows.
 */
type ReleaseStrategy = "close-now" | "idle";

export function createLeases(settings: Omit<Leases, "byToken" | "creations">): Leases {
  const leases: Leases = { ...settings, byToken: new Map(), creations: new Set() };
  leases.adapter.onBindingRemoved(({ bindingId }) => {
    for (const lease of leases.byToken.values()) if (lease.bound?.bindingId === bindingId) forgetBinding(leases, lease);
  });
  return leases;
}

export async function grantLease(leases: Leases, request: LeaseRequest): Promise<LeaseRecord> {
  const { clientId, threadId, sourceAccessToken } = request;
  leases.creations.add(request);
  notifyActivity(leases, sourceAccessToken);
  try {
    const scope = await canonicalScope(request);
    const ttlMs = clamp(request.ttlMs ?? leases.renewTtlMs, 1, leases.maxLeaseTtlMs);
    const keepsRuns = threadId !== undefined;
    const issued = sourceAccessToken
      ? await leases.adapter.bindExactSession({ sourceAccessToken, ttlMs, keepsRuns })
      : undefined;
    const token = `pptx_client_${randomBytes(32).toString("base64url")}`;
    const grantedAt = leases.now();
    const lease: Lease = {
      ...scope,
      token,
      clientId,
      threadId,
      sourceAccessToken,
      grantedAt,
      expiresAt: 0,
      busy: false,
    };
    if (issued) {
      const { capability, bindingId } = issued;
      lease.bound = { capability, bindingId, switches: new Map(), pending: false, changed: false };
    }
    leases.byToken.set(token, lease);
    setExpiry(leases, lease, grantedAt + ttlMs);
    const { documentId = null, revision = null } = issued ?? {};
    return { capability: token, documentId, revision, expiresAt: lease.expiresAt };
  } finally {
    leases.creations.delete(request);
    notifyActivity(leases, sourceAccessToken);
  }
}

async function canonicalScope({ workspaceRoot, pathPolicy }: FileScope): Promise<FileScope> {
  if (!isAbsolute(workspaceRoot)) throw new Error("workspaceRoot must be absolute");
  const root = await realpath(workspaceRoot);
  if (!(await stat(root)).isDirectory()) throw new Error("workspaceRoot must be a directory");
  if (!pathPolicy) return { workspaceRoot: root };
  if (!pathPolicy.roots.every((path) => isAbsolute(path))) throw new Error("Path policy roots must be absolute");
  const roots = pathPolicy.roots.map(async (path) => (await unlessMissing(realpath(path))) ?? resolve(path));
  return { workspaceRoot: root, pathPolicy: { mode: pathPolicy.mode, roots: await Promise.all(roots) } };
}

export function liveLease(leases: Leases | undefined, token: string | undefined): Lease | undefined {
  const lease = token === undefined ? undefined : leases?.byToken.get(token);
  return leases && lease && isLive(leases, lease) ? lease : undefined;
}

/** Extends a lease, and never shortens it. Undefined if it has ended. */
export function touchLease(leases: Leases, lease: Lease, ttlMs = leases.renewTtlMs): Renewal | undefined {
  if (!isLive(leases, lease)) return undefined;
  const deadline = lease.grantedAt + leases.maxLeaseTtlMs;
  const next = Math.min(leases.now() + ttlMs, deadline);
  if (next > lease.expiresAt) setExpiry(leases, lease, next);
  return { expiresAt: lease.expiresAt, cappedByAbsoluteMax: next >= deadline };
}

function setExpiry(leases: Leases, lease: Lease, expiresAt: number): void {
  clearTimeout(lease.timer);
  lease.expiresAt = expiresAt;
  lease.timer = inBackground(expiresAt - leases.now(), () => releaseLease(leases, lease));
}

/** Releases a lease. If an error occurs, the lease has ended nevertheless. */
export function releaseLease(leases: Leases, lease: Lease, strategy: ReleaseStrategy = "close-now"): Promise<void> {
  lease.releasing ??= release(leases, lease, strategy);
  return lease.releasing;
}

async function release(leases: Leases, lease: Lease, strategy: ReleaseStrategy): Promise<void> {
  const source = sourceOf(lease);
  clearTimeout(lease.timer);
  lease.expiresAt = 0;
  try {
    await Promise.allSettled([lease.switching?.result]);
    if (!lease.bound) return;
    const { capability, bindingId } = lease.bound;
    leases.adapter.revoke(capability);
    if (strategy === "close-now") await leases.adapter.releaseBinding(bindingId);
  } finally {
    leases.byToken.delete(lease.token);
    notifyActivity(leases, source, sourceOf(lease));
  }
}

export async function releaseAllLeases(leases: Leases): Promise<void> {
  await Promise.all([...leases.byToken.values()].map((lease) => releaseLease(leases, lease)));
}
