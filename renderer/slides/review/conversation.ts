/** Requests that the agents of the conversation around the editor carry out. */
import type { RelayAnswer } from "../../../pptx-runtime/contract/index.ts";
import { NO_CONVERSATION } from "../../../shared/surfaces/index.ts";
import { defineMessages, toast } from "../../ui-kit/index.ts";
import { draftForAssistant } from "../ai/index.ts";
import { reportFailure, runtime, setStatus, settle } from "../editor/index.ts";

const t = defineMessages({
  sending: ["正在发送到会话…", "Sending to the conversation…"],
  sent: ["已发送到会话", "Sent to the conversation"],
  handedOver: [
    "当前文稿未关联 Lumaro 会话，已为你填入 AI 助手。",
    "This presentation belongs to no Lumaro conversation, so the request is ready in the AI assistant.",
  ],
  notSent: ["未能发送到会话，请重试。", "It could not be sent to the conversation. Please try again."],
});

export const lacksConversation = () => !runtime.hasConversation;

/**
 * Sends a request to the conversation's agents. They read the document, so that first gets what is being typed. If no
 * thread has the presentation open, the editor's own assistant gets the instruction. Returns whether one of them has
 * it.
 */
export async function sendToConversation(instruction: string, request: () => Promise<RelayAnswer>): Promise<boolean> {
  await settle();
  setStatus(t.sending());
  const { ok, error } = await request();
  if (error === NO_CONVERSATION) {
    draftForAssistant(instruction);
    setStatus("");
    toast(t.handedOver());
    return true;
  }
  if (ok) setStatus(t.sent());
  else reportFailure(error || t.notSent());
  return ok;
}
