/** The part of its lease that an MCP session's tools can use. */
import { runUnobserved } from "../../../shared/index.ts";
import { LivePptxHttpError } from "../errors.ts";
import type { FileScope } from "../files/authorized-scope.ts";
import { isLive } from "./bound-document.ts";
import { touchLease } from "./lifetime.ts";
import { type OpenRequest, openCopy } from "./open.ts";
import type { Lease, Leases, OpenResult } from "./records.ts";
import { type SwitchRequest, switchFile } from "./switch.ts";

export interface Invocation {
  readonly scope: FileScope;
  /** Runs a tool of the lease. If another one is running, the call is refused instead of queued. */
  gate<T>(operation: () => Promise<T>, tool: string, expectedDocumentId: unknown): Promise<T>;
  open(request: OpenRequest): Promise<OpenResult>;
  /** Moves the editor to another file. Undefined if the host doesn't support that. */
  readonly switchFile?: (request: SwitchRequest) => Promise<OpenResult>;
}

export function invocationOf(leases: Leases, lease: Lease): Invocation {
  return {
    scope: lease,
    open: (request) => openCopy(leases, lease, request),
    switchFile: leases.switchPptxCopy && ((request) => switchFile(leases, lease, request)),
    async gate(operation, tool, expectedDocumentId) {
      admitTool(leases, lease, tool, expectedDocumentId);
      lease.busy = true;
      try {
        const result = await operation();
        if (touchLease(leases, lease) && lease.bound) {
          runUnobserved(() => leases.adapter.touch(documentCapabilityOf(leases, lease), leases.renewTtlMs));
        }
        return result;
      } finally {
        lease.busy = false;
      }
    },
  };
}

export function documentCapabilityOf(leases: Leases, lease: Lease): string {
  if (!isLive(leases, lease)) throw leaseGone();
  if (lease.bound) return lease.bound.capability;
  throw conflict("NO_BOUND_PPT_SESSION", "Use open_pptx to open and bind the prepared output copy first");
}

export function leaseGone(): LivePptxHttpError {
  return new LivePptxHttpError(401, "CAPABILITY_INVALID", "Invocation expired or released");
}

function admitTool(leases: Leases, lease: Lease, tool: string, expectedDocumentId: unknown): void {
  if (!isLive(leases, lease)) throw leaseGone();
  if (lease.busy) throw conflict("INVOCATION_BUSY", "Wait for the previous PPT tool before continuing");
  if (tool === "switch_file" || tool === "ping") return;
  if (lease.bound?.pending) {
    throw conflict("PPT_SWITCH_PENDING", "Retry the same switch_file request until the editor is ready");
  }
  if (lease.bound?.changed && tool !== "open_pptx" && expectedDocumentId === undefined) {
    throw conflict("DOCUMENT_BINDING_REQUIRED", "Use expectedDocumentId from the switch_file receipt");
  }
}

function conflict(code: string, message: string): LivePptxHttpError {
  return new LivePptxHttpError(409, code, message);
}
