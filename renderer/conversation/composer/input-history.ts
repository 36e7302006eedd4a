/** Remembers short messages, and suggests them as completions for messages that begin the same way. */
import { z } from "zod";
import { redactSensitiveText } from "../../rich-content/index.ts";
import { storedState } from "../base/index.ts";
import { onSocketEvent } from "../socket/index.ts";

const MAX_INPUTS = 50;
const MAX_LENGTH = 120;
const MIN_TYPED = 3;

const useHistory = storedState(
  "quorvel-input-history",
  z.array(z.object({ text: z.string(), threadId: z.string() })).readonly(),
  [],
);

export function rememberInput(text: string, threadId: string): void {
  if (!text || text.length > MAX_LENGTH || /\n|\[\[/.test(text) || redactSensitiveText(text) !== text) return;
  useHistory.setState(
    (earlier) => [{ text, threadId }, ...earlier.filter((other) => other.text !== text)].slice(0, MAX_INPUTS),
    true,
  );
}

/** Forgets the messages of threads that were deleted for good. */
export function followInputHistory(): () => void {
  return onSocketEvent("thread_purged", ({ threadId }) =>
    useHistory.setState((earlier) => earlier.filter((one) => one.threadId !== threadId), true),
  );
}

/** The rest of the latest remembered message that begins with `typed`. */
export function useSuggestionAfter(typed: string): string {
  const history = useHistory();
  if (typed.length < MIN_TYPED) return "";
  return history.find(({ text }) => text.startsWith(typed))?.text.slice(typed.length) ?? "";
}
