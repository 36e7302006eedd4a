/** The editor's AI requests that the conversation carries out. */
import { z } from "zod";
import {
  aiPresetRequestSchema,
  type RelayAnswer,
  SLIDES_CHANNELS,
  type SlidesPageRuntime,
} from "../../../pptx-runtime/contract/index.ts";
import { compact } from "../../../shared/index.ts";
import { requireCurrentDocumentBinding } from "../link/binding.ts";
import { getRuntimeBootstrap } from "../link/bootstrap.ts";
import type { Binding, Bridge } from "../link/state.ts";
import { checked } from "./checks.ts";

const relayAnswer = z.object({ ok: z.boolean(), error: z.string().optional() });

export function createRelays(
  bridge: Bridge,
): Pick<
  SlidesPageRuntime,
  "requestFactCheck" | "requestSelectionEdit" | "requestAiPreset" | "requestAssistant" | "requestModel"
> {
  /** Unconfirmed requests by channel. Repeating one uses the same id, so that it is only carried out once. */
  const unconfirmed = new Map<string, { binding: Binding; instruction?: string; requestId: string }>();

  async function currentBinding(): Promise<Binding> {
    await getRuntimeBootstrap(bridge);
    return requireCurrentDocumentBinding(bridge);
  }

  async function send(channel: string, { identity }: Binding, fields: object): Promise<RelayAnswer | undefined> {
    const answer = await bridge.line.invoke(channel, { ...identity, viewEpoch: bridge.stamp.viewEpoch, ...fields });
    return relayAnswer.safeParse(answer).data;
  }

  async function relay(channel: string, instruction?: string): Promise<RelayAnswer> {
    await getRuntimeBootstrap(bridge);
    const { binding } = bridge;
    if (!binding) return { ok: false, error: "请等待文稿加载完成" };
    const earlier = unconfirmed.get(channel);
    const isRepeat = earlier?.binding === binding && earlier.instruction === instruction;
    const request = isRepeat ? earlier : { binding, instruction, requestId: crypto.randomUUID() };
    unconfirmed.set(channel, request);
    const answer = await send(channel, binding, compact({ requestId: request.requestId, instruction }));
    if (answer?.ok && unconfirmed.get(channel) === request) unconfirmed.delete(channel);
    return answer ?? { ok: false, error: "无法确认消息发送结果，请重试" };
  }

  return {
    requestFactCheck: () => relay(SLIDES_CHANNELS.factCheck),
    requestSelectionEdit: (instruction) => relay(SLIDES_CHANNELS.selectionEdit, instruction),
    requestAssistant: (typed) => relay(SLIDES_CHANNELS.assistant, typed),
    async requestModel() {
      const requestId = crypto.randomUUID();
      const answer = await send(SLIDES_CHANNELS.model, await currentBinding(), { requestId });
      if (!answer) throw new Error("Invalid PPT model response");
      return answer;
    },
    async requestAiPreset(request) {
      const binding = await currentBinding();
      const fields = checked(aiPresetRequestSchema, request, "Invalid PPT AI preset request");
      const answer = await send(SLIDES_CHANNELS.aiPreset, binding, fields);
      if (!answer) throw new Error("Invalid PPT AI preset response");
      return answer;
    },
  };
}
