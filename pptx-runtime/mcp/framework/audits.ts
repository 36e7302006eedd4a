/** Which pages are audited after a write, and whether as they stand or against what they were. */
import {
  auditSlideLayout,
  diffAuditIssues,
  formatAudit,
  formatAuditDelta,
  formatLayoutWhitespace,
} from "../../analysis/index.ts";
import { targetedPart } from "../../ops/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { Written } from "../adapter/writes.ts";
import { isDeckOp } from "../ops/vocabulary.ts";

function tagged(findings: readonly string[], index: number): string[] {
  return findings.map((finding) => `P${index + 1} (index ${index}): ${finding}`);
}

function findingsOf({ slides }: DeckSnapshot, index: number, complete: boolean): string[] {
  const slide = slides[index];
  return slide ? auditSlideLayout(slide, { complete }) : ["page could not be rendered for audit"];
}

/** The page as it stands. */
export function auditPage(snapshot: DeckSnapshot, index: number): string {
  return formatAudit(tagged(findingsOf(snapshot, index, false), index)).trim();
}

/** The page after which they put one stays as it is. */
const PAGE_ADDING_OPS = ["addBlankSlide", "addSlideWithLayout", "duplicateSlide"];

/** Every page when a master, a layout or the deck as a whole was edited. */
export function touchedAuditIndexes({ mutation, snapshot: { slideIds } }: Written): number[] {
  const { records = [] } = mutation.transaction;
  if (records.some(({ op }) => targetedPart(op) || isDeckOp(op.op))) return [...slideIds.keys()];
  const touched = new Set(
    records.flatMap(({ op, slideId, created = [] }) =>
      PAGE_ADDING_OPS.includes(op.op) ? created : [slideId, ...created],
    ),
  );
  return [...slideIds.keys()].filter((index) => touched.has(slideIds[index]));
}

/** A page is compared with the page of the same id, wherever that stood; a new one with nothing. */
function deltaOf(after: DeckSnapshot, indexes: readonly number[], before: DeckSnapshot) {
  const prior = indexes.flatMap((index) => {
    const earlier = before.slideIds.indexOf(after.slideIds[index] ?? "");
    return earlier < 0 ? [] : tagged(findingsOf(before, earlier, true), index);
  });
  return diffAuditIssues(
    prior,
    indexes.flatMap((index) => tagged(findingsOf(after, index, true), index)),
  );
}

/** The fields with which a result reports what a change did to the layout of these pages. */
export function deltaAudit(after: DeckSnapshot, indexes: readonly number[], before: DeckSnapshot) {
  const layoutAudit =
    indexes.length > 0
      ? formatAuditDelta(deltaOf(after, indexes, before)).trim()
      : "⚠️ audit requested but no surviving slide-local mutation was recorded.";
  return { auditScope: "delta", layoutAudit };
}

export function auditTouchedPages(written: Written, before: DeckSnapshot) {
  return deltaAudit(written.snapshot, touchedAuditIndexes(written), before);
}

export function auditChangedPage(after: DeckSnapshot, index: number, before: DeckSnapshot) {
  return { ...deltaAudit(after, [index], before), layoutWhitespace: formatLayoutWhitespace(after, [index]) };
}

export function auditNewPage(snapshot: DeckSnapshot, index: number) {
  const layoutWhitespace = formatLayoutWhitespace(snapshot, [index]);
  return { auditScope: "absolute", layoutAudit: auditPage(snapshot, index), layoutWhitespace };
}

export function structuredAuditChangedPage(after: DeckSnapshot, index: number, before: DeckSnapshot) {
  const { introduced, worsened, uncompared, preExisting, improved } = deltaOf(after, [index], before);
  return { introduced, worsened, uncompared, preExistingCount: preExisting.length, improvedCount: improved.length };
}
