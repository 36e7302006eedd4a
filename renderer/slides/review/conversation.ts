/** Requests that the agents of the conversation around the editor carry out. */
import type { RelayAnswer } from "../../../pptx-runtime/src/shared/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { reportFailure, runtime, setStatus, settle } from "../editor/index.ts";

const t = defineMessages({
  sending: ["正在发送到会话…", "Sending to the conversation…"],
  sent: ["已发送到会话", "Sent to the conversation"],
  notSent: ["未能发送到会话，请重试。", "It could not be sent to the conversation. Please try again."],
});

export const lacksConversation = () => !runtime.hasConversation;

/** The agents read the document, so it first gets what is being typed. */
export async function sendToConversation(request: () => Promise<RelayAnswer>): Promise<boolean> {
  await settle();
  setStatus(t.sending());
  const { ok, error } = await request();
  if (ok) setStatus(t.sent());
  else reportFailure(error || t.notSent());
  return ok;
}
