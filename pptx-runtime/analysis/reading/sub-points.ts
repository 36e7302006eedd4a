/** Lists the sub-points of a page for agents, which read texts without their indents. */
import { shortened } from "../../../shared/index.ts";

interface WrittenText {
  readonly id: string;
  readonly paragraphs?: readonly { readonly level?: number; readonly runs: readonly { readonly text: string }[] }[];
}

/** In characters: agents only need to recognise the line. */
const MAX_WORDS = 30;
const ADVICE =
  "Sub-points. A line that you add beside one is a sub-point as well, but at the end of a text it has the level that most lines have. To choose, name its level (from 0) in the op setText: ";

export function formatSubPoints(texts: readonly WrittenText[]): string | undefined {
  const listed = texts.flatMap(({ id, paragraphs = [] }) => {
    const lines = paragraphs.map(({ level = 0, runs }) => ({
      level,
      text: runs
        .map(({ text }) => text)
        .join("")
        .trim(),
    }));
    const written = lines.filter(({ text }) => text);
    const main = Math.min(...written.map(({ level }) => level));
    const below = written.filter(({ level }) => level > main);
    const named = below.map(({ level, text }) => `${JSON.stringify(shortened(text, MAX_WORDS))} (level ${level})`);
    return named.length > 0 ? `${id} ${named.join(", ")}` : [];
  });
  return listed.length > 0 ? ADVICE + listed.join("; ") : undefined;
}
