/** Converts the events of the agent loop to those of a reply. */
import type { AgentEvents, JsonObject } from "../../ai-core/index.ts";
import { compact, shortened } from "../../shared/index.ts";
import type { TurnConnectors } from "../connectors/index.ts";
import type { TurnSlides, TurnWorkbook } from "../office/index.ts";
import type { Reply } from "../threads/index.ts";

/** How many characters of a tool's input or output people are shown. The model gets everything. */
const DETAIL_LENGTH = 8000;

interface Surroundings {
  readonly reply: Reply;
  readonly connectors: TurnConnectors;
  /** The open documents, on which the editors' tools work. */
  readonly documents: readonly (TurnSlides | TurnWorkbook)[];
}

export function replyEvents(
  { reply, connectors, documents }: Surroundings,
  contextWindowSize: number | undefined,
): AgentEvents {
  const spent = { inputTokens: 0, outputTokens: 0 };
  let startedCall: object | undefined;
  // The text of a later request begins a new paragraph.
  const words = (type: "text" | "thinking", before: () => string | undefined) => (whole: string, piece: string) => {
    if (piece) reply.add({ type, content: whole === piece && before() ? `\n\n${piece}` : piece });
  };
  const onToolStart: AgentEvents["onToolStart"] = (call) => {
    startedCall = call;
    const title = connectors.titleOf(call.name);
    const document = documents.find(({ tools }) => tools.some(({ name }) => name === call.name))?.fileName;
    reply.add({ type: "tool_use", ...named(call), ...compact({ title, document }), detail: inputOf(call) });
  };
  return {
    onWaiting: () => reply.add({ type: "system_info", metadata: { wasBusy: true } }),
    onText: words("text", () => reply.message?.content),
    onThinking: words("thinking", () => reply.message?.thinking),
    onToolStart,
    onToolExecuted({ call, execution: { output, isError } }) {
      if (call !== startedCall) onToolStart(call);
      reply.add({
        type: "tool_result",
        ...named(call),
        detail: shortened(isError ? `Error: ${output}` : output, DETAIL_LENGTH),
      });
      reply.saveInPassing();
    },
    onUsage({ inputTokens, outputTokens }) {
      spent.inputTokens += inputTokens;
      spent.outputTokens += outputTokens;
      const usage = compact({ ...spent, contextUsedTokens: inputTokens + outputTokens, contextWindowSize });
      reply.add({ type: "system_info", metadata: { usage } });
    },
  };
}

/** A tool's input for people. The model's own summary comes first, since a long input is cut off. */
function inputOf({ input: { summary, ...input } }: { readonly input: JsonObject }): string {
  return shortened(JSON.stringify({ summary, ...input }), DETAIL_LENGTH);
}

function named({ id, name }: { id: string; name: string }): { toolCallId: string; toolName: string } {
  return { toolCallId: id, toolName: name || "unnamed" };
}
