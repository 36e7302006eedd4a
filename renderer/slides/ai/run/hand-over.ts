/** Who has set no model up here has one in the conversation beside the deck, and its agents can do the same. */
import { runtime } from "../../editor/index.ts";
import { NOT_SET_UP } from "./transport.ts";
import type { Turn } from "./turn.ts";

/** Answers whether the conversation has the request. It takes no attachments, and knows nothing of the queue. */
export async function handOver({ request, slideIndex }: Turn, error: string): Promise<boolean> {
  const { instruction, attachments = [], scope, items } = request;
  if (!NOT_SET_UP.test(error) || !runtime.hasConversation || attachments.length > 0 || items) return false;
  const answer = scope
    ? runtime.requestSelectionEdit(instruction)
    : runtime.requestAiPreset({ prompt: instruction, requestId: crypto.randomUUID(), slideIndex });
  return answer.then(
    ({ ok }) => ok,
    () => false,
  );
}
