/**
 * Prepares a validated call for its tool: checks the lease, the document and the page, replays repeated calls, and
 * admits one at a time.
 */
import { isDeepStrictEqual } from "node:util";
import { getOrCreate } from "../../../shared/index.ts";
import { SlidesWorkspaceError } from "../../workspace/index.ts";
import type { LiveMcpSessionAdapter } from "../adapter/live-session-adapter.ts";
import { LiveMcpSessionError } from "../errors.ts";
import { currentMutationReceipt, withMutationReceipt } from "../mutation-receipt.ts";
import { asError, ToolRefusal, type ToolResult } from "./results.ts";
import { frameworkArgs, type Tool } from "./tool.ts";
import { ToolCall } from "./tool-call.ts";
import type { ToolSession } from "./tool-session.ts";

type Args = Record<string, unknown>;

const MAX_REPLAYS = 4096;

/** The bindings on which an exclusive tool is running, across all MCP sessions. */
const occupiedBindings = new WeakMap<LiveMcpSessionAdapter, Set<string>>();

export async function callTool(session: ToolSession, tool: Tool, args: Args): Promise<ToolResult> {
  const operation = () => admit(new ToolCall(session), tool, args);
  try {
    return await (session.invocation?.gate(operation, tool.name, args.expectedDocumentId) ?? operation());
  } catch (error) {
    return asError(error);
  }
}

/**
 * Checks a call. A repeated one is checked like the first before its result is replayed, so it is refused if its deck
 * or page no longer exists.
 */
async function admit(call: ToolCall, tool: Tool, args: Args): Promise<ToolResult> {
  // These tools have no receipt. Otherwise, the save before a failed switch would make the switch look successful.
  if (tool.kind === "session") return tool.run(args, call);

  const { expectedDocumentId, requestId, slideId, expectedSlideRevision } = frameworkArgs.parse(args);
  if (expectedDocumentId !== undefined && expectedDocumentId !== call.adapter.documentId(call.capability)) {
    const message = "Tool belongs to a different document; read the current deck before editing";
    throw new LiveMcpSessionError("DOCUMENT_BINDING_CHANGED", message);
  }
  const bound = tool.onPage && slideId ? await boundToPage(call, args, slideId, expectedSlideRevision) : args;
  const start = () => (tool.exclusive ? runExclusively(call, tool, bound) : run(call, tool, bound));
  return requestId === undefined ? start() : once(call, requestId, tool.name, args, start);
}

async function boundToPage(call: ToolCall, args: Args, slideId: string, slideRevision?: number): Promise<Args> {
  const { slideIndex, snapshot } = await call.bindToPage(slideId, slideRevision);
  if ((args.slideIndex ?? slideIndex) !== slideIndex) {
    throw new SlidesWorkspaceError("INVALID_REQUEST", "Explicit page index does not match the assigned slideId");
  }
  return { ...args, slideIndex, expectedRevision: snapshot.revision };
}

/** Runs a call once for each request id. Errors are replayed as well, so a new attempt needs a new id. */
function once(call: ToolCall, requestId: string, tool: string, args: Args, start: () => Promise<ToolResult>) {
  const { replays } = call.session;
  const key = JSON.stringify([call.adapter.requestScope(call.capability), requestId]);
  const first = getOrCreate(replays, key, () => ({ tool, args, result: start() }));
  const [oldest] = replays.keys();
  if (oldest !== undefined && replays.size > MAX_REPLAYS) replays.delete(oldest);
  if (first.tool === tool && isDeepStrictEqual(first.args, args)) return first.result;
  throw new ToolRefusal(
    `requestId already belongs to a different write (${first.tool}); an id only replays identical arguments. After STALE_REVISION or any argument change (including expectedRevision), retry with a new requestId.`,
  );
}

/** Runs an exclusive tool. A refusal comes before any await, so it is never stored for replay. */
function runExclusively(call: ToolCall, tool: Tool, args: Args): Promise<ToolResult> {
  const bindingId = call.adapter.requestScope(call.capability);
  const occupied = getOrCreate(occupiedBindings, call.adapter, () => new Set());
  if (occupied.has(bindingId)) {
    throw new ToolRefusal(
      "Shell preparation or AI run start is in progress for this document; retry after it completes.",
    );
  }
  occupied.add(bindingId);
  return run(call, tool, args).finally(() => occupied.delete(bindingId));
}

function run(call: ToolCall, tool: Tool, args: Args): Promise<ToolResult> {
  return withMutationReceipt(async () => {
    try {
      return await tool.run(args, call);
    } catch (error) {
      return asError(error, currentMutationReceipt());
    }
  });
}
