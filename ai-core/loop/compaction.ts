/**
 * Keeps the history within its size limit. The latest messages stay unchanged. All functions change the history in
 * place.
 */
import type { AgentMessage, AgentToolCall, AgentToolResult, AssistantMessage } from "../messages.ts";
import { abbreviated, beginningOf, truncatedAtWords } from "../text-size.ts";
import type { HistoryOptions } from "./contract.ts";
import { historySize, messageSize } from "./history-size.ts";
import { mechanicalDigest, summaryPair } from "./summaries.ts";

const COMPACT_MAX_BYTES = 256 * 1024;
const COMPACT_KEEP_RECENT_BYTES = 96 * 1024;
const MAX_HISTORY = 40;
const STALE_TOOL_KEEP_RECENT = 2;
const STALE_TOOL_OUTPUT_MAX = 1000;
const FOREWARNING =
  "(What your tools have returned so far will soon be cut to its beginnings. First write down what matters of it for the task. To see a text again, repeat its call.)";
const CUT_OFF = "(This is cut off here: it is longer than you can keep in mind. Call again for less at once.)";

/** Replaces the older part by the result of `summarize`, or by a list of its beginnings if there is none. */
export async function maybeCompact(
  history: AgentMessage[],
  options: HistoryOptions,
  summarize: (folded: readonly AgentMessage[]) => Promise<string>,
): Promise<void> {
  const folded = oldPart(history, options);
  const { disableLlmSummary } = options.compaction || {};
  fold(history, folded, folded.length > 0 && !disableLlmSummary ? await summarize(folded) : "");
}

export function compactMechanically(history: AgentMessage[], options: HistoryOptions): void {
  fold(history, oldPart(history, options), "");
}

/** Shortens the long outputs of earlier tools. Within a run, the older part can't be replaced by a summary. */
export function squashStaleToolOutputs(history: AgentMessage[], options: HistoryOptions): void {
  if (!isOverBudget(history, options)) return;
  const toolMessages = history.filter((message) => message.role === "tool");
  for (const message of toolMessages.slice(0, -STALE_TOOL_KEEP_RECENT)) {
    history[history.indexOf(message)] = {
      role: "tool",
      results: message.results.map((one) => squashed(one, STALE_TOOL_OUTPUT_MAX)),
    };
  }
}

/**
 * Adds the calls of an answer and their results. If another step like this one would make the history too long, the
 * results get a note. So the model can write down what it needs before the outputs of earlier tools are shortened.
 */
export function addToolStep(
  history: AgentMessage[],
  options: HistoryOptions,
  calls: AssistantMessage,
  results: AgentToolResult[],
): void {
  const stepWith = (told: AgentToolResult[]): AgentMessage[] => [calls, { role: "tool", results: told }];
  const noted = stepWith(
    results.map((result, at) =>
      at === results.length - 1 ? { ...result, output: `${result.output}\n${FOREWARNING}` } : result,
    ),
  );
  const { forewarns } = options.compaction || {};
  const isLong = results.some(({ output }) => output.length > STALE_TOOL_OUTPUT_MAX);
  const isNearLimit = forewarns && isLong && isOverBudget([...history, ...noted, ...noted], options);
  // Both messages are added together, so that the history never has a call without a result.
  history.push(...(isNearLimit ? noted : stepWith(results)));
}

/**
 * The lengths to which older messages are shortened, step by step. The model's own texts are shortened less, since they
 * often summarise what it has read.
 */
const CONDENSED = [
  { tools: STALE_TOOL_OUTPUT_MAX, words: Number.POSITIVE_INFINITY },
  { tools: 100, words: Number.POSITIVE_INFINITY },
  { tools: 100, words: 1000 },
  { tools: 100, words: 100 },
];

/**
 * Shortens the history for a model whose context is full, beginning with the oldest messages. The last question is kept
 * as it is, and the last outputs of tools are only shortened if nothing else is left.
 */
