/** Exports the picked messages of a conversation as a file. */
import { attachmentsOf, type ChatMessage } from "../../../../shared/conversation/index.ts";
import { fileNameOf } from "../../../../shared/index.ts";
import { exportMessages, markdownOfText, markdownPicture, type RichContentHost } from "../../../rich-content/index.ts";
import { findAgent } from "../../agents/index.ts";
import { readAiMark, withAiMark } from "../../exports/index.ts";
import { deliveredPaths, failureText, shownTextOf } from "../../messages/index.ts";
import type { SharePayload } from "./payload.ts";
import { t } from "./texts.ts";

function speakerOf({ type, agentId }: ChatMessage): string {
  if (type === "assistant") return findAgent(agentId)?.displayName ?? agentId ?? t.agent();
  return type === "user" ? t.me() : t.system();
}

function exported(message: ChatMessage) {
  const attachments = attachmentsOf(message);
  const pictures = attachments.filter(({ type }) => type === "image");
  const names = [
    ...attachments.flatMap(({ type, fileName }) => (type === "file" ? fileName : [])),
    ...deliveredPaths(message).map((path) => fileNameOf(path)),
  ];
  const parts = [
    ...pictures.map(({ url, fileName }) => markdownPicture(url, fileName)),
    message.type === "assistant" ? message.content : markdownOfText(shownTextOf(message)),
    message.extra?.errorFallback && failureText(message.extra.errorFallback),
    names.length > 0 && markdownOfText(t.files({ names: names.join("、") })),
  ];
  return { speaker: speakerOf(message), content: parts.filter(Boolean).join("\n\n") };
}

/** Builds the file. If the signal is aborted, this stops early and returns undefined. */
export async function exportConversation(
  format: "html" | "docx" | "pdf" | "md",
  title: string,
  payload: SharePayload,
  { fileUrl, basePath, webFiles, vocabulary }: RichContentHost,
  signal?: AbortSignal,
): Promise<string> {
  const { rows } = payload.conversation;
  const hasAnswers = rows.some(({ message }) => message.type === "assistant");
  const mark = hasAnswers ? await readAiMark() : "";
  if (format === "html") {
    const { buildConversationPage } = await import("./build-page.tsx");
    return buildConversationPage(title, payload, mark, { fileUrl, basePath, webFiles, vocabulary }, signal);
  }
  const messages = rows.map(({ message }) => {
    const { speaker, content } = exported(message);
    return { speaker, content: message.type === "assistant" ? withAiMark(content, mark) : content };
  });
  return exportMessages(format, { messages, title, fileUrl, basePath, webFiles });
}
