/** Finds the lengths in an op, and converts them from canvas pixels to EMU. */

import { compact, EMU_PER_PX, isPlainRecord, mapValues } from "../../shared/index.ts";
import { geometryLooksLikeEmuError, looksLikeEmu, pxToEmu } from "../analysis/index.ts";
import type { OpRecord } from "../ops/index.ts";
import { GuidedError } from "../ops/portable.ts";
import type { Fields } from "./op-paragraphs.ts";

export interface Canvas {
  readonly w: number;
  readonly h: number;
  /** The number of EMU for each pixel. */
  readonly factor: number;
}

/** The side of the canvas to which a length is compared. "min" is the shorter one. */
type Side = "w" | "h" | "min";
type Sides = Readonly<Record<string, Side>>;

const POINT: Sides = { x: "w", y: "h" };
const BOX: Sides = { ...POINT, cx: "w", cy: "h", w: "w", h: "h" };
const DISTANCES: Sides = {
  l: "min",
  t: "min",
  r: "min",
  b: "min",
  blurRad: "min",
  dist: "min",
  radius: "min",
  softEdge: "min",
};
const EFFECT_HOLDERS = ["shadow", "glow", "reflection", "effects"];
const DEFAULT_INSETS_EMU = { l: 91440, t: 45720, r: 91440, b: 45720 };
const MAX_SLIDE_SIDE_PX = 4000;

/** Converts all lengths of an op in place. */
export function convertLengths(op: OpRecord, canvas: Canvas): void {
  if (op.op === "setSlideSize") convertSlideSize(op, canvas);
  else walk(op, op.op, canvas);
}

function looksLikeEmuError({ w, h }: Canvas): Error {
  return new GuidedError(geometryLooksLikeEmuError(w, h));
}

/** Converts a length to EMU. Other values aren't changed, and the engine refuses them. */
function toEmu(value: unknown, side: Side, canvas: Canvas): unknown {
  if (typeof value !== "number") return value;
  if (looksLikeEmu(value, side === "min" ? Math.min(canvas.w, canvas.h) : canvas[side]))
    throw looksLikeEmuError(canvas);
  return pxToEmu(value, canvas.factor);
}

function lengthsIn(record: Fields, sides: Sides, canvas: Canvas): Fields {
  return mapValues(record, (value, key) =>
    Object.hasOwn(sides, key) ? toEmu(value, sides[key] ?? "min", canvas) : value,
  );
}

/** Converts a length whose name in the engine ends with "Emu". It is removed if it isn't a number. */
function renamedLength({ ...record }: Fields, key: string, canvas: Canvas): Fields {
  if (typeof record[key] === "number") record[`${key}Emu`] = toEmu(record[key], "min", canvas);
  delete record[key];
  return record;
}

function walk(value: unknown, opName: string, canvas: Canvas): void {
  if (Array.isArray(value)) for (const item of value) walk(item, opName, canvas);
  if (!isPlainRecord(value)) return;
  for (const [key, field] of Object.entries(value)) {
    const converted = isPlainRecord(field)
      ? convertRecord(key, field, opName, canvas)
      : convertPlain(key, field, opName, canvas);
    if (converted === undefined) {
      walk(field, opName, canvas);
    } else {
      delete value[key];
      Object.assign(value, converted);
    }
  }
}

/** The fields that replace one with a length. Undefined if it isn't a length. */
function convertPlain(key: string, value: unknown, opName: string, canvas: Canvas): Fields | undefined {
  const rule = `${opName}.${key}`;
  if (Array.isArray(value)) {
    if (rule === "addTable.colWidths") return { [key]: value.map((width) => toEmu(width, "w", canvas)) };
    if (rule === "addTable.rowHeights") return { [key]: value.map((height) => toEmu(height, "h", canvas)) };
  }
  if (typeof value !== "number") return undefined;
  if (rule === "setTableRowHeight.h") return { hEmu: toEmu(value, "h", canvas) };
  if (rule === "setTableColWidth.w") return { wEmu: toEmu(value, "w", canvas) };
  if (rule === "pasteElements.dx" || rule === "pasteElements.dy") return { [key]: toEmu(value, "min", canvas) };
  return undefined;
}

function convertRecord(key: string, record: Fields, opName: string, canvas: Canvas): Fields | undefined {
  const rule = `${opName}.${key}`;
  if (key === "offset" || key === "box" || key === "absBox") return { [key]: lengthsIn(record, BOX, canvas) };
  if (key === "p1" || key === "p2") return { [key]: lengthsIn(record, POINT, canvas) };
  if (key === "stroke") return { stroke: renamedLength(record, "width", canvas) };
  if (key === "bodyPr") return { bodyPr: convertBodyProps(record, canvas) };
  if (key === "effects") return { effects: convertEffects(record, canvas) };
  if (rule === "setTableStyle.edit") return { edit: renamedLength(record, "borderWidth", canvas) };
  if (rule === "setTextBodyProps.props") {
    const insets = isPlainRecord(record.insets) ? lengthsIn(record.insets, DISTANCES, canvas) : undefined;
    return { props: compact({ ...record, insets }) };
  }
  if (rule !== "addTable.style" && rule !== "setTableStyle.style") return undefined;
  const { border } = record;
  return { style: isPlainRecord(border) ? { ...record, border: lengthsIn(border, { width: "min" }, canvas) } : record };
}

function convertEffects(effects: Fields, canvas: Canvas): Fields {
  return mapValues(lengthsIn(effects, DISTANCES, canvas), (value, key) =>
    EFFECT_HOLDERS.includes(key) && isPlainRecord(value) ? convertEffects(value, canvas) : value,
  );
}

function convertBodyProps({ insets, ...props }: Fields, canvas: Canvas): Fields {
  if (!isPlainRecord(insets)) return props;
  const insetsEmu: Fields = { ...DEFAULT_INSETS_EMU, ...lengthsIn(insets, DISTANCES, canvas) };
  const bad = Object.keys(DEFAULT_INSETS_EMU).find((side) => !Number.isFinite(insetsEmu[side]));
  if (bad)
    throw new GuidedError(`bodyPr.insets.${bad} must be a finite px number; received ${JSON.stringify(insets[bad])}`);
  return { ...props, insetsEmu };
}

/** Converts a new slide size. It is in pixels of a 96th of an inch, whatever the present size is. */
function convertSlideSize(op: OpRecord, canvas: Canvas): void {
  for (const key of ["cx", "cy"]) {
    const px = op[key];
    if (typeof px !== "number") continue;
    if (px <= 0) throw new GuidedError(`setSlideSize ${key} must be a positive px value`);
    if (px > MAX_SLIDE_SIDE_PX) throw looksLikeEmuError(canvas);
    op[key] = pxToEmu(px, EMU_PER_PX);
  }
}
