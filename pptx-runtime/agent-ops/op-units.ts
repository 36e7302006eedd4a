/** Converts ops from canvas pixels to the engine's EMU and points. EMU from an agent are a mistake, and are refused. */

import { deepCopy, isOneOf, isPlainRecord, mapValues } from "../../shared/index.ts";
import { GEOMETRY_PX_ERROR, pxToPt } from "../analysis/index.ts";
import type { OpRecord } from "../ops/index.ts";
import { GuidedError } from "../ops/portable.ts";
import { ptToPx } from "../render/portable.ts";
import { normalizeOpFields } from "./op-fields.ts";
import { type Canvas, convertLengths } from "./op-lengths.ts";
import { type Fields, LITERAL_NEWLINE_NOTICE, runsOf, withRealLineBreaks } from "./op-paragraphs.ts";

export type Unit = "px" | "canvas_px" | "emu";

const PIXEL_NAMES = new Map([
  ["widthEmu", "width"],
  ["hEmu", "h"],
  ["wEmu", "w"],
  ["insetsEmu", "insets"],
  ["borderWidthEmu", "borderWidth"],
]);

export function normalizeOpUnits(
  ops: readonly OpRecord[],
  unit: Unit | undefined,
  canvas: Canvas,
  hints: string[] = [],
): OpRecord[] {
  if (unit === "emu") throw new GuidedError(GEOMETRY_PX_ERROR);
  if (ops.length > 1 && ops.some(({ op }) => op === "setSlideSize")) {
    throw new GuidedError(
      "setSlideSize must be the only op in its batch; read the new canvas before applying further edits.",
    );
  }
  // The corrected ops are copies, so the following steps can change them in place.
  return normalizeOpFields(ops, hints).map(({ unit: ownUnit, ...op }, index) => {
    const path = `ops[${index}]`;
    if (convertLiteralNewlines(op)) hints.push(`${path}: ${LITERAL_NEWLINE_NOTICE}`);
    if (ownUnit === "emu") throw new GuidedError(GEOMETRY_PX_ERROR);
    acceptEmuInsets(op, path, canvas.factor, hints);
    forEachRecord(op, refuseEmuNames);
    convertLengths(op, canvas);
    forEachRecord(op, (record, key) => convertFontSize(record, key === "font", canvas.factor));
    // Agents only read the size of a text's largest letters.
    if (op.op === "setFont" && isPlainRecord(op.font) && op.font.fontSizePt !== undefined) op.keepsSteps = true;
    if (op.op === "applyTheme") op.turnsPages = true;
    return op;
  });
}

/**
 * The ops with all letters of new texts in pixels, since their looks are compared with those of pages. `scale` is that of
 * the rendered pages.
 */
export function withPixelSizes(ops: readonly OpRecord[], scale: number): OpRecord[] {
  const sized = [...deepCopy(ops)];
  for (const { fields } of sized.flatMap((op) => runsOf(op, ""))) {
    const { fontSizePt, fontSize } = fields;
    if (typeof fontSizePt !== "number" || fontSize !== undefined) continue;
    delete fields.fontSizePt;
    fields.fontSize = ptToPx(fontSizePt, scale);
  }
  return sized;
}

/** Calls `visit` for all records in a value. `key` is the name of the field with the record. */
function forEachRecord(value: unknown, visit: (record: Fields, key?: string) => void, key?: string): void {
  if (Array.isArray(value)) for (const item of value) forEachRecord(item, visit);
  if (!isPlainRecord(value)) return;
  visit(value, key);
  for (const [name, field] of Object.entries(value)) forEachRecord(field, visit, name);
}

/** Replaces escaped line breaks in an op. Returns whether there were any. */
function convertLiteralNewlines(op: OpRecord): boolean {
  const convert = (holder: Fields, key: string) => {
    const text = holder[key];
    if (typeof text === "string") holder[key] = withRealLineBreaks(text);
    return holder[key] !== text;
  };
  if (op.op === "findReplace") return convert(op, "replace");
  if (!isOneOf(op.op, ["setText", "addElement", "setTableCell", "addTable"])) return false;
  return runsOf(op, "").filter(({ fields }) => convert(fields, "text")).length > 0;
}

/** Accepts insets in EMU, which models know from the file format. This is the only field for which EMU are allowed. */
function acceptEmuInsets(op: OpRecord, path: string, factor: number, hints: string[]): void {
  if (op.op !== "setTextBodyProps" && op.op !== "addElement") return;
  const name = op.op === "addElement" ? "bodyPr" : "props";
  const owner = op[name];
  if (!isPlainRecord(owner) || !isPlainRecord(owner.insetsEmu)) return;
  if ("insets" in owner) throw new GuidedError(`${path}.${name}.insetsEmu conflicts with ${name}.insets`);
  owner.insets = mapValues(owner.insetsEmu, (side) => (typeof side === "number" ? side / factor : side));
  delete owner.insetsEmu;
  hints.push(`${path}.${name}.insetsEmu (EMU) → ${name}.insets (px)`);
}

function refuseEmuNames(record: Fields): void {
  for (const [key, pixelName] of PIXEL_NAMES) {
    if (!(key in record)) continue;
    throw new GuidedError(
      pixelName in record
        ? `record carries both ${pixelName} (px) and ${key} (EMU); pass ${pixelName} only`
        : `${key} is EMU; this surface is px — pass ${pixelName} instead`,
    );
  }
}

/**
 * Converts a font size to points. In the engine, its name is `fontSizePt` in a font patch, and `fontSize` everywhere
 * else.
 */
function convertFontSize(record: Fields, isFontPatch: boolean, factor: number): void {
  const { fontSize, fontSizePt } = record;
  if (typeof fontSize === "number" && typeof fontSizePt === "number") {
    throw new GuidedError("record carries both fontSize (px) and fontSizePt (pt); pass exactly one");
  }
  const points = typeof fontSize === "number" ? pxToPt(fontSize, factor) : fontSizePt;
  if (typeof points !== "number") return;
  delete record.fontSize;
  delete record.fontSizePt;
  record[isFontPatch ? "fontSizePt" : "fontSize"] = points;
}
