/** Checks the arguments of the edit functions, and converts them to the form of edit scripts. */
import { compact, isOneOf, resolveStressMarks, sumOf, unlessEmpty } from "../../../shared/index.ts";
import { isCjkFontFamily } from "../../file/portable.ts";
import type { ScriptStyle } from "../../ops/index.ts";
import type { Budget } from "../language/budget.ts";
import { toNumber } from "../language/conversions.ts";
import { isScriptRecord, type ScriptRecord, type Value } from "../language/values.ts";

const STROKE_FIELDS = ["color", "widthPt"];
const STYLE_FIELDS = ["fontSize", "color", "bold", "italic", "underline", "fontFamily", "eaFont", "align"];
const ALIGNMENTS = ["left", "center", "right"] as const;
/**
 * The work for the layout of texts, which follows the run in the same thread. A short script can create a very long
 * text.
 */
const LAYOUT_WORK = { perParagraph: 8192, perCharacter: 256 };

/** A call of an edit function. */
export interface EditCall {
  /** The beginning of messages, such as `setFill("e_2")`. */
  readonly name: string;
  readonly budget: Budget;
  readonly fontPxToPt: (px: number) => number;
}

export function refuse({ name }: EditCall, problem: string): never {
  throw new Error(`${name}: ${problem}`);
}

export function readNumber(call: EditCall, what: string, value: Value): number {
  const number = isScriptRecord(value) ? Number.NaN : toNumber(value, call.budget);
  return Number.isFinite(number) ? number : refuse(call, `${what} is not a valid number`);
}

/** The fields of a value. Empty if it isn't a record. */
export function fieldsOf(value: Value): ScriptRecord {
  return isScriptRecord(value) ? value : {};
}

/**
 * The fields of a record. Unknown ones are refused, since a misspelt field would be ignored otherwise, and the change
 * reported as done.
 */
export function knownFieldsOf(call: EditCall, patch: Value, known: readonly string[]): ScriptRecord {
  const fields = fieldsOf(patch);
  const unknown = Object.keys(fields).find((key) => !known.includes(key));
  return unknown === undefined
    ? fields
    : refuse(call, `there is no field "${unknown}"; the fields are ${known.join(", ")}`);
}

export function readFill(call: EditCall, fill: Value): string {
  return fill === "none" ? fill : (colorOf(fill) ?? refuse(call, "fill must be #RRGGBB or 'none'"));
}

export function readStroke(call: EditCall, stroke: Value): { color: string; widthPt: number } | null {
  if (stroke === null || stroke === undefined) return null;
  const { color = "#000000", widthPt = 1 } = knownFieldsOf(call, stroke, STROKE_FIELDS);
  return { color: readColor(call, color), widthPt: readPositive(call, "widthPt", widthPt) };
}

export function readStyle(call: EditCall, patch: Value): ScriptStyle {
  const fields = knownFieldsOf(call, patch, STYLE_FIELDS);
  const given = <Read>(key: string, read: (value: Value) => Read) =>
    fields[key] === undefined ? undefined : read(fields[key]);
  const style = unlessEmpty<ScriptStyle>({
    fontSize: given("fontSize", (size) => call.fontPxToPt(readPositive(call, "fontSize", size))),
    color: given("color", (color) => readColor(call, color)),
    bold: given("bold", Boolean),
    italic: given("italic", Boolean),
    underline: given("underline", Boolean),
    fontFamily: given(
      "fontFamily",
      (family) => nonEmptyText(family) ?? refuse(call, "fontFamily must be a non-empty string"),
    ),
    eaFont: given("eaFont", (family) =>
      family === null || (typeof family === "string" && isCjkFontFamily(family))
        ? family
        : refuse(call, "eaFont must be a CJK font family name or null"),
    ),
    align: given("align", (align) =>
      isOneOf(align, ALIGNMENTS) ? align : refuse(call, "align must be one of left/center/right"),
    ),
  });
  return style ?? refuse(call, `pass at least one style field (${STYLE_FIELDS.join("/")})`);
}

/**
 * Reads paragraphs. Fields that aren't checked here, such as a paragraph's own runs, are checked when the edit is
 * applied.
 */
export function readParagraphs(call: EditCall, content: Value): object[] {
  const items = typeof content === "string" ? content.split("\n") : content;
  if (!Array.isArray(items) || items.length === 0)
    refuse(call, "the argument must be a string or a non-empty paragraph array");
  call.budget.spend(items.length * LAYOUT_WORK.perParagraph + textLength(items) * LAYOUT_WORK.perCharacter);
  const paragraphs = items.map(
    (item, index): Record<string, unknown> =>
      typeof item === "string" ? { runs: [{ text: item }] } : readParagraph(call, fieldsOf(item), index + 1),
  );
  resolveStressMarks(paragraphs, "rewritten");
  return paragraphs;
}

/** The length of all texts in a value. Each item counts for one more, since a run may be empty. */
function textLength(value: Value): number {
  if (typeof value === "string") return value.length;
  const inner = Array.isArray(value) ? value : Object.values(fieldsOf(value));
  return inner.length + sumOf(inner.map(textLength));
}

function readParagraph(call: EditCall, paragraph: ScriptRecord, number: number): Record<string, unknown> {
  const { runs, text, fontSize, eaFont, color, align } = paragraph;
  if (Array.isArray(runs)) {
    const inPoints = (run: Value) =>
      isScriptRecord(run) && typeof run.fontSize === "number"
        ? { ...run, fontSize: call.fontPxToPt(run.fontSize) }
        : run;
    return { ...paragraph, runs: runs.map(inPoints) };
  }
  if (typeof text !== "string") refuse(call, `paragraph ${number} is missing a text string`);
  const flag = (key: string) => (paragraph[key] ? true : undefined);
  const run = compact({
    text,
    bold: flag("bold"),
    italic: flag("italic"),
    underline: flag("underline"),
    fontSize:
      fontSize === undefined ? undefined : call.fontPxToPt(readNumber(call, `paragraph ${number} fontSize`, fontSize)),
    fontFamily: nonEmptyText(paragraph.fontFamily),
    eaFont: eaFont === null ? null : nonEmptyText(eaFont),
    color: colorOf(color) ?? nonEmptyText(color),
  });
  return { runs: [run], ...(isOneOf(align, ALIGNMENTS) && { align }) };
}

function readPositive(call: EditCall, what: string, value: Value): number {
  const number = readNumber(call, what, value);
  return number > 0 ? number : refuse(call, `${what} must be > 0`);
}

function readColor(call: EditCall, value: Value): string {
  return colorOf(value) ?? refuse(call, "color must be #RRGGBB");
}

function colorOf(value: Value): string | undefined {
  const digits = typeof value === "string" ? /^#?([0-9a-f]{6})$/i.exec(value.trim())?.[1] : undefined;
  return digits && `#${digits}`;
}

function nonEmptyText(value: Value): string | undefined {
  return typeof value === "string" && value !== "" ? value : undefined;
}
