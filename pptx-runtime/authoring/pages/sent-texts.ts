/** Texts and boxes in ops as agents send them, which nobody has checked yet. */
import { isRecord } from "../../../shared/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect } from "../../render/index.ts";

/** Some of these begin words, too, and are bullets only with a space behind them. */
export const TYPED_BULLET = /^\s*(?:[•▪●◦■◆►➢‣]\s*|[·–—*-]\s+)/;

export function boxOf({ offset }: OpRecord): PxRect | undefined {
  if (!isRecord(offset)) return undefined;
  const [x, y, w, h] = [offset.x, offset.y, offset.cx, offset.cy].map(Number);
  return [x, y, w, h].every(Number.isFinite) ? { x: x ?? 0, y: y ?? 0, w: w ?? 0, h: h ?? 0 } : undefined;
}

export function runsOf(paragraph: unknown): Record<string, unknown>[] {
  return isRecord(paragraph) && Array.isArray(paragraph.runs) ? paragraph.runs.filter(isRecord) : [];
}

/** Words that stand elsewhere, such as in a paragraph's own `text`, would be lost. */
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

/** The second line of a point that only begins with a typed bullet would stand below that. */
export function withBullets(op: OpRecord): OpRecord {
  const paragraphs = Array.isArray(op.paragraphs) ? op.paragraphs.filter(isRecord) : [];
  const isPoint = (paragraph: Record<string, unknown>) =>
    paragraph.bullet === undefined && TYPED_BULLET.test(String(runsOf(paragraph)[0]?.text ?? ""));
  if (op.op !== "addElement" || paragraphs.filter(isPoint).length < 2) return op;
  const asPoint = (paragraph: Record<string, unknown>) => {
    const [first, ...others] = runsOf(paragraph);
    const runs = [{ ...first, text: String(first?.text).replace(TYPED_BULLET, "") }, ...others];
    return { ...paragraph, bullet: "char", runs };
  };
  return { ...op, paragraphs: paragraphs.map((paragraph) => (isPoint(paragraph) ? asPoint(paragraph) : paragraph)) };
}
