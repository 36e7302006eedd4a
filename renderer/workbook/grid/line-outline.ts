/** How deep in the outline a row or column stands. The grid takes this along with the line and doesn't look at it. */
import type { IRowData, Nullable } from "@univerjs/core";

export interface LineOutline {
  /** Zero for a line that belongs to no group. */
  readonly level: number;
  /** The group beside this line is folded. */
  readonly collapsed: boolean;
}

type OutlinedLine = Pick<IRowData, "custom">;

export function outlineOf(line: Nullable<OutlinedLine>): LineOutline {
  const { outlineLevel, collapsed } = line?.custom ?? {};
  return { level: typeof outlineLevel === "number" ? outlineLevel : 0, collapsed: collapsed === true };
}

export function withOutline({ level, collapsed }: LineOutline): OutlinedLine & { custom: object } {
  return { custom: { outlineLevel: level, ...(collapsed && { collapsed }) } };
}
