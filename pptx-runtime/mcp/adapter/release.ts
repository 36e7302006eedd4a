/** Ends capabilities and bindings. */

import { sha256 } from "../../../machine/index.ts";
import { runUnobserved } from "../../../shared/index.ts";
import { SlidesWorkspaceError } from "../../workspace/index.ts";
import { inBackground } from "../background-timer.ts";
import { publishEditing } from "./editing-indicator.ts";
import {
  type Adapter,
  type Binding,
  type Capability,
  type EndReason,
  isAccessGone,
  type RemovalListener,
} from "./records.ts";
import { endRun } from "./run-state.ts";

const CLEANUP_RETRY_MS = 60_000;

export function revoke(adapter: Adapter, token: string): void {
  const capability = adapter.capabilities.get(sha256(token));
  if (!capability) return;
  dropCapability(adapter, capability);
  scheduleIdleCleanup(adapter, capability.binding);
}

export function expire(adapter: Adapter, capability: Capability): void {
  dropCapability(adapter, capability);
  runUnobserved(() => cleanUp(adapter, capability.binding, "timeout"));
}

/** Releases a binding. Does nothing while it has a capability or a pin. */
export async function releaseBinding(adapter: Adapter, bindingId: string): Promise<void> {
  const binding = adapter.bindings.get(bindingId);
  if (binding) await cleanUp(adapter, binding, "client-crash");
}

export function unpinBinding(adapter: Adapter, bindingId: string): void {
  const binding = adapter.bindings.get(bindingId);
  if (!binding || binding.pins === 0) return;
  binding.pins--;
  scheduleIdleCleanup(adapter, binding);
}

function dropCapability({ capabilities }: Adapter, { key, timer }: Capability): void {
  clearTimeout(timer);
  capabilities.delete(key);
}

function capabilitiesOf({ capabilities }: Adapter, binding: Binding): Capability[] {
  return [...capabilities.values()].filter((capability) => capability.binding === binding);
}

function isAbandoned(adapter: Adapter, binding: Binding): boolean {
  return adapter.bindings.has(binding.bindingId) && binding.pins === 0 && capabilitiesOf(adapter, binding).length === 0;
}

/**
 * Removes an unused binding after a while. Until then, a caller that has lost every capability can get a new one by the
 * binding's id.
 */
function scheduleIdleCleanup(adapter: Adapter, binding: Binding): void {
  if (!isAbandoned(adapter, binding)) return;
  clearTimeout(binding.idleTimer);
  binding.idleTimer = inBackground(binding.expiresAt - adapter.now(), () => cleanUp(adapter, binding, "client-crash"));
}

async function cleanUp(adapter: Adapter, binding: Binding, reason: EndReason): Promise<void> {
  if (!isAbandoned(adapter, binding)) return;
  clearTimeout(binding.idleTimer);
  binding.cleanup ??= closeBinding(adapter, binding, reason, "save")
    .catch((error) => {
      clearTimeout(binding.retryTimer);
      binding.retryTimer = inBackground(CLEANUP_RETRY_MS, () => cleanUp(adapter, binding, reason));
      throw error;
    })
    .finally(() => delete binding.cleanup);
  await binding.cleanup;
}

/** Closes all bindings, without saving. It stops at the first one that can't be closed. */
export async function dispose(adapter: Adapter): Promise<void> {
  for (const binding of adapter.bindings.values()) {
    clearTimeout(binding.idleTimer);
    clearTimeout(binding.retryTimer);
    binding.pins = 0;
  }
  await Promise.allSettled([...adapter.bindings.values()].map(({ cleanup }) => cleanup));
  for (const capability of adapter.capabilities.values()) dropCapability(adapter, capability);
  for (const binding of adapter.bindings.values()) await closeBinding(adapter, binding, "client-crash", "refuse");
}

/** Closes a binding. `unsaved` tells what happens to unsaved changes if the agent is the document's last actor. */
async function closeBinding(adapter: Adapter, binding: Binding, reason: EndReason, unsaved: "save" | "refuse") {
  const { workspace } = adapter;
  try {
    await endRun(adapter, binding, reason);
    const close = await workspace.beginCloseAccess(binding.accessToken, "window-closed");
    if (close.status === "decision-required" && unsaved === "save") {
      await workspace.resolveAccessClose(close.handle, "save");
    } else if (close.status !== "closed") {
      await workspace.cancelAccessClose(close.handle);
      const message =
        unsaved === "save"
          ? "MCP access close is blocked"
          : "The MCP actor could not close without resolving the dirty working version";
      throw new SlidesWorkspaceError("DOCUMENT_BUSY", message);
    }
  } catch (error) {
    if (!isAccessGone(error)) throw error;
  }
  removeBinding(adapter, binding);
}

/** Removes a binding whose access is closed. */
export function removeBinding(adapter: Adapter, binding: Binding): void {
  const { bindingId, documentId } = binding;
  if (!adapter.bindings.delete(bindingId)) return;
  for (const timer of [binding.idleTimer, binding.retryTimer, binding.activeRun?.timer]) clearTimeout(timer);
  delete binding.activeRun;
  binding.editingRun = false;
  binding.editingCalls = 0;
  publishEditing(adapter, binding);
  for (const capability of capabilitiesOf(adapter, binding)) dropCapability(adapter, capability);
  for (const listener of adapter.removalListeners) runUnobserved(() => listener({ bindingId, documentId }));
}

export function onBindingRemoved({ removalListeners }: Adapter, listener: RemovalListener): void {
  removalListeners.add(listener);
}
