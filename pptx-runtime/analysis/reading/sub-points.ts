/** Shows agents the lists of a page as they would write them, since its texts are read without their indents. */

interface WrittenText {
  readonly id: string;
  readonly paragraphs?: readonly { readonly level?: number; readonly runs: readonly { readonly text: string }[] }[];
}

const ADVICE =
  "Lists with sub-points. When you send a whole text, put a tab in front of a line for each level, as here (what you search for has no tabs):";

export function formatSubPoints(texts: readonly WrittenText[]): string | undefined {
  const lists = texts.flatMap(({ id, paragraphs = [] }) => {
    const points = paragraphs
      .map(({ level = 0, runs }) => ({ level, text: runs.map(({ text }) => text).join("") }))
      .filter(({ text }) => text.trim());
    const main = Math.min(...points.map(({ level }) => level));
    const lines = points.flatMap(({ level, text }) =>
      text.split("\n").map((line) => "\t".repeat(level - main) + line.trim()),
    );
    return lines.some((line) => line.startsWith("\t")) ? [id, ...lines].join("\n") : [];
  });
  return lists.length > 0 ? [ADVICE, ...lists].join("\n") : undefined;
}
