import {
  attachmentsOf,
  CHIPS,
  type ChatMessage,
  QUICK_ACTIONS,
  stripKnownMentions,
  type Thread,
  withChipsAsNames,
} from "../../shared/conversation/index.ts";
import { isOneOf } from "../../shared/index.ts";
import { allAgents } from "../agents/index.ts";
import type { Backend } from "../base/index.ts";

const TITLE_LENGTH = 30;
/** Matches whole clauses, if they are long enough for a title. */
const WHOLE_CLAUSES = /^(.{10,})(?:[，。；：！？]|[,.;:!?] )/u;

/**
 * The first line of a message, truncated after a clause if possible. The rest is usually material. Chips are only used
 * if there is no other text.
 */
export function titleFrom(content: string): string {
  const words = content.replace(CHIPS, "").trim() || withChipsAsNames(content).trim();
  const line = words.replace(/\n.*/s, "").replace(/\s+/g, " ").trim();
  const characters = Array.from(
    new Intl.Segmenter().segment(line.slice(0, TITLE_LENGTH * 16)),
    ({ segment }) => segment,
  );
  if (characters.length <= TITLE_LENGTH) return characters.join("");
  const beginning = characters.slice(0, TITLE_LENGTH).join("");
  return WHOLE_CLAUSES.exec(beginning)?.[1] ?? `${beginning}…`;
}

/** A title from a question's text, or else from the first file attached to it, or else from its chips. */
export function titleOfQuestion(backend: Backend, question: ChatMessage): string {
  const content = question.content.trim();
  const said = stripKnownMentions(content, allAgents(backend)) || content;
  const hasWords = said.replace(CHIPS, "").trim() !== "";
  return titleFrom((!hasWords && attachmentsOf(question)[0]?.fileName) || said);
}

/** Names a thread after its first question. If that only had a chip, the next question is used. */
export function titleWith(backend: Backend, { title, titleSource }: Thread, question: ChatMessage): string {
  const isNamed = title !== "" && !(titleSource === "auto" && isOneOf(title, QUICK_ACTIONS));
  return isNamed ? title : titleOfQuestion(backend, question);
}
