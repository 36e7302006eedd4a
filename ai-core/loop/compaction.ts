/** Keeps a history within its budget while the recent conversation stays word for word. All of it works in place. */
import type { AgentMessage, AgentToolResult } from "../messages.ts";
import type { HistoryOptions } from "./contract.ts";
import { historySize, messageSize } from "./history-size.ts";
import { mechanicalDigest, summaryPair } from "./summaries.ts";

const COMPACT_MAX_BYTES = 256 * 1024;
const COMPACT_KEEP_RECENT_BYTES = 96 * 1024;
const MAX_HISTORY = 40;
const STALE_TOOL_KEEP_RECENT = 2;
const STALE_TOOL_OUTPUT_MAX = 1000;

/** Folds the old part into what `summarize` makes of it, or into a digest when that is nothing. */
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

/** Within a run nothing can be folded, so the long outputs of its earlier tools are cut. */
export function squashStaleToolOutputs(history: AgentMessage[], options: HistoryOptions): void {
  if (!isOverBudget(history, options)) return;
  const toolMessages = history.filter((message) => message.role === "tool");
  for (const message of toolMessages.slice(0, -STALE_TOOL_KEEP_RECENT)) {
    history[history.indexOf(message)] = { role: "tool", results: message.results.map(squashed) };
  }
}

/** Only between runs. What is left begins with a user message. */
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

/** The oldest user message from which the rest fits what may be kept, else the newest; 0 without any. */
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

function squashed({ images: _, ...result }: AgentToolResult): AgentToolResult {
  if (result.output.length <= STALE_TOOL_OUTPUT_MAX) return result;
  return { ...result, output: `${result.output.slice(0, STALE_TOOL_OUTPUT_MAX)}\n…(output truncated: too long)` };
}
