/** Binds an agent to a document, and issues and renews the capabilities that name the binding. */
import { randomBytes } from "node:crypto";
import { sha256 } from "../../../machine/index.ts";
import { clamp, ended, errorCode, getOrCreate } from "../../../shared/index.ts";
import { SlidesWorkspaceError } from "../../workspace/index.ts";
import { inBackground } from "../background-timer.ts";
import { LiveMcpSessionError } from "../errors.ts";
import { liveCapability, requireBinding } from "./authorize.ts";
import { type Adapter, type Binding, type Capability, MIN_GRANT_MS } from "./records.ts";
import { expire } from "./release.ts";

export interface IssuedCapability {
  readonly bindingId: string;
  readonly capability: string;
  readonly expiresAt: number;
  readonly documentId: string;
  readonly revision: number;
  readonly stateId: string;
  readonly fingerprint: string;
}

export interface Renewal {
  readonly expiresAt: number;
  readonly cappedByAbsoluteMax: boolean;
}

interface BindRequest {
  /** The access of the editor whose document the agent gets. */
  readonly sourceAccessToken: string;
  readonly ttlMs?: number;
  readonly keepsRuns?: boolean;
}

export async function bindExactSession(adapter: Adapter, request: BindRequest): Promise<IssuedCapability> {
  const lifetimeMs = lifetimeOf(adapter, request.ttlMs);
  const { documentId } = adapter.workspace.documentMetrics(request.sourceAccessToken);
  const filed = () => [...adapter.bindings.values()].find((binding) => binding.documentId === documentId);
  const cleanup = filed()?.cleanup;
  if (cleanup) await ended(cleanup);
  const binding =
    stillOpen(adapter, filed()) ??
    (await getOrCreate(adapter.creations, documentId, () =>
      createBinding(adapter, documentId, request).finally(() => adapter.creations.delete(documentId)),
    ));
  binding.keepsRuns ||= request.keepsRuns === true;
  return issue(adapter, binding, lifetimeMs);
}

export async function renewExactSession(
  adapter: Adapter,
  { bindingId, ttlMs }: { bindingId: string; ttlMs?: number },
): Promise<IssuedCapability> {
  const cleanup = adapter.bindings.get(bindingId)?.cleanup;
  if (cleanup) await ended(cleanup);
  return issue(adapter, requireBinding(adapter, bindingId), lifetimeOf(adapter, ttlMs));
}

/** Extends a capability, and never shortens it. The token stays the same. */
export function touch(adapter: Adapter, token: string, ttlMs?: number): Renewal {
  const lifetimeMs = lifetimeOf(adapter, ttlMs);
  const capability = liveCapability(adapter, token);
  const deadline = capability.binding.grantedAt + adapter.maxCapabilityTtlMs;
  const next = Math.min(adapter.now() + lifetimeMs, deadline);
  if (next > capability.expiresAt) setExpiry(adapter, capability, next);
  return { expiresAt: capability.expiresAt, cappedByAbsoluteMax: next >= deadline };
}

export function pinBinding(adapter: Adapter, bindingId: string): void {
  const binding = requireBinding(adapter, bindingId);
  binding.pins++;
  clearTimeout(binding.idleTimer);
}

function lifetimeOf(adapter: Adapter, ttlMs = adapter.defaultCapabilityTtlMs): number {
  if (Number.isSafeInteger(ttlMs) && ttlMs > 0) return clamp(ttlMs, MIN_GRANT_MS, adapter.maxCapabilityTtlMs);
  throw new SlidesWorkspaceError("INVALID_REQUEST", "Capability ttlMs must be a positive integer");
}

function stillOpen(adapter: Adapter, binding: Binding | undefined): Binding | undefined {
  try {
    return binding && requireBinding(adapter, binding.bindingId);
  } catch (error) {
    if (errorCode(error) === "PPTX_DOCUMENT_CLOSED") return undefined;
    throw error;
  }
}

async function createBinding({ workspace, bindings }: Adapter, documentId: string, request: BindRequest) {
  const bindingId = `pptx_binding_${randomBytes(24).toString("base64url")}`;
  const { accessToken, documentId: attachedTo } = await workspace.attachActorToAccess(request.sourceAccessToken, {
    kind: "agent",
    actorId: `mcp:${bindingId}`,
    permissions: new Set(["read", "write", "save"]),
  });
  if (attachedTo !== documentId) {
    const close = await workspace.beginCloseAccess(accessToken, "window-closed");
    if (close.status !== "closed") await workspace.cancelAccessClose(close.handle);
    throw new LiveMcpSessionError("BINDING_INVALID", "The source access changed documents while binding");
  }
  const unused = { grantedAt: 0, expiresAt: 0, pins: 0, editingRun: false, editingCalls: 0, lastEditing: false };
  const binding: Binding = { bindingId, accessToken, documentId, keepsRuns: false, ...unused };
  bindings.set(bindingId, binding);
  return binding;
}

/** Issues a capability. The binding's other ones keep their own expiry. */
function issue(adapter: Adapter, binding: Binding, lifetimeMs: number): IssuedCapability {
  const token = `pptx_cap_${randomBytes(32).toString("base64url")}`;
  const capability: Capability = { key: sha256(token), binding, expiresAt: 0 };
  adapter.capabilities.set(capability.key, capability);
  binding.grantedAt = adapter.now();
  setExpiry(adapter, capability, binding.grantedAt + lifetimeMs);
  const { documentId, revision, stateId, fingerprint } = adapter.workspace.querySnapshot(binding.accessToken);
  const { bindingId } = binding;
  return { bindingId, capability: token, expiresAt: capability.expiresAt, documentId, revision, stateId, fingerprint };
}

function setExpiry(adapter: Adapter, capability: Capability, expiresAt: number): void {
  const { binding } = capability;
  clearTimeout(capability.timer);
  capability.expiresAt = expiresAt;
  capability.timer = inBackground(expiresAt - adapter.now(), () => expire(adapter, capability));
  clearTimeout(binding.idleTimer);
  binding.expiresAt = Math.max(binding.expiresAt, expiresAt);
}
