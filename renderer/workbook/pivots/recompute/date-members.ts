import { maxOf, minOf } from "../../../../shared/index.ts";
import type { CellScalar, WorkbookPivotDefinition } from "../../../../shared/workbook/index.ts";
import { monthOfValue } from "../groupings.ts";

export interface DateMembers {
  readonly members: readonly { readonly member: number; readonly monthKey: number }[];
  readonly minMonth: number;
  readonly maxMonth: number;
}

/** Months are numbered on through the years. */
const monthKeyOf = ({ year, month }: { readonly year: number; readonly month: number }) => year * 12 + month - 1;

export const monthOfKey = (key: number) => ({ year: Math.floor(key / 12), month: (key % 12) + 1 });

/** Null for a field that holds anything but dates. */
export function dateMembersByMonth(
  sharedItems: readonly CellScalar[],
  items: WorkbookPivotDefinition["fieldItems"][number],
): DateMembers | null {
  const members: { member: number; monthKey: number }[] = [];
  for (const [member, { x }] of items.entries()) {
    const value = x === null ? null : (sharedItems[x] ?? null);
    if (value === null || value === "") continue;
    // Files keep dates as texts; what is a number there counts something.
    const month = typeof value === "string" ? monthOfValue(value) : null;
    if (!month) return null;
    members.push({ member, monthKey: monthKeyOf(month) });
  }
  const keys = members.map(({ monthKey }) => monthKey);
  if (keys.length === 0) return null;
  return { members, minMonth: minOf(keys, Infinity), maxMonth: maxOf(keys, 0) };
}
