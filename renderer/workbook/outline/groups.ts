/** Which lines of a sheet fold together. A line is a row or a column. */

export interface OutlinedLines {
  /** By the line's number, those above zero alone. */
  readonly levels: ReadonlyMap<number, number>;
  /** The lines that stand beside a folded group. */
  readonly collapsed: ReadonlySet<number>;
  /** A group's total comes before it. */
  readonly totalsFirst: boolean;
}

export interface OutlineGroup {
  /** From one; a group of two lies in one of one. */
  readonly level: number;
  readonly start: number;
  readonly end: number;
}

/** In the order in which they begin, an outer one before those in it. */
export function outlineGroups({ levels }: Pick<OutlinedLines, "levels">): OutlineGroup[] {
  const groups: { level: number; start: number; end: number }[] = [];
  const open: (typeof groups)[number][] = [];
  let before = -1;
  for (const line of [...levels.keys()].sort((a, b) => a - b)) {
    const level = levels.get(line) ?? 0;
    open.length = line === before + 1 ? Math.min(open.length, level) : 0;
    while (open.length < level) {
      const group = { level: open.length + 1, start: line, end: line };
      open.push(group);
      groups.push(group);
    }
    for (const group of open) group.end = line;
    before = line;
  }
  return groups;
}

/** How many levels can be folded. */
export function outlineDepth({ levels }: Pick<OutlinedLines, "levels">): number {
  return Math.max(0, ...new Set(levels.values()));
}

/** The line beside a group, which stays when the group is folded and then says so. */
export function signLine(
  { totalsFirst }: Pick<OutlinedLines, "totalsFirst">,
  { start, end }: Pick<OutlineGroup, "start" | "end">,
): number {
  return totalsFirst ? start - 1 : end + 1;
}

/** Groups in a group that was opened stay folded when they were, but for those that share its sign. */
export function linesToShow(lines: OutlinedLines, group: OutlineGroup): number[] {
  const own = signLine(lines, group);
  const folded = outlineGroups(lines).filter((inner) => {
    const sign = signLine(lines, inner);
    const isInside = inner.level > group.level && inner.start >= group.start && inner.end <= group.end;
    return isInside && sign !== own && lines.collapsed.has(sign);
  });
  const shown: number[] = [];
  let next = 0;
  for (let line = group.start; line <= group.end; line++) {
    while ((folded[next]?.end ?? line) < line) next++;
    const within = folded[next];
    if (!within || line < within.start) shown.push(line);
  }
  return shown;
}
