/**
 * For each line of a text that replaces another, the index of the old line whose look it continues. Whoever rewrites a
 * text tends to leave out or add empty lines, and bullets and levels must not shift with them: unless every line stands
 * where it stood, the nth written line continues the nth written one. Lines beyond the last continue `further`, by
 * default the last written one.
 */
export function continuedLines(old: readonly string[], lines: readonly string[], further?: number): number[] {
  const written = [...old.keys()].filter((index) => isWritten(old[index]));
  const beyond = further ?? written.at(-1) ?? Math.max(0, old.length - 1);
  const standsInPlace =
    lines.length === old.length && lines.every((line, index) => !isWritten(line) || isWritten(old[index]));
  if (written.length === 0 || standsInPlace) return lines.map((_, index) => (index < old.length ? index : beyond));

  let next = 0;
  let latest = -1;
  return lines.map((line) => {
    const isSpacerNext = latest + 1 < old.length && !isWritten(old[latest + 1]);
    if (isWritten(line)) latest = written[next++] ?? beyond;
    else latest = Math.max(0, latest + Number(isSpacerNext));
    return latest;
  });
}

function isWritten(line = ""): boolean {
  return line.trim() !== "";
}
