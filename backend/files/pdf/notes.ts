/**
 * Reads a page's annotations as text at their positions: filled-in form fields, and people's comments. Signatures and
 * stamps count as pictures.
 */
import { isPlainRecord } from "../../../shared/index.ts";
import { type Box, boxOf, type Matrix } from "./geometry.ts";
import type { Run } from "./runs.ts";
import type { Picture } from "./small-pictures.ts";

const LETTER_HEIGHT = 10;

const DRAWN: Readonly<Record<string, string>> = { Stamp: "[stamp]", Ink: "[handwriting]" };

interface Notes {
  /** The contents of form fields and text boxes. */
  readonly fields: readonly Run[];
  readonly comments: readonly Run[];
  readonly pictures: readonly Picture[];
  /** The lines through words that somebody has marked for deletion. */
  readonly strikes: readonly Box[];
  readonly links: readonly Box[];
}

export function notesOf(annotations: readonly unknown[], view: Matrix): Notes {
  const pictures: Picture[] = [];
  const strikes: Box[] = [];
  const links: Box[] = [];
  const comments: Run[] = [];
  const fields = annotations.flatMap((annotation) => {
    if (!isPlainRecord(annotation) || annotation.hidden === true || !Array.isArray(annotation.rect)) return [];
    const [x1, y1, x2, y2] = annotation.rect.map(Number);
    const box = boxOf(view, x1 ?? 0, y1 ?? 0, x2 ?? 0, y2 ?? 0);
    const words = textIn(annotation.contentsObj).trim();
    if (annotation.subtype === "StrikeOut") strikes.push(...strikesOf(annotation.quadPoints, view));
    if (annotation.subtype === "Link") links.push(box);
    const name = annotation.fieldType === "Sig" ? "[signature field]" : !words && DRAWN[String(annotation.subtype)];
    // An invisible signature has no size.
    if (name && annotation.hasAppearance === true && box.right > box.left) pictures.push({ ...box, name });
    if (annotation.subtype === "Widget") return fieldRuns(annotation, box);
    if (!words || annotation.subtype === "Link" || annotation.subtype === "Popup") return [];
    // A text box is read like the page's own text.
    if (annotation.subtype === "FreeText") return written(words, box);
    const author = textIn(annotation.titleObj).trim();
    const kind = annotation.subtype === "Caret" ? "Insertion" : "Comment";
    const marked = typeof annotation.overlaidText === "string" ? annotation.overlaidText.trim() : "";
    const text = `(${kind}${author && ` by ${author}`}${marked && ` on “${marked}”`}: ${words.replace(/\s*[\r\n]+\s*/g, " ")})`;
    comments.push({ ...lineIn(box, 0, 1), text, left: box.right, right: box.right });
    return [];
  });
  return { fields, comments, pictures, strikes, links };
}

/** `quads` has the corners of each marked line: first the upper two, from left to right, then the lower two. */
function strikesOf(quads: unknown, view: Matrix): Box[] {
  if (!(quads instanceof Float32Array)) return [];
  return Array.from({ length: quads.length / 8 }, (_, at) => {
    const [left = 0, top = 0, right = 0, , , bottom = 0] = quads.subarray(at * 8);
    return boxOf(view, left, (top + bottom) / 2, right, (top + bottom) / 2);
  });
}

function textIn(value: unknown): string {
  return isPlainRecord(value) && typeof value.str === "string" ? value.str : "";
}

function fieldRuns(field: Record<string, unknown>, box: Box): Run[] {
  const { fieldType, fieldValue, options, exportValue, buttonValue } = field;
  if (field.checkBox === true) return written(fieldValue === exportValue ? "☑" : "□", box);
  if (field.radioButton === true) return written(fieldValue && fieldValue === buttonValue ? "◉" : "○", box);
  if (fieldType !== "Tx" && fieldType !== "Ch") return [];
  const shown = [fieldValue].flat().map((value) => {
    const option = [options].flat().find((one) => isPlainRecord(one) && one.exportValue === value);
    return isPlainRecord(option) ? String(option.displayValue) : String(value ?? "");
  });
  return written(shown.join(", "), box);
}

function written(text: string, box: Box): Run[] {
  const lines = text.split(/\r\n?|\n/);
  return lines.flatMap((line, at) => (line.trim() ? [{ ...lineIn(box, at, lines.length), text: line }] : []));
}

function lineIn({ left, right, top, bottom }: Box, at: number, count: number): Omit<Run, "text"> {
  const height = (bottom - top) / count;
  const size = Math.min(height, LETTER_HEIGHT);
  return { left, right, size, baseline: top + (at + 0.5) * height + size * 0.35 };
}
