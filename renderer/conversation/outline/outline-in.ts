import type { Outline } from "../../../shared/conversation/index.ts";
import type { ThreadState } from "../chat/index.ts";

/** Returns a selector for the outline that a reply proposes. */
export function outlineIn(messageId: string | undefined) {
  return ({ messages }: ThreadState): Outline | undefined =>
    messages.findLast(({ id }) => id === messageId)?.extra?.outline;
}
