/** Whether the panel has a model of its own, and whether that answers. */
import type { AiSettings } from "../../../../pptx-runtime/contract/index.ts";
import { api, runtime } from "../../editor/index.ts";
import { explainFailure, transport } from "../run/transport.ts";
import { useAi } from "../store.ts";

/**
 * Finds out whether the panel has a model of its own. If not, it uses the conversation's, where there is a
 * conversation.
 */
export async function lookForOwnModel(): Promise<void> {
  if (!runtime.hasConversation) return;
  const { provider, providers } = await api.getAiSettings();
  useAi.setState({ usesConversationModel: !providers[provider].apiKey });
}

/**
 * Tells whether there is a model to ask, as far as that can be known. If there is none at all, the conversation asks
 * for a first one.
 */
export async function hasModel(): Promise<boolean> {
  await lookForOwnModel().catch(() => {});
  if (!useAi.getState().usesConversationModel) return true;
  const answer = await runtime.requestModel().catch(() => undefined);
  return !answer || answer.ok || answer.error !== undefined;
}

export function isSameModel(before: AiSettings, after: AiSettings): boolean {
  const [was, is] = [before.providers[before.provider], after.providers[after.provider]];
  const isSame = was.apiKey === is.apiKey && was.model === is.model && was.baseUrl === is.baseUrl;
  return before.provider === after.provider && isSame;
}

/** Tries the stored model with a request like the panel's, including a tool. Returns the reason if it fails. */
export function tryStoredModel(): Promise<string | undefined> {
  return new Promise((resolve) => {
    transport.stream(
      {
        system: "Answer with one word.",
        messages: [{ role: "user", text: "Don't use any tool. Just say OK." }],
        tools: [{ name: "read_slide", description: "Reads a slide.", inputSchema: { type: "object", properties: {} } }],
      },
      {
        onDelta() {},
        onToolCall() {},
        onDone: () => resolve(undefined),
        onError: (error) => resolve(explainFailure(error).error),
      },
    );
  });
}
