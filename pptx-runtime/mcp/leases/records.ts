/**
 * The records of leases. A lease authorises an agent's invocation. It is valid as long as it is used, and has one
 * document at a time.
 */
import type { LiveMcpSessionAdapter } from "../adapter/live-session-adapter.ts";
import type { FileScope } from "../files/authorized-scope.ts";

/** A working copy that an editor shows. */
export interface OpenedCopyAccess {
  readonly sourceAccessToken: string;
  readonly documentId: string;
  /** The canonical path of the file. */
  readonly workingPath: string;
  /** The host's description of the editor, which is passed on to the agent. */
  readonly surface: unknown;
}

export interface OpenContext {
  readonly threadId?: string;
  readonly workspaceRoot: string;
  /** Whether the lease has just created the file. */
  readonly createIfMissing?: boolean;
  readonly slideCount?: number;
}

export interface SwitchContext extends OpenContext {
  readonly expectedDocumentId: string;
  readonly expectedRevision: number;
  /** Whether the switch was committed before. In this case, the host only waits for the editor, and calls no hook. */
  readonly resume?: boolean;
}

/**
 * The hooks for a switch, in the order in which the host calls them. If one of the first two throws, the host keeps the
 * previous document.
 */
export interface SwitchHooks {
  prepare(candidate: OpenedCopyAccess): Promise<void>;
  /** Called before the previous document is closed. */
  enterCommit(): void;
  /** Called when the switch is made. It can't be undone afterwards. */
  commit(): void;
}

/** The functions of the slides host that leases need. The first two resolve when the editor shows the document. */
export interface LeaseHost {
  readonly openPptxCopy: (workingPath: string, context: OpenContext) => Promise<OpenedCopyAccess>;
  readonly switchPptxCopy?: (path: string, context: SwitchContext, hooks: SwitchHooks) => Promise<OpenedCopyAccess>;
  /** Called when the first lease begins to use the document of an access, and when the last one has ended. */
  readonly onRequestActivity?: (sourceAccessToken: string, active: boolean) => void;
}

export interface Leases extends LeaseHost {
  readonly adapter: LiveMcpSessionAdapter;
  readonly now: () => number;
  readonly renewTtlMs: number;
  readonly maxLeaseTtlMs: number;
  readonly byToken: Map<string, Lease>;
  /** The requests for a lease that are still being answered. */
  readonly creations: Set<{ readonly sourceAccessToken?: string }>;
}

export interface Lease extends FileScope {
  readonly token: string;
  readonly clientId: string;
  readonly threadId?: string;
  /** The access token of the surface for which the lease was created. */
  readonly sourceAccessToken?: string;
  readonly grantedAt: number;
  /** The time when the lease expires. It is 0 from the beginning of its release. */
  expiresAt: number;
  timer?: NodeJS.Timeout;
  /** Whether one of the lease's tools is running. */
  busy: boolean;
  /** The deck that the lease has created. It can be opened again without a receipt. */
  created?: { readonly workingPath: string; readonly requestId: string };
  bound?: BoundDocument;
  opening?: InFlight;
  switching?: InFlight;
  releasing?: Promise<void>;
}

export interface BoundDocument {
  readonly capability: string;
  readonly bindingId: string;
  /** The copy that the lease has opened. Undefined if it still has the document of its surface. */
  opened?: OpenedCopy;
  /** The receipts of the switches to this document, by request id. */
  readonly switches: Map<string, SwitchReceipt>;
  /** Whether a switch was committed whose editor isn't ready yet. */
  pending: boolean;
  /** Whether there was a switch to this document. If so, every tool has to specify the document. */
  readonly changed: boolean;
}

export interface OpenedCopy extends OpenedCopyAccess {
  readonly requestId: string;
}

/** Work that is still running. A repeated request with the same key waits for its result. */
interface InFlight {
  readonly key: string;
  readonly result: Promise<OpenResult>;
}

export interface SwitchReceipt {
  readonly key: string;
  result: OpenResult;
}

/** The answer of `open_pptx` and `switch_file`. */
export interface OpenResult {
  /** "bound" means that the switch was committed, but its editor isn't ready yet. */
  readonly status: "ready" | "bound";
  readonly workingPath: string;
  readonly surface: unknown;
  readonly documentId: string;
  readonly revision: number;
  readonly reused: boolean;
  readonly displayError?: string;
}
