export interface DiffLine {
  readonly type: "header" | "add" | "remove" | "context";
  /** The content without the sign. */
  readonly content: string;
  readonly oldLine?: number;
  readonly newLine?: number;
}

export interface Hunk {
  readonly header: string;
  readonly lines: DiffLine[];
}

interface DiffFile {
  path: string;
  readonly hunks: Hunk[];
}

/**
 * Parses a diff in git's format. File headers only occur before the first hunk of a file. Later, "--- " is a removed
 * line that begins with "-- ".
 */
export function parseUnifiedDiff(text: string): DiffFile[] {
  const files: DiffFile[] = [];
  let [oldLine, newLine] = [0, 0];
  for (const line of text.replace(/\r?\n$/, "").split(/\r?\n/)) {
    const file = files.at(-1);
    const lines = file?.hunks.at(-1)?.lines;
    const path = /^diff --git a\/.+ b\/(.+)$/.exec(line)?.[1];
    const range = /^@@ -(\d+)(?:,\d+)? \+(\d+)(?:,\d+)? @@(.*)$/.exec(line);
    const content = line.slice(1);
    if (path) files.push({ path, hunks: [] });
    else if (file && range) {
      [oldLine, newLine] = [Number(range[1]), Number(range[2])];
      file.hunks.push({ header: line, lines: [{ type: "header", content: range[3] ?? "" }] });
    } else if (!lines) {
      if (file && line.startsWith("+++ b/")) file.path = line.slice("+++ b/".length);
    } else if (line.startsWith("+")) lines.push({ type: "add", content, newLine: newLine++ });
    else if (line.startsWith("-")) lines.push({ type: "remove", content, oldLine: oldLine++ });
    else if (/^( |$)/.test(line)) lines.push({ type: "context", content, oldLine: oldLine++, newLine: newLine++ });
  }
  return files;
}

interface DiffRow {
  left?: DiffLine;
  right?: DiffLine;
}

/** Puts each added line next to the removed one that it replaces. */
export function pairDiffLines(lines: readonly DiffLine[]): DiffRow[] {
  const rows: DiffRow[] = [];
  let waiting: DiffRow[] = [];
  lines.forEach((line, index) => {
    if (line.type === "add") {
      const partner = waiting.shift();
      if (partner) partner.right = line;
      else rows.push({ right: line });
      return;
    }
    if (line.type !== "remove" || lines[index - 1]?.type !== "remove") waiting = [];
    const row = line.type === "remove" ? { left: line } : { left: line, right: line };
    if (line.type === "remove") waiting.push(row);
    rows.push(row);
  });
  return rows;
}
