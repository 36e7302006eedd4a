import { withoutTokens } from "../../shared/conversation/index.ts";

const TITLE_LENGTH = 30;

/** The beginning of a message, on one line and cut between whole characters. Chips count where there is nothing else. */
export function titleFrom(content: string): string {
  const words = content.replace(/\[\[\w+:[^\]\n]+\]\]/g, "").trim() || withoutTokens(content);
  const line = words.replace(/\s+/g, " ").trim();
  const characters = Array.from(
    new Intl.Segmenter().segment(line.slice(0, TITLE_LENGTH * 16)),
    ({ segment }) => segment,
  );
  return characters.length > TITLE_LENGTH ? `${characters.slice(0, TITLE_LENGTH).join("")}…` : characters.join("");
}
