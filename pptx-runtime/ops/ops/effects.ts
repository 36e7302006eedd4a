/** The op that sets and clears an element's shadow, glow, reflection and soft edge. */
import { z } from "zod";
import { isRecord } from "../../../shared/index.ts";
import { type EffectsPatch, setElementEffects } from "../../file/index.ts";
import { readField } from "../fields.ts";
import { elementSent, type GuidedError, needs, refusal } from "../guided-error.ts";
import { defineOp, type OpRecord } from "../op.ts";
import { FACTOR, FILE_NUMBER, SKEW_DEGREES } from "../ranges.ts";
import { editTarget, resolveElementOrChild } from "../targets.ts";

/** A blur, distance or direction that is zero if it is missing. */
const ZERO_BY_DEFAULT = FILE_NUMBER.default(0);

export const SHADOW = z.object({
  color: z.string(),
  blurRad: ZERO_BY_DEFAULT,
  dist: ZERO_BY_DEFAULT,
  dirDeg: ZERO_BY_DEFAULT,
  inner: z.boolean().optional(),
  sx: FACTOR.optional(),
  sy: FACTOR.optional(),
  kxDeg: SKEW_DEGREES.optional(),
  kyDeg: SKEW_DEGREES.optional(),
  algn: z.enum(["tl", "t", "tr", "l", "ctr", "r", "bl", "b", "br", ""]).optional(),
});
export const GLOW = z.object({ color: z.string(), radius: FILE_NUMBER });
const REFLECTION = z.object({
  blurRad: ZERO_BY_DEFAULT,
  startA: z.number(),
  endPos: z.number(),
  dist: ZERO_BY_DEFAULT,
});

const EFFECTS = z.object({
  shadow: SHADOW.nullish(),
  glow: GLOW.nullish(),
  reflection: REFLECTION.nullish(),
  softEdge: FILE_NUMBER.nullish(),
});

/** The effects and their fields. One without `keys` is a plain number. */
const EFFECT_SHAPES: readonly { kind: string; keys?: string[]; signature: string }[] = [
  {
    kind: "shadow",
    keys: Object.keys(SHADOW.shape),
    signature: '{color:"#RRGGBB(AA)",blurRad,dist,dirDeg,inner?,sx?,sy?,kxDeg?,kyDeg?,algn?}|null',
  },
  { kind: "glow", keys: Object.keys(GLOW.shape), signature: "{color,radius}|null" },
  {
    kind: "reflection",
    keys: Object.keys(REFLECTION.shape),
    signature: "{blurRad,startA(0..1),endPos(0..1),dist}|null",
  },
  { kind: "softEdge", signature: "EMU number|null" },
];
const EFFECT_KINDS = EFFECT_SHAPES.map(({ kind }) => kind);
const EFFECT_SHAPE_SUMMARY = EFFECT_SHAPES.map(({ kind, signature }) => `${kind}:${signature}`).join(", ");
const AT_LEAST_ONE = `with at least one of ${EFFECT_KINDS.join("/")} (null clears)`;

export const EFFECT_OPS = {
  setEffects: defineOp({
    scope: "slide",
    setsColors: true,
    validate: (op, ctx) => ({ target: resolveElementOrChild(ctx, op), effects: readEffects(op) }),
    apply({ target, effects }, _ctx, op) {
      if (!editTarget(target, (slide, id) => setElementEffects(slide, id, effects)))
        throw refusal(op, `${elementSent(op)} does not support effects`);
      return { after: op.effects };
    },
  }),
};

function readEffects(op: OpRecord): EffectsPatch {
  const { effects } = op;
  if (!isRecord(effects)) throw needs(op, `"effects": an object ${AT_LEAST_ONE}`);
  const strays = unknownKeys(effects, EFFECT_KINDS);
  if (strays) {
    throw misshapen(
      op,
      `effects has unknown field(s) [${strays}] — the engine silently drops what it doesn't recognize, so a typo would no-op`,
    );
  }
  if (EFFECT_KINDS.every((kind) => effects[kind] === undefined)) throw needs(op, `"effects" ${AT_LEAST_ONE}`);
  for (const { kind, keys } of EFFECT_SHAPES) {
    const problem = effectProblem(effects[kind], keys);
    if (problem) throw misshapen(op, `effects.${kind} ${problem}`);
  }
  return readField(op, "effects", EFFECTS);
}

function effectProblem(effect: unknown, keys: readonly string[] | undefined): string | undefined {
  if (effect === undefined || effect === null) return undefined;
  if (!keys) return typeof effect === "number" ? undefined : `must be an EMU number or null — got ${typeof effect}`;
  if (!isRecord(effect)) return `must be an object or null — got ${typeof effect}`;
  const strays = unknownKeys(effect, keys);
  return strays && `has unknown field(s) [${strays}] — they are silently dropped, so the effect would no-op`;
}

function unknownKeys(record: object, known: readonly string[]): string {
  return Object.keys(record)
    .filter((key) => !known.includes(key))
    .join(", ");
}

function misshapen(op: OpRecord, problem: string): GuidedError {
  return refusal(op, `${problem}. Valid shapes: ${EFFECT_SHAPE_SUMMARY}`);
}
