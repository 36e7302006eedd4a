/** The page plan that an agent writes beside the template: each final page's role, page type and block count. */
import { isRecord } from "../../../shared/index.ts";
import type { DeckPlanPage } from "../blocks/content-block.ts";

export const PAGE_PLAN_FILE = "page-plan.json";
export const CONTENT_ROLE = "content";

/** An entry of the plan as the agent wrote it, and so unchecked. */
export interface PlanEntry {
  /** The page number, from 1. */
  readonly index?: unknown;
  readonly role?: unknown;
  /** The page type. */
  readonly cell?: unknown;
  /** The minimum number of content blocks. */
  readonly blocks?: unknown;
}

export interface ShellExpectation {
  readonly includeCover: boolean;
  readonly bodyCount: number;
  readonly includeEnding: boolean;
}

export function isWholeNumber(value: unknown): value is number {
  return Number.isInteger(value);
}

/** The plan's entries in the order of their pages. Undefined if the file holds no list of pages. */
export function planEntries(plan: unknown): PlanEntry[] | undefined {
  if (!isRecord(plan) || !Array.isArray(plan.pages)) return undefined;
  const place = ({ index }: PlanEntry) => (typeof index === "number" ? index : Number.MAX_SAFE_INTEGER);
  return plan.pages.map((entry): PlanEntry => (isRecord(entry) ? entry : {})).sort((a, b) => place(a) - place(b));
}

/** A page plan made from pages that name their own types. */
export function planOf(pages: readonly Pick<DeckPlanPage, "role" | "cell">[]) {
  return { pages: pages.map(({ role, cell }, place) => ({ index: place + 1, role, cell })) };
}

const POINTS_CELL = 3;
const CELL_OF_BLOCK: Readonly<Record<string, number | undefined>> = { cards: 4, kpi: 5, chart: 6, table: 9 };

/** Adds the page types that are missing, which follow from what a page shows. */
export function withCells(pages: readonly DeckPlanPage[]): DeckPlanPage[] {
  return pages.map((page) => {
    if (page.role !== CONTENT_ROLE || page.cell !== undefined) return page;
    const [cell = POINTS_CELL] = page.blocks.flatMap(({ kind }) => CELL_OF_BLOCK[kind] ?? []);
    return { ...page, cell };
  });
}

/** The plan's body pages that a shell has so far. The plan describes the finished deck, and may name more. */
export function shellBodies(
  entries: readonly PlanEntry[],
  { includeCover, bodyCount, includeEnding }: ShellExpectation,
): PlanEntry[] {
  return entries.slice(includeCover ? 1 : 0, includeEnding ? -1 : undefined).slice(0, bodyCount);
}

export function pagePlanRolesForShell(plan: unknown, expected: ShellExpectation): string[] {
  const bodies = shellBodies(planEntries(plan) ?? [], expected);
  return Array.from({ length: expected.bodyCount }, (_, index) => String(bodies[index]?.role ?? CONTENT_ROLE));
}

/** The page types by the page's number in the prepared shell. */
export function pagePlanCellsForShell(plan: unknown, expected: ShellExpectation): Record<string, number> {
  return wholeNumbers(currentShellPages(plan, expected).map(({ cell }, index) => [index + 1, cell]));
}

/** The block counts by the page's number in the prepared shell. */
export function pagePlanBlocksForShell(plan: unknown, expected: ShellExpectation): Record<string, number> {
  return wholeNumbers(currentShellPages(plan, expected).map(({ blocks }, index) => [index + 1, blocks]));
}

/** The page types by the page's number in the plan. */
export function pagePlanCellsForDeck(plan: unknown): Record<string, number> {
  return wholeNumbers((planEntries(plan) ?? []).map(({ index, cell }) => [index, cell]));
}

function currentShellPages(plan: unknown, expected: ShellExpectation): PlanEntry[] {
  const entries = planEntries(plan) ?? [];
  const cover = expected.includeCover ? entries.slice(0, 1) : [];
  const ending = expected.includeEnding ? entries.slice(-1) : [];
  return [...cover, ...shellBodies(entries, expected), ...ending];
}

function wholeNumbers(values: readonly (readonly [page: unknown, value: unknown])[]): Record<string, number> {
  return Object.fromEntries(values.flatMap(([page, value]) => (isWholeNumber(value) ? [[String(page), value]] : [])));
}
