/** Tells the model how to continue work that was interrupted, when the person asks for it. */
import { asksToContinue, type ChatMessage, canGoOn } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { messagePage } from "../threads/index.ts";

const FINISHED = ["completed", "skipped", "cancelled"];
/** How many messages are searched for the reply. Late additions and a note on the restart may follow it. */
const LAST_MESSAGES = 10;

/** The note for a request. Called before the request is added to the history. */
export function continuationNote(backend: Backend, threadId: string, content: string): string {
  if (!asksToContinue(content.trim())) return "";
  const { messages } = messagePage(backend.store, threadId, { limit: LAST_MESSAGES });
  const last = messages.findLast(({ type, extra }) => type !== "system" && !extra?.steering);
  if (!last || !(canGoOn(last) || last.extra?.errorFallback)) return "";
  const left = unfinished(last);
  const tasks = left.length > 0 ? ` Still to do: ${left.join("; ")}.` : "";
  // Unsaved edits in an editor are lost at a quit, while their tasks are still marked as done.
  const check = last.extra?.stream?.interrupted
    ? " The program was closed meanwhile: of what counts as done, first check in the files that it is there."
    : "";
  return `[They want you to go on with the work that was cut short, not to begin anew.${tasks}${check}]`;
}

function unfinished({ extra }: ChatMessage): string[] {
  const tasks = extra?.taskProgress?.tasks ?? [];
  return tasks.filter(({ status }) => !FINISHED.includes(status)).map(({ subject }) => subject);
}
