/** A run: the model is asked and its tools are called, until it answers without calling any. */
import { compact, errorMessage, pause } from "../../shared/index.ts";
import {
  type AgentMessage,
  type AssistantMessage,
  EMPTY_STREAM_MARK,
  OUTPUT_LIMIT_REACHED,
  type UserMessage,
} from "../messages.ts";
import { sanitizeAgentPayload } from "../redaction/payloads.ts";
import { type Answer, askModel } from "./ask-model.ts";
import { addToolStep, condenseHistory, maybeCompact, squashStaleToolOutputs, trimHistory } from "./compaction.ts";
import type { Instruction, RunResult } from "./contract.ts";
import {
  historyOptions,
  learnContext,
  makeRoom,
  roomForHistory,
  withContextNamed,
  withoutFalseCutReport,
} from "./model-room.ts";
import type { Run } from "./run-state.ts";
import { summarizeViaLlm } from "./summaries.ts";
import { runToolCalls } from "./tool-turn.ts";

/** The text in the history for an answer without text, which providers would refuse. */
export const COMPLETED_VIA_TOOLS_TEXT = "(completed tool actions; no text reply)";

const MAX_TURNS = 8;
const MAX_INPUT_PARSE_RETRIES = 3;
const MAX_CONTEXT_REFUSALS = 6;
const EMPTY_STREAM_RETRY_DELAYS_MS = [1000, 3000];

const TURN_LIMIT_NOTE =
  "[System] The tool-call turn limit for this request has been reached. Do not call any more tools. Answer from what you have gathered; if the task is unfinished, say briefly what is done and what remains.";
const FAILED_RUN_NOTE = "(the request failed here, before the answer was complete)";
const SAID_NOTHING = `The model ended without an answer ${EMPTY_STREAM_MARK}`;
const UNUSABLE_INPUT = `Tool input was unusable (unparseable or truncated) ${MAX_INPUT_PARSE_RETRIES} times in a row; retries stopped, please send the request again`;

interface Failure {
  readonly error: string;
  /** The text that the failed request had received. */
  readonly text?: string;
}

export type RunOutcome = RunResult | Failure;

export async function performRun<Snapshot>(run: Run<Snapshot>, instruction: Instruction): Promise<RunOutcome> {
  const { history, options, signal } = run;
  const { skill, transport, formatUserMessage = withContext } = options;
  // The context is built now, while the document is as the person saw it.
  const text = formatUserMessage(instruction.text, skill.buildContext?.() ?? "");
  forgetThoughts(history);
  run.givenContext = await options.contextTokens?.(signal).catch(() => undefined);
  run.contextTokens = run.givenContext;
  await maybeCompact(history, historyOptions(run), (folded) => {
    const room = roomForHistory(run);
    const old = [...folded];
    if (room !== undefined) condenseHistory(old, options, room);
    return summarizeViaLlm(transport, old, signal, progressOf(run));
  });
  if (signal.aborted) return { text: "", cancelled: true, turnLimit: false };

  while (history.at(-1)?.role === "user") history.pop();
  trimHistory(history, options);
  const before = [...history];
  history.push(userMessage({ ...instruction, text }));
  const outcome = await converse(run).catch((error): Failure => ({ error: errorMessage(error) }));
  if ("error" in outcome) {
    if (options.keepFailedRuns)
      history.push({ role: "assistant", text: withContext(outcome.text ?? "", FAILED_RUN_NOTE) });
    else history.splice(0, history.length, ...before);
  }
  return outcome;
}

/**
 * Removes thoughts from the history. Providers only need them within a run, and the next run may have another model or
 * key.
 */
function forgetThoughts(history: AgentMessage[]): void {
  for (const [index, message] of history.entries()) {
    if (message.role !== "assistant") continue;
    const { thoughts: _, toolCalls, ...said } = message;
    const calls = toolCalls?.map(({ signature: _, ...call }) => call);
    history[index] = { ...said, ...(calls && { toolCalls: calls }) };
  }
}