export function condenseHistory(history: AgentMessage[], options: HistoryOptions, maxBytes: number): void {
  let excess = historySize(history, options) - maxBytes;
  const asked = history.findLast(({ role }) => role === "user");
  // Messages that the person has added meanwhile come after the newest message of the model.
  const newest = history.findLast(({ role }) => role !== "user");
  const answered = newest?.role === "tool" ? newest : undefined;
  for (const lengths of CONDENSED) {
    for (const [index, message] of history.entries()) {
      if (excess <= 0) return;
      if (message === asked || message === answered) continue;
      const shorter = condensed(message, lengths);
      excess -= messageSize(message, options) - messageSize(shorter, options);
      history[index] = shorter;
    }
  }
  // Even shortened messages add up, so the oldest ones are removed until the rest fits.
  for (let index = 0; excess > 0 && index < history.length - 1; ) {
    const step = history.slice(index, index + 2);
    if (step[1]?.role !== "tool" || step[1] === answered) index++;
    else excess -= historySize(history.splice(index, step.length), options);
  }
  if (excess <= 0 || !answered) return;
  const share = Math.max(0, messageSize(answered, options) - excess) / answered.results.length;
  const results = answered.results.map((result) => ({ ...result, output: fittingOutput(result.output, share) }));
  history[history.indexOf(answered)] = { role: "tool", results };
}

/** The beginning of a tool's output, as far as it fits. */
export function fittingOutput(output: string, maxBytes: number): string {
  const piece = beginningOf(output, maxBytes);
  return piece.length < output.length ? `${truncatedAtWords(output, piece.length)}\n${CUT_OFF}` : output;
}

/**
 * Removes old messages. This is only possible between runs. The remaining history begins with a message of the person.
 */
export function trimHistory(history: AgentMessage[], { maxHistory = MAX_HISTORY }: HistoryOptions): void {
  const excess = history.length - maxHistory;
  if (excess <= 0) return;
  const first = history.findIndex(({ role }, index) => index >= excess && role === "user");
  if (first > 0) history.splice(0, first);
}

function isOverBudget(history: readonly AgentMessage[], options: HistoryOptions): boolean {
  const { compaction = {} } = options;
  return compaction !== false && historySize(history, options) > (compaction.maxBytes ?? COMPACT_MAX_BYTES);
}

function oldPart(history: readonly AgentMessage[], options: HistoryOptions): AgentMessage[] {
  return isOverBudget(history, options) ? history.slice(0, findCompactCut(history, options)) : [];
}

/** The oldest message of the person from which the rest fits the limit, or else the newest one. 0 if there is none. */
function findCompactCut(history: readonly AgentMessage[], options: HistoryOptions): number {
  const { keepRecentBytes = COMPACT_KEEP_RECENT_BYTES } = options.compaction || {};
  let cut: number | undefined;
  let size = 0;
  for (const [index, message] of [...history.entries()].reverse()) {
    size += messageSize(message, options);
    if (size > keepRecentBytes && cut !== undefined) break;
    if (message.role === "user") cut = index;
  }
  return cut ?? 0;
}

function fold(history: AgentMessage[], folded: readonly AgentMessage[], summary: string): void {
  if (folded.length > 0) history.splice(0, folded.length, ...summaryPair(summary || mechanicalDigest(folded)));
}

function condensed(message: AgentMessage, { tools, words }: (typeof CONDENSED)[number]): AgentMessage {
  if (message.role === "tool") return { role: "tool", results: message.results.map((one) => squashed(one, tools)) };
  const text = abbreviated(message.text, words);
  if (message.role === "user") return { role: "user", text };
  const { toolCalls, thoughts: _, ...said } = message;
  return { ...said, text, ...(toolCalls && { toolCalls: toolCalls.map((call) => withShortInput(call, tools)) }) };
}

function withShortInput(call: AgentToolCall, length: number): AgentToolCall {
  const shorten = (_: string, value: unknown) => (typeof value === "string" ? abbreviated(value, length) : value);
  return { ...call, input: JSON.parse(JSON.stringify(call.input, shorten)) };
}

function squashed({ images: _, ...result }: AgentToolResult, length: number): AgentToolResult {
  if (result.output.length <= length) return result;
  return { ...result, output: `${truncatedAtWords(result.output, length)}\n…(output truncated: too long)` };
}
