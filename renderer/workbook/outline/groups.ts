/** Finds the groups of an outline. A line is a row or a column. */

export interface OutlinedLines {
  /** The outline levels by the index of the line. Lines without a group are left out. */
  readonly levels: ReadonlyMap<number, number>;
  /** The lines beside collapsed groups. */
  readonly collapsed: ReadonlySet<number>;
  /** Whether totals are before their group. */
  readonly totalsFirst: boolean;
}

export interface OutlineGroup {
  /** The level, counted from one. A group of level two is within one of level one. */
  readonly level: number;
  readonly start: number;
  readonly end: number;
}

/** The groups in the order of their first lines. An outer group comes before those within it. */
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

export function outlineDepth({ levels }: Pick<OutlinedLines, "levels">): number {
  return Math.max(0, ...new Set(levels.values()));
}

/** The line beside a group. It stays visible when the group is collapsed, and has the sign for expanding it. */
export function signLine(
  { totalsFirst }: Pick<OutlinedLines, "totalsFirst">,
  { start, end }: Pick<OutlineGroup, "start" | "end">,
): number {
  return totalsFirst ? start - 1 : end + 1;
}

/**
 * The lines to show when a group is expanded. Inner groups that were collapsed stay so, except those with the same
 * sign.
 */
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
