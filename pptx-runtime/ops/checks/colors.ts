/**
 * Normalises colours, which senders write in several ways. Ops get a single form: "#" and upper-case digits, or the
 * field's value for "none".
 */
import { isPlainRecord, isRecord, mapValues } from "../../../shared/index.ts";
import { GuidedError } from "../guided-error.ts";
import type { OpRecord } from "../op.ts";

const HEX = /^#?([0-9a-f]{6})$/i;
const HEX_OR_ALPHA = /^#?([0-9a-f]{6}|[0-9a-f]{8})$/i;
const NO_FILL = /^(none|transparent|nofill)$/i;
const ALPHA_PATH = /\.(effects\.(shadow|glow)|fill\.stops\[\d+\])\.color$/;
const NO_FILL_NOTICE = "已归一为无填充。";
const DEFAULT_COLOR_NOTICE = "已恢复为默认颜色。";

const PLAIN_COLOR_FIELDS: ReadonlySet<string> = new Set(["color", "bulletColor", "backgroundColor", "lineColor"]);
const COLOR_LISTS: ReadonlySet<string> = new Set(["seriesColors", "pointColors", "colorScheme"]);

interface ColorRule {
  readonly alpha?: boolean;
  /**
   * The value for null or a word for "no colour", whereas `undefined` removes the field. Without `cleared`, these are
   * refused.
   */
  readonly cleared?: { readonly to: unknown; readonly notice: string };
}

const OPAQUE: ColorRule = {};
const DEFAULTABLE: ColorRule = { cleared: { to: null, notice: DEFAULT_COLOR_NOTICE } };
const clearsTo = (to: unknown): ColorRule => ({ cleared: { to, notice: NO_FILL_NOTICE } });

/** The check of one op. */
interface Walk {
  readonly opName: string;
  /** The path of the op itself. */
  readonly base: string;
  readonly notices: string[];
}

/** A new tree that shares only byte buffers with `op`, and a notice for each colour that was cleared. */
export function normalizeOpColors(op: OpRecord, index: number): { op: OpRecord; notices: string[] } {
  const walk: Walk = { opName: op.op, base: `ops[${index}]`, notices: [] };
  const fields = walkRecord(withClearedStroke(withFillAlias(op, walk), walk), walk.base, walk);
  return { op: { ...fields, op: op.op }, notices: walk.notices };
}

function withFillAlias(op: OpRecord, { base }: Walk): OpRecord {
  if (op.op !== "addElement" || op.fillColor === undefined) return op;
  if (op.fill !== undefined) throw new GuidedError(`${base}.fillColor: ambiguous with ${base}.fill; provide one color`);
  return { ...op, fillColor: undefined, fill: op.fillColor };
}

function withClearedStroke(op: OpRecord, { base, notices }: Walk): OpRecord {
  if ((op.op !== "addElement" && op.op !== "setStroke") || !isClearing(op.stroke)) return op;
  notices.push(`${base}.stroke ${NO_FILL_NOTICE}`);
  return { ...op, stroke: op.op === "setStroke" ? null : undefined };
}

function walkRecord(record: Record<string, unknown>, path: string, walk: Walk): Record<string, unknown> {
  const fields = Object.entries(record).map(([key, value]) => [key, walkField(key, value, `${path}.${key}`, walk)]);
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined));
}

function walkField(key: string, value: unknown, path: string, walk: Walk): unknown {
  const rule = ruleFor(key, value, path, walk);
  if (rule) return color(value, path, rule, walk);
  if (COLOR_LISTS.has(key)) return Array.isArray(value) ? colorList(value, path, walk) : value;
  if (key === "colors" && isRecord(value))
    return mapValues(value, (slot, name) => color(slot, `${path}.${name}`, OPAQUE, walk));
  return walkValue(value, path, walk);
}

function walkValue(value: unknown, path: string, walk: Walk): unknown {
  if (Array.isArray(value)) return value.map((item, i) => walkValue(item, `${path}[${i}]`, walk));
  return isPlainRecord(value) ? walkRecord(value, path, walk) : value;
}

/** The rule for a field. Undefined if it doesn't hold a single colour. */
function ruleFor(key: string, value: unknown, path: string, { opName, base }: Walk): ColorRule | undefined {
  switch (key) {
    case "fill":
      if (isRecord(value) || (opName !== "setFill" && opName !== "addElement")) return undefined;
      return { ...clearsTo(opName === "setFill" ? "none" : undefined), alpha: true };
    case "stroke":
      return opName === "addElement" && typeof value === "string" ? OPAQUE : undefined;
    case "shadingColor":
      return clearsTo("none");
    case "borderColor":
      return clearsTo(null);
    case "textColor":
      return opName === "setChart" ? DEFAULTABLE : OPAQUE;
    case "fillColor":
      return clearsTo(path === `${base}.fillColor` ? undefined : "");
    case "from":
    case "to":
      return opName === "setBackground" ? OPAQUE : undefined;
    default:
      return PLAIN_COLOR_FIELDS.has(key) ? { alpha: ALPHA_PATH.test(path) } : undefined;
  }
}

/** Checks a list of colours: one for each series, or a list of them for each. */
function colorList(list: readonly unknown[], path: string, walk: Walk): unknown[] {
  return list.map((item, i) =>
    Array.isArray(item)
      ? item.map((point, j) => color(point, `${path}[${i}][${j}]`, DEFAULTABLE, walk))
      : color(item, `${path}[${i}]`, DEFAULTABLE, walk),
  );
}

function color(value: unknown, path: string, { alpha, cleared }: ColorRule, { notices }: Walk): unknown {
  if (value === undefined) return undefined;
  if (cleared && isClearing(value)) {
    notices.push(`${path} ${cleared.notice}`);
    return cleared.to;
  }
  const digits = typeof value === "string" ? (alpha ? HEX_OR_ALPHA : HEX).exec(value)?.[1] : undefined;
  if (digits) return `#${digits.toUpperCase()}`;
  const hint = isClearing(value) ? " Use null only where clearing fill is supported." : "";
  throw new GuidedError(
    `${path}: expected "#RRGGBB" (for example "#336699"); received ${JSON.stringify(value)}.${hint}`,
  );
}

function isClearing(value: unknown): boolean {
  return value === null || (typeof value === "string" && NO_FILL.test(value));
}
