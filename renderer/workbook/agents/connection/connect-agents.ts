/** Connects the tools of the view to the host, which forwards the requests of agents. */
import { z } from "zod";
import { errorMessage, isOneOf, isRecord, shortened } from "../../../../shared/index.ts";
import {
  type ResyncedWorkbook,
  type WorkbookBridge,
  type WorkbookFile,
  XLSX_HOST_REQUESTS,
  type XlsxAgentHandshake,
  type XlsxAgentReplyEnvelope,
  type XlsxAgentRequestEnvelope,
  type XlsxHostRequest,
} from "../../../../shared/workbook/index.ts";
import { settleLastEntry } from "../../reading/index.ts";
import { keepUnit } from "../../view/index.ts";
import { createToolHost } from "../create-tool-host.ts";
import type { PlanSurface } from "../propose.ts";
import { openedFile } from "../reading/access.ts";
import type { PlanOutcome, XlsxToolHost } from "../tool-host.ts";
import { type AgentQueue, CELLS_MOVED, createAgentQueue } from "./agent-queue.ts";
import { XlsxBridgeState } from "./bridge-state.ts";
import { onCellsMoved } from "./cell-moves.ts";
import { watchCorrections } from "./corrections.ts";
import { watchSheets } from "./known-sheets.ts";
import { parseRecoveryArtifact } from "./recovery-artifact.ts";
import { recalledSchema } from "./remembered-cells.ts";
import { callReadTool, isReadTool } from "./tool-calls.ts";

interface AgentSurface extends PlanSurface {
  /** Shows the file as if it had been opened here. False when it could not be. */
  bindWorkbook(file: WorkbookFile): Promise<boolean>;
}

type AgentRelay = Pick<
  WorkbookBridge,
  | "onAgentRequest"
  | "replyAgentRequest"
  | "onAgentHandshake"
  | "notifyAgentReady"
  | "onAgentInvalidated"
  | "onWorkbookResynced"
  | "onAgentResyncFailed"
>;

interface AgentConnection {
  readonly tools: XlsxToolHost;
  readonly state: XlsxBridgeState;
  dispose(): void;
}

type Answer = Pick<XlsxAgentReplyEnvelope, "ok" | "result" | "error" | "tellsChanges">;

const failed = (code: string, message: string): Answer => ({ ok: false, error: { code, message: message || code } });

const MAX_SUMMARY = 4_000;

function planAnswer(outcome: PlanOutcome): Answer {
  if (!outcome.ok) {
    const { code, message, partiallyApplied } = outcome;
    return { ...failed(code, message), ...(partiallyApplied && { result: { partiallyApplied } }) };
  }
  const { created, warnings } = outcome;
  // The agent knows its own plan. A short summary is enough to show that it was carried out.
  const changes = shortened(outcome.changes, MAX_SUMMARY);
  return {
    ok: true,
    result: { applied: changes, ...(created.length > 0 && { created }), ...(warnings.length > 0 && { warnings }) },
  };
}

/** Tells the agent which of its plans the person has undone, so that it doesn't build on them. */
function withUndone(answer: Answer, undone: readonly string[]): Answer {
  if (undone.length === 0) return answer;
  const undoneByPerson = `The person has undone these edits of yours: ${undone.join("; ")}`;
  const { result } = answer;
  return { ...answer, result: isRecord(result) ? { undoneByPerson, ...result } : `${undoneByPerson}\n${result}` };
}

/** Adds news of what the person has changed, also to a failed call: the change may be why it failed. */
function withNews(answer: Answer, news: string | undefined): Answer {
  if (news === undefined) return answer;
  const { result, error } = answer;
  if (error) return { ...answer, error: { ...error, message: `${error.message}\n${news}` } };
  return { ...answer, result: isRecord(result) ? { news, ...result } : `${news}\n${result}` };
}

