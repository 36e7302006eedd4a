/** The server's options and the state that its routes share, all of it in memory. */
import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js";
import type { TaskUsageSnapshot } from "../../../shared/surfaces/index.ts";
import type { IssuedCapability } from "../adapter/issue.ts";
import type { LiveMcpSessionAdapter } from "../adapter/live-session-adapter.ts";
import type { SurfaceRef } from "../errors.ts";
import type { ToolServices } from "../framework/tool-session.ts";
import type { LeaseHost, Leases } from "../leases/records.ts";
import type { Door } from "./door.ts";

/** The server's options. Without `openPptxCopy` there are no leases. */
export interface LivePptxMcpServerOptions extends Partial<LeaseHost>, Partial<ServerDefaults>, ToolServices {
  readonly adapter: LiveMcpSessionAdapter;
  /** The secret of the control routes, at least 32 bytes. */
  readonly processToken: string;
  /** Returns the access of a surface's editor, or that of the focused editor if there is no surface. */
  readonly resolveSourceAccessToken: (surface?: SurfaceRef) => string | undefined;
  readonly resolveCurrentSurface?: (surface: SurfaceRef) => SurfaceRef | undefined;
  readonly onSessionLog?: (event: McpSessionCloseEvent) => void;
  readonly onTaskUsage?: (usage: TaskUsageSnapshot) => void;
  /** The port, if it was opened before. Otherwise, the server opens one itself. */
  readonly door?: Door;
}

interface ServerDefaults {
  readonly host: string;
  /** The port number, or 0 for any free one. */
  readonly port: number;
  /** The authorisation. With "none", clients without a capability can edit the focused document. */
  readonly authMode: "capability" | "none";
  /** The default lifetime of a lease, which each use extends by the same time. */
  readonly renewTtlMs: number;
  readonly maxLeaseTtlMs: number;
  readonly sessionIdleTtlMs: number;
  readonly sessionSweepIntervalMs: number;
  readonly now: () => number;
  readonly env: NodeJS.ProcessEnv;
}

export const SERVER_DEFAULTS: ServerDefaults = {
  host: "127.0.0.1",
  port: 27201,
  authMode: "capability",
  renewTtlMs: 10 * 60_000,
  maxLeaseTtlMs: 2 * 60 * 60_000,
  sessionIdleTtlMs: 30 * 60_000,
  sessionSweepIntervalMs: 60_000,
  now: () => Date.now(),
  env: process.env,
};

/** The lifetime that the server requests for itself, which is more than is ever granted. */
export const AS_LONG_AS_POSSIBLE_MS = 8 * 60 * 60_000;

export interface Server {
  readonly settings: LivePptxMcpServerOptions & ServerDefaults;
  readonly leases: Leases | undefined;
  /** The sessions, including those that are still initialising. */
  readonly sessions: Set<McpSession>;
  closing: boolean;
  /** The generation of the backend that last reported its tasks. */
  usageGeneration?: string;
  focused?: FocusedBinding;
  focusing?: Promise<IssuedCapability>;
  debugLeaseToken?: string;
  debugLeaseCreation?: Promise<string>;
}

/** The document of all clients without a capability. */
export interface FocusedBinding {
  readonly bindingId: string;
  readonly documentId: string;
  capability: string;
  renewal?: Promise<void>;
}

export interface McpSession {
  /** The lease token or the capability with which the session was opened. Undefined if it uses the focused document. */
  readonly presented: string | undefined;
  readonly mcp: McpServer;
  readonly transport: StreamableHTTPServerTransport;
  /** The number of the session's open requests, including the event stream. */
  active: number;
  /** The number of open POST requests. */
  calls: number;
  lastActivity: number;
  /** The reason for closing the session. Only the first one is kept. */
  closeReason?: McpSessionCloseEvent["reason"];
}

export interface McpSessionCloseEvent {
  readonly event: "close";
  readonly reason:
    | "initialize-no-session"
    | "initialize-error"
    | "client-delete"
    | "release"
    | "sweep-idle"
    | "server-close"
    | "transport-closed";
  readonly sessionId?: string;
  /** The beginning of the capability's digest, which identifies it in the log. */
  readonly capabilityFingerprint?: string;
  readonly active: number;
  readonly calls: number;
  readonly idleMs: number;
}
