/** Reading an op's unchecked fields into typed values. */
import { z } from "zod";
import type { CustomGeometryModel } from "../../ooxml/drawing/portable.ts";
import { isOneOf, isRecord } from "../../shared/index.ts";
import { customGeometryXml, type EmuRect, type ImageSource } from "../file/index.ts";
import { GuidedError, needs, refusal } from "./guided-error.ts";
import type { OpRecord } from "./op.ts";
import { FILE_NUMBER, MAX_INT } from "./ranges.ts";

export const FOUR_SIDES = fourSides(FILE_NUMBER);
export const TEXT_ANCHORS = ["top", "middle", "bottom"] as const;
export const LEGEND_POSITIONS = ["b", "t", "r", "l", "none"] as const;

export function fourSides(side: z.ZodNumber) {
  return z.object({ l: side, t: side, r: side, b: side });
}

/** A value for which null means the same as leaving it out. */
export function nullAsAbsent<T>(schema: z.ZodType<T>) {
  return schema.nullish().transform((value) => value ?? undefined);
}

export function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

export function isNonEmptyText(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}

export function isNonEmptyList(value: unknown): value is unknown[] {
  return Array.isArray(value) && value.length > 0;
}

export function isNonEmptyBytes(value: unknown): value is Uint8Array {
  return value instanceof Uint8Array && value.length > 0;
}

/**
 * Reads a rectangle in EMU. The file format only allows whole numbers, and no negative size, not even for a line that
 * runs up or to the left.
 */
export function emuRect(op: OpRecord, field: string): EmuRect {
  const rect = op[field];
  const side = (name: keyof EmuRect) => {
    const value = isRecord(rect) ? rect[name] : undefined;
    if (!isFiniteNumber(value)) throw needs(op, `"${field}": an EMU rect {x, y, cx, cy}`);
    return Math.round(withinFormat(op, `${field}.${name}`, value));
  };
  const box = { x: side("x"), y: side("y"), cx: side("cx"), cy: side("cy") };
  if (box.cx >= 0 && box.cy >= 0) return box;
  throw refusal(op, `${field}.cx and ${field}.cy must not be negative; use flipElements to mirror an element`);
}

/** Reads a number that is written to the file unchanged. */
export function withinFormat(op: OpRecord, path: string, value: number): number {
  if (Math.abs(value) <= MAX_INT) return value;
  throw refusal(op, `${path} is ${value}, more than the file format can hold; send a number within ±${MAX_INT}`);
}

/** Reads a field as described by `schema`. The error names the first invalid value. */
export function readField<T>(op: OpRecord, field: string, schema: z.ZodType<T>): T {
  const result = schema.safeParse(op[field]);
  if (result.success) return result.data;
  const issue = result.error.issues.map(deepestIssue)[0];
  const steps = issue?.path.map((step) => (typeof step === "number" ? `[${step}]` : `.${String(step)}`)) ?? [];
  throw refusal(op, `${field}${steps.join("")} is not valid (${issue?.message})`);
}

/** The most useful issue of a field with several possible forms: that of the form which the value matched best. */
function deepestIssue(issue: z.core.$ZodIssue): z.core.$ZodIssue {
  const inner = issue.code === "invalid_union" ? issue.errors.flat().find(({ path }) => path.length > 0) : undefined;
  return inner ? { ...inner, path: [...issue.path, ...inner.path] } : issue;
}

/** Reads a text that must not be empty. `expected` completes the sentence "needs …" in the error. */
export function readText(op: OpRecord, field: string, expected = `"${field}"`): string {
  const text = op[field];
  if (!isNonEmptyText(text)) throw needs(op, expected);
  return text;
}

/** Reads an optional text. Undefined for an empty text, and for any value of another type. */
export function optionalText(value: unknown): string | undefined {
  return isNonEmptyText(value) ? value : undefined;
}

export function readChoice<const Choice extends string>(
  op: OpRecord,
  field: string,
  choices: readonly Choice[],
): Choice {
  const value = op[field];
  if (!isOneOf(value, choices)) throw needs(op, `"${field}": ${choices.join("/")}`);
  return value;
}

/** New image bytes with their extension, or the path of an image that the package has. */
export function imageSourceOf(source: unknown): ImageSource | undefined {
  if (!isRecord(source)) return undefined;
  const { bytes, ext, mediaPath } = source;
  if (isNonEmptyBytes(bytes) && typeof ext === "string") return { bytes, ext };
  return isNonEmptyText(mediaPath) ? { mediaPath } : undefined;
}

/** The op's `customGeometry`, if a shape can be built from it. */
export function readCustomGeometry({ customGeometry }: OpRecord): CustomGeometryModel {
  try {
    assertBuilds(customGeometry);
    return customGeometry;
  } catch (error) {
    throw new GuidedError(String(error));
  }
}

function assertBuilds(geometry: unknown): asserts geometry is CustomGeometryModel {
  customGeometryXml(geometry);
}
