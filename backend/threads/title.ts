import {
  attachmentsOf,
  CHIPS,
  type ChatMessage,
  stripKnownMentions,
  withoutTokens,
} from "../../shared/conversation/index.ts";
import { allAgents } from "../agents/agents.ts";
import type { Backend } from "../state.ts";

const TITLE_LENGTH = 30;

/** The beginning of a message, on one line and cut between whole characters. Chips count where there is nothing else. */
export function titleFrom(content: string): string {
  const words = content.replace(CHIPS, "").trim() || withoutTokens(content);
  const line = words.replace(/\s+/g, " ").trim();
  const characters = Array.from(
    new Intl.Segmenter().segment(line.slice(0, TITLE_LENGTH * 16)),
    ({ segment }) => segment,
  );
  return characters.length > TITLE_LENGTH ? `${characters.slice(0, TITLE_LENGTH).join("")}…` : characters.join("");
}

/** A thread is named after its first question. */
export function titleOfQuestion(backend: Backend, question: ChatMessage): string {
  const content = question.content.trim();
  const said = stripKnownMentions(content, allAgents(backend)) || content;
  return titleFrom(said || (attachmentsOf(question)[0]?.fileName ?? ""));
}
