/** Summaries that replace the older part of a history. */
import type { AgentMessage } from "../messages.ts";
import { truncatedAtWords } from "../text-size.ts";
import { askModel } from "./ask-model.ts";
import type { AgentEvents, AgentTransport } from "./contract.ts";

const SUMMARIZE_TOOL_OUTPUT_MAX = 2000;
const SUMMARIZE_TIMEOUT_MS = 30_000;
const DIGEST_LINE_MAX = 200;
const DIGEST_MAX = 4000;

const COMPACT_SUMMARY_PREFIX = "[Summary of earlier conversation";
const COMPACT_SUMMARY_HEADER = `${COMPACT_SUMMARY_PREFIX} (auto-compacted)]`;
const COMPACT_SUMMARY_ACK = "Understood, continuing from the progress so far.";

const SUMMARIZE_SYSTEM = `You compress an editing conversation. Later requests continue from your summary alone.
Keep: what the user wants and has instructed; the edits already made, down to the file, page and element; the facts and figures that matter; what is still open.
Drop: small talk, the particulars of tool calls, abandoned attempts.
Figures carry their origin. Those given by the user or returned by a tool (a web search, for instance) keep their source. Mark those that the assistant stated without a source "(unverified)", so that nobody takes them as established.
Write bullet points, 400 words at most, in the language of the conversation, and nothing but the summary.`;

export function summaryPair(summary: string): AgentMessage[] {
  return [
    { role: "user", text: `${COMPACT_SUMMARY_HEADER}\n${summary}` },
    { role: "assistant", text: COMPACT_SUMMARY_ACK },
  ];
}

/**
 * The summary, or an empty text if the request fails, is stopped or takes too long. An incomplete summary would lose
 * the rest.
 */
export async function summarizeViaLlm(
  transport: AgentTransport,
  folded: readonly AgentMessage[],
  signal: AbortSignal,
  { onUsage }: Pick<AgentEvents, "onUsage">,
): Promise<string> {
  const order: AgentMessage = { role: "user", text: "Compress the conversation above as instructed." };
  const request = { system: SUMMARIZE_SYSTEM, messages: [...folded.map(abridged), order], tools: [] };
  const deadline = new AbortController();
  const timer = setTimeout(() => deadline.abort(), SUMMARIZE_TIMEOUT_MS);
  const stopped = AbortSignal.any([signal, deadline.signal]);
  const { text, error } = await askModel(transport, request, stopped, { onUsage });
  clearTimeout(timer);
  return error === undefined && !stopped.aborted ? text.trim() : "";
}

export function mechanicalDigest(folded: readonly AgentMessage[]): string {
  return truncatedAtWords(folded.flatMap(digestLines).join("\n"), DIGEST_MAX) || "(earlier conversation omitted)";
}

function digestLines(message: AgentMessage): string[] {
  if (message.role === "tool") return [];
  const text = truncatedAtWords(message.text, DIGEST_LINE_MAX);
  if (message.role === "user") return text.startsWith(COMPACT_SUMMARY_PREFIX) ? [] : [`- User: ${text}`];
  return text && !message.toolCalls?.length ? [`  Reply: ${text}`] : [];
}

function abridged(message: AgentMessage): AgentMessage {
  if (message.role === "assistant") return message;
  if (message.role === "user") return { role: "user", text: message.text };
  const results = message.results.map(({ images: _, output, ...result }) => ({
    ...result,
    output: truncatedAtWords(output, SUMMARIZE_TOOL_OUTPUT_MAX),
  }));
  return { role: "tool", results };
}
