/** What the model is told when the person wants work to go on that was cut short. */
import { asksToContinue, type ChatMessage, canGoOn } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { messagePage } from "../threads/index.ts";

const FINISHED = ["completed", "skipped", "cancelled"];
/** Behind the reply may stand what was added to it too late, and the note of a restart. */
const LAST_MESSAGES = 10;

/** Before the request is in the history. */
export function goingOnNote(backend: Backend, threadId: string, content: string): string {
  if (!asksToContinue(content.trim())) return "";
  const { messages } = messagePage(backend.store, threadId, { limit: LAST_MESSAGES });
  const last = messages.findLast(({ type, extra }) => type !== "system" && !extra?.steering);
  if (!last || !(canGoOn(last) || last.extra?.errorFallback)) return "";
  const left = unfinished(last);
  const tasks = left.length > 0 ? ` Still to do: ${left.join("; ")}.` : "";
  // What stands in an editor only goes with a quit, and its tasks are still ticked off.
  const check = last.extra?.stream?.interrupted
    ? " The program was closed meanwhile: of what counts as done, first check in the files that it is there."
    : "";
  return `[They want you to go on with the work that was cut short, not to begin anew.${tasks}${check}]`;
}

function unfinished({ extra }: ChatMessage): string[] {
  const tasks = extra?.taskProgress?.tasks ?? [];
  return tasks.filter(({ status }) => !FINISHED.includes(status)).map(({ subject }) => subject);
}
