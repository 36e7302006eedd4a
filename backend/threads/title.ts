const TITLE_LENGTH = 30;

/** The beginning of a message, on one line and cut between whole characters. */
export function titleFrom(content: string): string {
  const line = content.replace(/\s+/g, " ").trim();
  const characters = Array.from(
    new Intl.Segmenter().segment(line.slice(0, TITLE_LENGTH * 16)),
    ({ segment }) => segment,
  );
  return characters.length > TITLE_LENGTH ? `${characters.slice(0, TITLE_LENGTH).join("")}…` : characters.join("");
}
