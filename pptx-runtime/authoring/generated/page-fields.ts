/** Reads the values in a model's description of a page. The readers ignore invalid values instead of failing. */
import { clamp, compact, isOneOf, isRecord, resolveStressMarks } from "../../../shared/index.ts";
import type { ParagraphModel, RunModel } from "../../file/index.ts";

const MAX_TEXT_LENGTH = 4000;
const MAX_FONT_NAME_LENGTH = 80;
/**
 * The default size, which is written on each run: the deck that takes the page may have another default, or pages of
 * another size.
 */
const DEFAULT_SIZE_PT = 18;
const BULLET = { bullet: { type: "char", char: "•" }, marL: 228600, indent: -228600 } as const;

export function fieldsOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

/** Reads a number, which may be written as a text. */
export function numberValue(value: unknown): number | undefined {
  const number = typeof value === "string" ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : undefined;
}

export function numberWithin(value: unknown, least: number, most: number): number | undefined {
  const number = numberValue(value);
  return number === undefined ? undefined : clamp(number, least, most);
}

/** Reads a colour of three, six or eight digits, with or without "#". */
export function colorValue(value: unknown): string | undefined {
  const digits = typeof value === "string" ? value.trim().replace(/^#/, "").toUpperCase() : "";
  if (!/^(?:[0-9A-F]{3}|[0-9A-F]{6}|[0-9A-F]{8})$/.test(digits)) return undefined;
  return `#${digits.length === 3 ? digits.replace(/./g, "$&$&") : digits}`;
}

/** Reads paragraphs. Undefined if they contain no text. */
export function paragraphsValue(value: unknown): ParagraphModel[] | undefined {
  const sent = Array.isArray(value) ? value.map(fieldsOf).map((paragraph) => ({ ...paragraph })) : [];
  resolveStressMarks(sent, "new");
  const paragraphs = sent.map(paragraphOf);
  return paragraphs.some(({ runs }) => runs.some(({ text }) => text.trim())) ? paragraphs : undefined;
}

function paragraphOf({
  runs,
  align,
  lineSpacingPct,
  spaceBeforePt,
  spaceAfterPt,
  bullet,
}: Record<string, unknown>): ParagraphModel {
  return compact({
    runs: Array.isArray(runs) && runs.length > 0 ? runs.map(fieldsOf).map(runOf) : [{ text: "" }],
    align: isOneOf(align, ["left", "center", "right", "justify"]) ? align : undefined,
    lineHeight: numberWithin(lineSpacingPct, 60, 300),
    spaceBefore: numberWithin(spaceBeforePt, 0, 96),
    spaceAfter: numberWithin(spaceAfterPt, 0, 96),
    ...(bullet === true && BULLET),
  });
}

function runOf(run: Record<string, unknown>): RunModel {
  const eaFont = fontName(run.eaFont);
  return compact({
    text: typeof run.text === "string" ? run.text.slice(0, MAX_TEXT_LENGTH) : "",
    fontSize: numberWithin(run.sizePt, 6, 160) ?? DEFAULT_SIZE_PT,
    bold: run.bold === true || undefined,
    italic: run.italic === true || undefined,
    color: colorValue(run.color)?.slice(0, 7),
    fontFamily: fontName(run.font),
    ...(eaFont && { eaFont, eaFontExplicit: true }),
  });
}

function fontName(value: unknown): string | undefined {
  return (typeof value === "string" && value.trim().slice(0, MAX_FONT_NAME_LENGTH)) || undefined;
}
