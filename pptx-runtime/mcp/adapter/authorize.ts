/** Checks the capability of each read and write. Nothing here renders, and nothing extends a capability. */
import { sha256 } from "../../../machine/index.ts";
import { CLOSED, LiveMcpSessionError } from "../errors.ts";
import { type Adapter, type Binding, type Capability, isAccessGone } from "./records.ts";
import { expire, removeBinding } from "./release.ts";
import { reconcileRun } from "./run-state.ts";

export function authorize(adapter: Adapter, token: string): Binding {
  const { binding } = liveCapability(adapter, token);
  assertStillOpen(adapter, binding);
  reconcileRun(adapter, binding);
  adapter.workspace.noteMcpActivity(binding.accessToken);
  return binding;
}

export function liveCapability(adapter: Adapter, token: string): Capability {
  const capability = adapter.capabilities.get(sha256(token));
  if (!capability) throw new LiveMcpSessionError("CAPABILITY_INVALID", "The PPT session capability is invalid");
  if (capability.expiresAt > adapter.now()) return capability;
  expire(adapter, capability);
  throw new LiveMcpSessionError("CAPABILITY_EXPIRED", "The PPT session capability expired");
}

export function requireBinding(adapter: Adapter, bindingId: string): Binding {
  const binding = adapter.bindings.get(bindingId);
  if (!binding) throw new LiveMcpSessionError("BINDING_INVALID", "The PPT document binding is invalid");
  assertStillOpen(adapter, binding);
  return binding;
}

/** Throws if the person has closed the document, which the adapter only notices here. */
function assertStillOpen(adapter: Adapter, binding: Binding): void {
  try {
    if (adapter.workspace.documentMetrics(binding.accessToken).documentId === binding.documentId) return;
  } catch (error) {
    if (!isAccessGone(error)) throw error;
    removeBinding(adapter, binding);
    throw new LiveMcpSessionError(CLOSED.code, CLOSED.message);
  }
  throw new LiveMcpSessionError("BINDING_INVALID", "The PPT document binding changed documents");
}
