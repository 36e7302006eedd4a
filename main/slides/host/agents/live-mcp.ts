/** Starts the agent server, and connects it to the editors. */
import { realpath } from "node:fs/promises";
import { join } from "node:path";
import { liesIn } from "../../../../machine/index.ts";
import {
  type LeaseHost,
  LiveMcpSessionAdapter,
  type LivePptxMcpServerOptions,
  type McpSessionCloseEvent,
  type OpenContext,
  type OpenedCopyAccess,
  type SurfaceRef,
  startLivePptxMcpServer,
} from "../../../../pptx-runtime/mcp/index.ts";
import { SlidesWorkspaceError } from "../../../../pptx-runtime/workspace/index.ts";
import { appendLog } from "../../../base/index.ts";
import { assertUnchangedByOthers } from "../autosave/autosave.ts";
import { flushDocumentDrafts } from "../flush/flush.ts";
import { FlushTimeoutError } from "../flush/handshake.ts";
import { requestSlideSnapshot, SnapshotTimeoutError } from "../snapshots/slide-snapshot.ts";
import { assertActive, type SaveOrigin, type SlidesHost } from "../state/host.ts";
import { focusedPptxAccessToken } from "../state/lookups.ts";
import { noteAgentRequest } from "../surface/use.ts";
import { openAgentsDoor } from "./door.ts";
import { openPptxCopyForMcp } from "./working-copies.ts";

const BUSY =
  "The deck's editor is busy and didn't answer in time. Nothing was changed, and the same call works in a moment.";

/**
 * The options that need a main window with editor surfaces, except for the token. Without them, each working copy gets
 * a window of its own.
 */
export interface LiveMcpOptions
  extends Partial<Omit<LeaseHost, "onRequestActivity">>,
    Pick<LivePptxMcpServerOptions, "processToken" | "port" | "door" | "resolveCurrentSurface" | "onTaskUsage"> {
  /**
   * Finds the access behind a surface. With this option every client needs a capability; without it, a client that has
   * none works on the focused document.
   */
  readonly resolveSurfaceAccessToken?: (surface: SurfaceRef) => string | undefined;
}

/** Starts the server, or returns the one that is running. */
export async function startLiveMcp(host: SlidesHost, options: LiveMcpOptions): Promise<{ port: number; url: string }> {
  assertActive(host);
  host.processSecret ||= options.processToken;
  host.agentServer ??= await start(host, options);
  const { port, url } = host.agentServer;
  return { port, url };
}

async function start(host: SlidesHost, { resolveSurfaceAccessToken, ...options }: LiveMcpOptions) {
  const { openPptxCopy = (path) => openPptxCopyForMcp(host, path), switchPptxCopy } = options;
  const flush = (documentId: string) => patiently(() => flushDocumentDrafts(host, documentId));
  const authMode = resolveSurfaceAccessToken ? "capability" : "none";
  const beforeSave = async (documentId: string) => {
    // A client that saves repeats the request by itself, and may have little time left.
    await flushDocumentDrafts(host, documentId);
    // A conversation's agent saves at the end of each turn, so the file is checked for changes by others. Other clients
    // decide themselves when to overwrite a file.
    if (authMode === "capability") await assertUnchangedByOthers(host, documentId);
  };
  const door = options.door ?? (await openAgentsDoor({ ...options, resolveSurfaceAccessToken }));
  const server = await startLivePptxMcpServer({
    ...options,
    door,
    authMode,
    adapter: new LiveMcpSessionAdapter({ workspace: host.workspace, beforeSave, beforePage: flush }),
    resolveSourceAccessToken: (surface) =>
      surface ? resolveSurfaceAccessToken?.(surface) : focusedPptxAccessToken(host),
    openPptxCopy: openingWithSaveOrigin(host, openPptxCopy),
    switchPptxCopy: switchPptxCopy && switchingWithSaveOrigin(host, switchPptxCopy),
    onRequestActivity: (access, active) => noteAgentRequest(host, access, active),
    snapshotSlide: ({ documentId, slide }) => patiently(() => requestSlideSnapshot(host, documentId, slide)),
    onSessionLog: logSessionClose,
  });
  host.services.unshift({ key: "mcp", run: server.close });
  return server;
}

