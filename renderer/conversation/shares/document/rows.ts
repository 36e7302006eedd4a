/** Prepares messages for other people to read. */
import {
  type ChatMessage,
  type ErrorFallback,
  isWhispered,
  redactSharedReport,
  redactSharedWords,
} from "../../../../shared/conversation/index.ts";
import { escapeRegExp, mapValues } from "../../../../shared/index.ts";
import { answerOf, sourceIdOf, splitAtSteeringBoundaries } from "../../messages/index.ts";

/**
 * Matches fenced code, which isn't masked here but when it is rendered, as on screen. Otherwise names of variables
 * would be taken for secrets, and data would become invalid.
 */
const FENCED = /(^ {0,3}(?:```|~~~)[\s\S]*?^ {0,3}(?:```|~~~)[ \t]*$)/m;

export interface SharedRow {
  readonly message: ChatMessage;
}

function redactMarkdown(text: string): string {
  return text
    .split(FENCED)
    .map((piece, at) => (at % 2 === 0 ? redactSharedWords(piece) : piece))
    .join("");
}

function redactFailure(error: ErrorFallback): ErrorFallback {
  return mapValues(error, (text) => text && redactSharedReport(text));
}

/**
 * Replaces the path of the thread's folder by a dot. Agents use complete paths, which tell where the folder lies on
 * this computer.
 */
function hideFolder(text: string, folder: string | undefined): string {
  return folder ? text.replace(new RegExp(`${escapeRegExp(folder)}(?![\\w-])`, "g"), ".") : text;
}

/**
 * Copies a message without secrets, and without the thinking and tool calls before the answer, which are nobody else's
 * business.
 */
function sharedCopy(message: ChatMessage, folder: string | undefined): ChatMessage {
  const { thinking: _, toolEvents: __, contentBlocks, extra: known = {}, ...kept } = message;
  const extra = { ...(known.sendFileReady && { sendFileReady: known.sendFileReady }) };
  if (message.type === "system") return { ...kept, content: redactSharedReport(message.content) };
  if (message.type === "user") {
    const blocks = contentBlocks?.map((block) =>
      block.type === "text" ? { ...block, text: redactSharedWords(hideFolder(block.text, folder)) } : block,
    );
    const content = redactSharedWords(hideFolder(message.content, folder));
    return { ...kept, content, ...(blocks && { contentBlocks: blocks }), extra };
  }
  const failure = known.errorFallback && { errorFallback: redactFailure(known.errorFallback) };
  // A proposed outline is part of the reply, although it is shown in the panel. It is Markdown, too.
  const said = [answerOf(message).text, known.outline?.text].filter(Boolean).join("\n\n");
  return { ...kept, content: redactMarkdown(hideFolder(said, folder)), extra: { ...extra, ...failure } };
}

/** Whether a reply is empty, as when it was stopped early. */
function isEmpty({ type, content, extra }: ChatMessage): boolean {
  return type === "assistant" && !content.trim() && !extra?.sendFileReady && !extra?.errorFallback;
}

/** The picked messages. A reply that was cut at its follow-ups is picked as a whole. */
export function sharedRows(
  messages: readonly ChatMessage[],
  selectedGroupIds: ReadonlySet<string>,
  folder?: string,
): SharedRow[] {
  return splitAtSteeringBoundaries(messages)
    .filter((message) => selectedGroupIds.has(sourceIdOf(message)) && !isWhispered(message))
    .map((message) => ({ message: sharedCopy(message, folder) }))
    .filter(({ message }) => !isEmpty(message));
}