export function connectAgents(surface: AgentSurface, relay: AgentRelay): AgentConnection {
  const queue: AgentQueue = createAgentQueue(surface, (capability) => capability === state.capability);
  const tools = createToolHost(surface, queue);
  const corrections = watchCorrections(surface, queue.hasMade);
  const sheets = watchSheets(surface);
  /** A workbook that was sent before its handshake. It is opened after that. */
  let resynced: ResyncedWorkbook | undefined;

  /** Keeps the workbook as it is, edits included, and only reads its file through another session from now on. */
  async function bindToSession(): Promise<void> {
    const file = resynced;
    if (!file) return;
    const shown = openedFile(surface);
    if (shown?.file.sha256 === file.sha256) {
      // The workbook stays in the grid, where its sheets may have other ids than in the file.
      const before = shown.file;
      shown.file = { ...before, sessionId: file.sessionId };
      keepUnit(shown.file, before);
      shown.generation++;
    } else if (shown || !(await surface.bindWorkbook(file))) throw new Error("XLSX_RESYNC_FAILED");
    if (resynced === file) resynced = undefined;
  }

  const state: XlsxBridgeState = new XlsxBridgeState({
    agentQueue: queue,
    liveRevision: () => queue.revision,
    replayJournal: bindToSession,
  });

  async function greet(handshake: XlsxAgentHandshake): Promise<void> {
    const { workbookSessionId, rendererEpoch, revision, capability } = handshake;
    if (resynced && state.pendingResync?.rendererEpoch !== rendererEpoch)
      state.applyResync({ workbookSessionId, rendererEpoch, sidecarSessionId: resynced.sessionId });
    const { identity } = state;
    state.setIdentity({ workbookSessionId, rendererEpoch });
    if (state.identity !== identity) queue.startAt(revision);
    if (state.capability !== capability) state.setCapability(capability);
    await state.recoveryReady;
    // If a workbook couldn't be restored, agents must not continue with it.
    if (state.degraded || state.capability !== capability) return;
    await relay.notifyAgentReady(handshake);
  }

  /**
   * Requests wait until the file is loaded and computed. Before that, totals may be outdated, and rules and filters are
   * missing.
   */
  async function untilFileIsThere(): Promise<void> {
    const [grid, lazy] = [surface.view.gridRef.current, openedFile(surface)];
    if (grid && lazy?.formulaMode && !lazy.flags.preloadComplete) await settleLastEntry(grid, lazy);
  }

  async function answer({ tool, input, revision }: XlsxAgentRequestEnvelope): Promise<Answer> {
    await untilFileIsThere();
    // After cells have moved, the answer to a read contains their new addresses, so no notice is needed.
    let tellsChanges = movesKnown < moves;
    const noteNews = () => {
      tellsChanges = true;
    };
    if (tool === "propose_operations") {
      if (movesKnown < moves) return failed("XLSX_REVISION_STALE", CELLS_MOVED);
      if (!isRecord(input) || !Array.isArray(input.operations))
        return failed("XLSX_OPERATIONS_INVALID", "operations must be a list");
      const { operations, summary, capability } = input;
      const refusal = async (plan: Parameters<typeof corrections.refusal>[0]) => {
        const reason = await corrections.refusal(plan);
        if (reason !== undefined) noteNews();
        return reason;
      };
      const plan = { operations, summary: String(summary ?? ""), expectedRevision: revision, refusal };
      const outcome = await queue.enqueueXlsxPlan({ ...plan, capability: String(capability ?? "") });
      return { ...planAnswer(outcome), tellsChanges };
    }
    if (!isReadTool(tool)) return failed("XLSX_TOOL_UNKNOWN", `The workbook has no tool named ${tool}.`);
    const result = await callReadTool(corrections.knowing(tools, noteNews), tool, input);
    return { ok: true, result, tellsChanges };
  }

  async function answerHost(tool: XlsxHostRequest, input: unknown): Promise<Answer> {
    if (tool === "describe_view") return { ok: true, result: tools.getActiveSheetInfo() };
    if (tool === "recall") {
      const recalled = recalledSchema.parse(input);
      corrections.recall(recalled);
      if (recalled.isCertain) sheets.recall(Object.keys(recalled.known));
    }
    // An agent that doesn't know of moved cells yet has to keep what was remembered before they moved.
    const known = tool === "remember" && movesKnown === moves ? await corrections.remember() : undefined;
    return { ok: true, result: { known } };
  }

  /**
   * Counts the moves of cells, and those that agents know of. In between, an agent's addresses may mean other cells.
   */
  let [moves, movesKnown] = [0, 0];
  const runtime = surface.view.gridRef.current;
  const watch =
    runtime &&
    onCellsMoved(runtime, () => {
      moves++;
    });

  async function serve(request: XlsxAgentRequestEnvelope): Promise<void> {
    const { requestId, workbookSessionId, rendererEpoch, tool, input } = request;
    const isHosts = isOneOf(tool, XLSX_HOST_REQUESTS);
    const startRevision = queue.revision;
    const movesBefore = moves;
    const { identity } = state;
    const isMeant =
      identity?.workbookSessionId === workbookSessionId && identity.rendererEpoch === rendererEpoch && !state.degraded;
    const news = isMeant && !isHosts ? sheets.tellChanged() : undefined;
    const answered = isMeant
      ? await (isHosts ? answerHost(tool, input) : answer(request)).catch((error: unknown) =>
          failed("XLSX_READ_FAILED", error instanceof z.ZodError ? z.prettifyError(error) : errorMessage(error)),
        )
      : failed("XLSX_IDENTITY_STALE", "The workbook was opened anew since this request was made.");
    const said = withNews(answered.ok && !isHosts ? withUndone(answered, queue.takenBack()) : answered, news);
    const isPlan = tool === "propose_operations";
    // After a read the agent knows the addresses from before it, and after its own plan the present ones.
    if (said.ok && !isHosts) movesKnown = Math.max(movesKnown, isPlan ? moves : movesBefore);
    else if (isPlan && said.result !== undefined) movesKnown = moves;
    const endRevision = isPlan ? queue.revision : startRevision;
    const reply = { requestId, workbookSessionId, rendererEpoch, startRevision, endRevision, ...said };
    await relay.replyAgentRequest(reply);
  }

  const report = (what: string) => (error: unknown) => console.warn(`[xlsx] ${what} failed`, error);
  const subscriptions = [
    relay.onAgentRequest((request) => void serve(request).catch(report("agent reply"))),
    relay.onWorkbookResynced((workbook) => {
      resynced = workbook;
      const artifact = parseRecoveryArtifact(workbook);
      if (artifact.writes.length > 0) state.setRecovery(artifact);
    }),
    // After a crash, the workbook is sent before its handshake.
    relay.onAgentHandshake((handshake) => void greet(handshake).catch(report("agent handshake"))),
    relay.onAgentInvalidated(() => {
      state.degraded = true;
    }),
    relay.onAgentResyncFailed(() => {
      state.degraded = true;
      state.resyncFailed = true;
    }),
  ];
  return {
    tools,
    state,
    dispose() {
      for (const unsubscribe of subscriptions) unsubscribe();
      watch?.dispose();
      corrections.dispose();
      sheets.dispose();
      state.dispose();
    },
  };
}
