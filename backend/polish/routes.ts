/** Improves a request with the thread's model. The text is streamed to the page. */
import type { TokenUsage } from "../../ai-core/index.ts";
import { DEFAULT_AGENT_ID, type PolishEvent, type PolishRequest } from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import { agentById, findAgent } from "../agents/index.ts";
import type { Backend, Handlers } from "../base/index.ts";
import { explainFailure, modelFor, transportFor } from "../models/index.ts";
import { findTeam } from "../teams/index.ts";

/** How long requests are retried while a person is waiting. */
const PATIENCE_MS = 5000;

const POLISH = `A person is about to ask an office assistant for something. You reword their request so that the assistant does it well the first time. You never carry the request out, and never answer it.
Say what is wanted, for whom and in what form, as far as the request tells or plainly implies it. Keep every fact, name, number, date, quotation, address and file name as it stands, and add none. Where something is left open, leave it open: no placeholders, no questions, no invented wishes.
Keep the person's language and voice, and keep it short: a few sentences, or a list where there are several points. A request that is clear already stays nearly as it is.
Answer with the new wording alone: no heading, no quotation marks around it, no remark.`;

function polishInstruction({ prompt, purpose = [] }: PolishRequest): { system: string; text: string } {
  const system = purpose.length > 0 ? `${POLISH}\nThe request goes with: ${purpose.join(", ")}.` : POLISH;
  const text = prompt
    ? `<request>\n${prompt}\n</request>`
    : "They have not written anything yet. Write the request that somebody would most likely begin with, in Chinese, in one or two sentences, with a general subject that they can change.";
  return { system, text };
}

export const POLISH_ROUTES = {
  polishPrompt: (backend, { body }) =>
    new Response(polishing(backend, body), { headers: { "Content-Type": "application/x-ndjson" } }),
} satisfies Partial<Handlers>;

/** Streams the text. If the page stops reading, the connection to the model is closed. */
function polishing(backend: Backend, request: PolishRequest): ReadableStream<Uint8Array> {
  const { agentId = DEFAULT_AGENT_ID, model: preferredModel, accountRef: preferredModelAccountRef } = request;
  const agent = findAgent(backend, agentId) ?? agentById(backend, DEFAULT_AGENT_ID);
  const speaker = findTeam(backend, agent.id)?.leader.agent ?? agent;
  const model = modelFor(backend, { preferredModel, preferredModelAccountRef }, speaker);
  const { system, text } = polishInstruction(request);
  const startedAt = Date.now();
  let polished = "";
  let usage: TokenUsage | undefined;
  let running: { cancel(): void } | undefined;
  return new ReadableStream({
    start(page) {
      const tell = (event: PolishEvent) => page.enqueue(new TextEncoder().encode(`${JSON.stringify(event)}\n`));
      const fail = (code: string, message: string) => {
        tell({ type: "error", error: { code, message } });
        page.close();
      };
      tell({ type: "start", roleId: agent.id });
      const transport = transportFor(backend, model, { patienceMs: PATIENCE_MS });
      running = transport.stream(
        { system, messages: [{ role: "user", text }], tools: [] },
        {
          onDelta(piece) {
            polished += piece;
            tell({ type: "delta", text: piece });
          },
          onToolCall() {},
          onUsage(counted) {
            usage = counted;
          },
          onDone() {
            if (!polished.trim()) return fail("EMPTY_ANSWER", "模型没有给出润色结果，请重试。");
            tell({
              type: "complete",
              polishedPrompt: polished.trim(),
              roleId: agent.id,
              model: compact({ name: model?.name, accountRef: model?.accountRef }),
              ...(usage && { usage: { ...usage } }),
              timing: { durationMs: Date.now() - startedAt },
            });
            page.close();
          },
          onError(error) {
            const { error_code, error_msg } = explainFailure(error);
            fail(error_code ?? "MODEL_FAILED", error_msg ?? "润色失败，请重试。");
          },
        },
      );
    },
    cancel: () => running?.cancel(),
  });
}