async function converse<Snapshot>(run: Run<Snapshot>): Promise<RunOutcome> {
  const { history, options, signal } = run;
  const { skill, maxTurns = MAX_TURNS } = options;
  const followUps = () => (options.takeFollowUps?.() ?? []).map(userMessage);
  let turns = 0;
  let turnLimit = false;
  let verifyRetryUsed = false;

  for (;;) {
    skill.beforeRequest?.();
    const answer = await askPatiently(run, turnLimit);
    const { text, error, toolCalls } = answer;
    if (error !== undefined) return { error, text };
    const mustEnd = signal.aborted || turnLimit;

    if (mustEnd || toolCalls.length === 0) {
      history.push({ role: "assistant", text: text || COMPLETED_VIA_TOOLS_TEXT });
      if (mustEnd) return resultOf(answer, signal.aborted, turnLimit);
      const correction = text && !verifyRetryUsed && skill.verifyResponse?.(text, [...run.executedCalls]);
      if (correction) {
        verifyRetryUsed = true;
        history.push({ role: "user", text: correction });
        continue;
      }
      const added = followUps();
      if (added.length === 0) return resultOf(answer, false, false);
      history.push(...added);
    } else {
      const results = await runToolCalls(run, toolCalls);
      addToolStep(history, historyOptions(run), callingMessage(answer), results);
      if (signal.aborted) return { text, cancelled: true, turnLimit: false };
      if (run.inputParseFails >= MAX_INPUT_PARSE_RETRIES) return { error: UNUSABLE_INPUT };
      turnLimit = ++turns >= maxTurns;
      history.push(...(turnLimit ? [userMessage({ text: TURN_LIMIT_NOTE })] : followUps()));
      squashStaleToolOutputs(history, historyOptions(run));
    }
    run.events.onTurnEnd?.();
  }
}

/** Repeats the request if the answer is empty, or if it was refused because the history is too long. */
async function askPatiently<Snapshot>(run: Run<Snapshot>, withoutTools: boolean): Promise<Answer> {
  const { skill, transport, systemSuffix } = run.options;
  for (let retries = 0, refusals = 0; ; ) {
    const error = makeRoom(run);
    if (error !== undefined) return { text: "", toolCalls: [], thoughts: [], error };
    const request = {
      system: skill.systemPrompt + (systemSuffix?.() ?? ""),
      messages: [...run.history],
      tools: withoutTools ? [] : [...skill.tools],
    };
    const answer = withoutFalseCutReport(run, await askModel(transport, request, run.signal, progressOf(run)));
    if (learnContext(run, answer) && refusals++ < MAX_CONTEXT_REFUSALS) continue;
    const delay = EMPTY_STREAM_RETRY_DELAYS_MS[retries++];
    if (!isEmpty(run, answer)) return withContextNamed(run, answer);
    if (delay === undefined) return { ...answer, error: answer.error ?? SAID_NOTHING };
    await pause(delay, run.signal);
  }
}

/** Some models end without any text. After its tools, a model may have nothing to add. */
function isEmpty<Snapshot>({ signal, executedCalls }: Run<Snapshot>, answer: Answer): boolean {
  const { text, toolCalls, error, stopReason } = answer;
  if (signal.aborted || text.trim() || toolCalls.length > 0) return false;
  if (error !== undefined) return error.includes(EMPTY_STREAM_MARK);
  return executedCalls.length === 0 && stopReason !== OUTPUT_LIMIT_REACHED;
}

function progressOf<Snapshot>(run: Run<Snapshot>): Parameters<typeof askModel>[3] {
  return {
    onWaiting: () => run.events.onWaiting?.(),
    onText: (...text) => run.events.onText?.(...text),
    onThinking: (...text) => run.events.onThinking?.(...text),
    onUsage: (usage) => run.events.onUsage?.(usage),
  };
}

function withContext(text: string, context: string): string {
  return [text, context].filter(Boolean).join("\n\n");
}

function userMessage({ text, images }: Instruction): UserMessage {
  return { role: "user", text: sanitizeAgentPayload(text), ...(images?.length && { images }) };
}

function callingMessage({ text, toolCalls, thoughts }: Answer): AssistantMessage {
  const calls = toolCalls.map(({ id, name, input, signature }) => compact({ id, name, input, signature }));
  return { role: "assistant", text, toolCalls: calls, ...(thoughts.length > 0 && { thoughts }) };
}

function resultOf({ text, stopReason }: Answer, cancelled: boolean, turnLimit: boolean): RunResult {
  return { text, cancelled, turnLimit, ...(stopReason === OUTPUT_LIMIT_REACHED && !cancelled && { truncated: true }) };
}
