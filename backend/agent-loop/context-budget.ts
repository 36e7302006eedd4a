/** How much of a thread an expert is sent. The thread keeps all of it, for the others who answer there. */
import type { AgentMessage, AgentTransport, ModelRequest } from "../../ai-core/index.ts";
import type { ContextBudget } from "../../shared/conversation/index.ts";

const BYTES_PER_TOKEN = 3;

/** An estimate. Pictures cost little, however large their files are. */
function tokensOf(content: unknown): number {
  const text = JSON.stringify(content, (key, value) => (key === "images" ? undefined : value));
  return Math.ceil(Buffer.byteLength(text) / BYTES_PER_TOKEN);
}

function shortened(message: AgentMessage, length: number): AgentMessage {
  const cut = (text: string) => (text.length > length ? `${text.slice(0, length)}…` : text);
  return message.role === "tool"
    ? { ...message, results: message.results.map((result) => ({ ...result, output: cut(result.output) })) }
    : { ...message, text: cut(message.text) };
}

/** The question at hand goes whole, with all that was done about it, and before it as many exchanges as fit. */
function fitted({ messages, ...frame }: ModelRequest, budget: ContextBudget): AgentMessage[] {
  const start = 1 + messages.findLastIndex((message) => message.role === "assistant" && !message.toolCalls?.length);
  const current = messages.slice(start);
  const earlier = messages.slice(0, start).map((message) => shortened(message, budget.maxContentLengthPerMsg));
  let room = Math.min(budget.maxContextTokens, budget.maxPromptTokens - tokensOf({ ...frame, current }));
  let from = start;
  for (const [at, message] of [...earlier.entries()].reverse()) {
    room -= tokensOf(message);
    if (room < 0 || start - at > budget.maxMessages) break;
    if (message.role === "user") from = at;
  }
  return [...earlier.slice(from), ...current];
}

export function withinBudget(transport: AgentTransport, budget: ContextBudget | undefined): AgentTransport {
  if (!budget) return transport;
  return {
    stream: (request, callbacks) => transport.stream({ ...request, messages: fitted(request, budget) }, callbacks),
  };
}
