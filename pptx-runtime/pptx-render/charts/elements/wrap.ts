/** Breaks at white space only: a word wider than the room stands alone on its line. */
export function wrapToWidth(text: string, maxWidth: number, measure: (text: string) => number): string[] {
  if (measure(text) <= maxWidth) return [text];
  const lines: string[] = [];
  let line = "";
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const extended = line ? `${line} ${word}` : word;
    const overflows = line !== "" && measure(extended) > maxWidth;
    if (overflows) lines.push(line);
    line = overflows ? word : extended;
  }
  return line ? [...lines, line] : lines;
}
