/** Reads texts and boxes from ops as agents send them, before anybody has checked these. */
import { compact, isRecord } from "../../../shared/index.ts";
import { RIGHT_TO_LEFT } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect } from "../../render/index.ts";

/** Matches typed bullets. Those of the second group may also begin a word, and only count if a space follows them. */
export const TYPED_BULLET = /^\s*(?:[•▪●◦■◆►➢‣]\s*|[·–—*-]\s+)/;

export function boxOf({ offset }: OpRecord): PxRect | undefined {
  return boxIn(offset);
}

/** The box that a field of an op holds. */
export function boxIn(field: unknown): PxRect | undefined {
  if (!isRecord(field)) return undefined;
  const [x, y, w, h] = [field.x, field.y, field.cx, field.cy].map(Number);
  return [x, y, w, h].every(Number.isFinite) ? { x: x ?? 0, y: y ?? 0, w: w ?? 0, h: h ?? 0 } : undefined;
}

/** The ops that have a position and a size, together with these as a box. */
export function boxesOf(ops: readonly OpRecord[]): (readonly [op: OpRecord, box: PxRect])[] {
  return ops.flatMap((op) => {
    const box = boxOf(op);
    return box ? [[op, box] as const] : [];
  });
}

export function paragraphsOf({ paragraphs }: OpRecord): Record<string, unknown>[] {
  return Array.isArray(paragraphs) ? paragraphs.filter(isRecord) : [];
}

export function runsOf(paragraph: unknown): Record<string, unknown>[] {
  return isRecord(paragraph) && Array.isArray(paragraph.runs) ? paragraph.runs.filter(isRecord) : [];
}

/** Tells whether all text is in runs. Text in other fields, such as a paragraph's own `text`, would be lost. */
export function areParagraphs(sent: unknown): sent is readonly Record<string, unknown>[] {
  return Array.isArray(sent) && sent.every((paragraph) => isRecord(paragraph) && Array.isArray(paragraph.runs));
}

export function textOf(paragraphs: unknown): string {
  const lines = Array.isArray(paragraphs)
    ? paragraphs.map((paragraph) =>
        runsOf(paragraph)
          .map(({ text }) => text)
          .join(""),
      )
    : [];
  return lines.join("\n");
}

/** Arabic and Hebrew text is right-aligned, even if the deck's other pages are in another language. */
export function directionOf(sent: unknown): { readonly rtl?: boolean; readonly align?: string } {
  return RIGHT_TO_LEFT.test(textOf(sent)) ? { rtl: true, align: "right" } : {};
}

export interface RunLooks {
  readonly fontFamily?: string | undefined;
  readonly color?: string | undefined;
  readonly fontSize?: number | undefined;
  readonly bold?: boolean | undefined;
}

/** Adds looks to the runs of an op that don't have their own. */
export function withRunLooks(op: OpRecord, looks: RunLooks): OpRecord {
  const given = compact(looks);
  if (Object.keys(given).length === 0 || !Array.isArray(op.paragraphs)) return op;
  const paragraphs = op.paragraphs.map((paragraph) =>
    isRecord(paragraph) && Array.isArray(paragraph.runs)
      ? { ...paragraph, runs: runsOf(paragraph).map((run) => ({ ...given, ...run })) }
      : paragraph,
  );
  return { ...op, paragraphs };
}

/** Cuts the start off a paragraph's runs. A first run that is empty then is dropped. */
export function runsWithoutStart(runs: readonly Record<string, unknown>[], start: RegExp): Record<string, unknown>[] {
  const [first, ...others] = runs;
  if (!first) return [];
  const text = String(first.text ?? "").replace(start, "");
  return text || others.length === 0 ? [{ ...first, text }, ...others] : others;
}

/** List levels by the indent of typed bullets. Texts without a bullet have no level. */
export function typedLevels(texts: readonly string[]): (number | undefined)[] {
  const indents = texts.map((text) =>
    TYPED_BULLET.test(text) ? (/^\s*/.exec(text)?.[0] ?? "").replaceAll("\t", "  ").length : undefined,
  );
  const steps = [...new Set(indents.filter((indent) => indent !== undefined))].sort((a, b) => a - b);
  return indents.map((indent) => (indent === undefined ? undefined : steps.indexOf(indent)));
}

/** Splits a paragraph whose lines all have typed bullets into one paragraph for each. */
function pointsOf(paragraph: Record<string, unknown>): Record<string, unknown>[] {
  const [run, another] = runsOf(paragraph);
  const lines = String(run?.text ?? "").split("\n");
  if (another || lines.length < 2 || !lines.every((line) => TYPED_BULLET.test(line))) return [paragraph];
  return lines.map((text) => ({ ...paragraph, runs: [{ ...run, text }] }));
}

/**
 * Aligns lists in shapes to the left. Text in shapes is often centred, but then wrapped points would begin far from
 * their bullets.
 */
export function besideBullets(op: OpRecord): OpRecord {
  const paragraphs = Array.isArray(op.paragraphs) ? op.paragraphs.filter(isRecord) : [];
  const hasPoints = paragraphs.some(({ bullet }) => bullet && bullet !== "none");
  if (op.op !== "addElement" || !hasPoints || RIGHT_TO_LEFT.test(textOf(paragraphs))) return op;
  return { ...op, paragraphs: paragraphs.map((paragraph) => ({ align: "left", ...paragraph })) };
}

/** Turns typed bullets into real ones, so that the second line of a point is indented like the first. */
export function withBullets(op: OpRecord): OpRecord {
  const paragraphs = (Array.isArray(op.paragraphs) ? op.paragraphs.filter(isRecord) : []).flatMap(pointsOf);
  const isPoint = (paragraph: Record<string, unknown>) =>
    paragraph.bullet === undefined && TYPED_BULLET.test(String(runsOf(paragraph)[0]?.text ?? ""));
  if (op.op !== "addElement" || paragraphs.filter(isPoint).length < 2) return op;
  const levels = typedLevels(paragraphs.map((paragraph) => textOf([paragraph])));
  const asPoint = (paragraph: Record<string, unknown>, level: number | undefined) => {
    const runs = runsWithoutStart(runsOf(paragraph), TYPED_BULLET);
    return { ...(level && { level }), ...paragraph, bullet: "char", runs };
  };
  return {
    ...op,
    paragraphs: paragraphs.map((paragraph, index) =>
      isPoint(paragraph) ? asPoint(paragraph, levels[index]) : paragraph,
    ),
  };
}