/**
 * Repeats a question to a page that may still be laying out a document. This takes longer than a person would be made
 * to wait.
 */
async function patiently<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  const isLate = (error: unknown) => error instanceof FlushTimeoutError || error instanceof SnapshotTimeoutError;
  try {
    return await ask().catch((error: unknown) => {
      if (!isLate(error)) throw error;
      return ask();
    });
  } catch (error) {
    if (!isLate(error)) throw error;
    throw new SlidesWorkspaceError("DOCUMENT_BUSY", BUSY, { cause: error });
  }
}

/**
 * Logs why a session was closed, since nothing else records that. The session's event stream is always open, so only
 * open calls count as interrupted.
 */
function logSessionClose(close: McpSessionCloseEvent): void {
  const { event, reason, sessionId = "-", capabilityFingerprint = "-", calls, active, idleMs } = close;
  const isCut = calls > 0 && reason !== "client-delete";
  appendLog(
    `[live-mcp] session ${event}: reason=${reason} session=${sessionId} capability=${capabilityFingerprint} calls=${calls}${isCut ? " (call cut)" : ""} active=${active} idleMs=${idleMs}`,
    isCut ? "WARN" : "INFO",
    "pptx-native",
  );
}

type Open = LeaseHost["openPptxCopy"];
type Switch = NonNullable<LeaseHost["switchPptxCopy"]>;

/** Remembers where an agent's working copy may be saved, and to which conversation it belongs. */
function openingWithSaveOrigin(host: SlidesHost, open: Open): Open {
  return async (path, context) => {
    const origin = await registerMcpSavePolicy(host, path, context);
    return bindMcpSaveOrigin(host, await open(path, context), origin);
  };
}

/** Like `openingWithSaveOrigin`, but for a switch. The origin is stored while the switch can still be refused. */
function switchingWithSaveOrigin(host: SlidesHost, switchTo: Switch): Switch {
  return async (path, context, hooks) => {
    const origin = await registerMcpSavePolicy(host, path, context);
    const prepare = async (candidate: OpenedCopyAccess) => hooks.prepare(bindMcpSaveOrigin(host, candidate, origin));
    return bindMcpSaveOrigin(host, await switchTo(path, context, { ...hooks, prepare }), origin);
  };
}

/** Makes the changes of an input file be saved to `output`, and never to the input. */
async function registerMcpSavePolicy(host: SlidesHost, workingPath: string, { workspaceRoot, threadId }: OpenContext) {
  const [workspacePath, path] = await Promise.all([realpath(workspaceRoot), realpath(workingPath)]);
  const sourceRole = (["input", "output"] as const).find((folder) => liesIn(join(workspacePath, folder), path));
  if (!sourceRole) return undefined;
  await host.savePolicy.registerSource(path, { workspacePath, sourceRole, threadId });
  return threadId ? { threadId, workspacePath } : undefined;
}

/**
 * Stores to which conversation a document's saves belong. Several threads may share a document, but none can replace
 * another one's origin.
 */
function bindMcpSaveOrigin({ workspace, saveOrigins }: SlidesHost, copy: OpenedCopyAccess, origin?: SaveOrigin) {
  if (!origin) return copy;
  const owner = workspace.saveOwnerActorId(copy.sourceAccessToken);
  const { threadId, workspacePath } = saveOrigins.get(owner) ?? origin;
  if (threadId !== origin.threadId || workspacePath !== origin.workspacePath) {
    throw new Error("PPTX保存授权与当前编辑会话不匹配");
  }
  saveOrigins.set(owner, origin);
  return copy;
}
