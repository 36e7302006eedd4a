/** Tells how an edit has changed a text's lines, for the animations that reveal them one by one. */
import type { EditedLines } from "../../file/index.ts";

/** Describes the changed lines. `sources` has the old line that each new one continues. */
export function editedLines(
  old: readonly string[],
  lines: readonly string[],
  sources: readonly (number | undefined)[],
): EditedLines {
  const numbers = old.map((text, index) => {
    const continuing = [...lines.keys()].filter((line) => sources[line] === index);
    const isKept = (line: number) => lines[line] === text;
    return continuing.find(isKept) ?? continuing.find((line) => isWritten(lines[line])) ?? continuing[0];
  });
  const added = new Map<number, number>();
  for (const [line, text] of lines.entries()) {
    const before = numbers.indexOf(line);
    if (!isWritten(text) || isWritten(old[before])) continue;
    // A new line is first added empty, and looks like the one above it then.
    const like = before < 0 ? numbers[sources[line] ?? -1] : line - 1;
    if (like !== undefined) added.set(line, added.get(like) ?? like);
  }
  return { numbers, added };
}

function isWritten(text = ""): boolean {
  return text.trim() !== "";
}
