/** The keys that ops may carry, and the allowed key that a misspelt one was probably meant to be. */
import { OP_DOCS, OP_NAMES, type OpName } from "../catalogue/op-docs.ts";

export const OP_SHARED_FIELDS: readonly string[] = ["op", "target", "unit", "slideIndex", "clientRef"];
export const OP_TARGET_FIELDS: readonly string[] = ["slide", "el", "part", "group"];
/** The fields that only the program itself sets. Errors don't mention them. */
export const INTERNAL_OP_FIELDS: readonly string[] = [
  "themed",
  "adapting",
  "shrinkage",
  "ofColor",
  "keepsSteps",
  "likeCol",
  "copyOf",
  "turnsPages",
];
const NOT_LISTED = [...OP_SHARED_FIELDS, ...INTERNAL_OP_FIELDS];

/** The fields of each strict op, besides the shared ones. */
export const OP_TOP_LEVEL_FIELDS: Readonly<Partial<Record<OpName, readonly string[]>>> = Object.fromEntries(
  OP_NAMES.flatMap((name) => {
    const { strict, fields = {}, ownFields = [] } = OP_DOCS[name];
    const requested = Object.keys(fields).filter((field) => !NOT_LISTED.includes(field));
    return strict ? [[name, [...requested, ...ownFields]]] : [];
  }),
);

/** The keys that some op has, and that therefore never count as misspelt. */
export const KNOWN_OP_FIELDS: ReadonlySet<string> = new Set(Object.values(OP_TOP_LEVEL_FIELDS).flat());

const MAX_EXTRA_CHARS = 3;
const SUGGESTION_DISTANCE = 2;

/** The only allowed key that differs from `key` by a few additional or missing characters at its end. */
export function nearMissKey(key: string, allowed: readonly string[]): string | undefined {
  return onlyCandidate(
    key,
    allowed,
    (other) =>
      (other.startsWith(key) || key.startsWith(other)) && Math.abs(other.length - key.length) <= MAX_EXTRA_CHARS,
  );
}

/** A near miss, or else the only allowed key within a few typing errors, if these don't make up the whole key. */
export function nearestKey(key: string, allowed: readonly string[]): string | undefined {
  const isNear = (other: string) =>
    editDistance(key, other) <= Math.min(SUGGESTION_DISTANCE, Math.max(key.length, other.length) - 1);
  return nearMissKey(key, allowed) ?? onlyCandidate(key, allowed, isNear);
}

function onlyCandidate(key: string, allowed: readonly string[], fits: (other: string) => boolean): string | undefined {
  const candidates = allowed.filter((other) => other !== key && fits(other));
  return candidates.length === 1 ? candidates[0] : undefined;
}

/** The Levenshtein distance, or infinity as soon as it is certain to be too far for a suggestion. */
function editDistance(a: string, b: string): number {
  if (Math.abs(a.length - b.length) > SUGGESTION_DISTANCE) return Infinity;
  let above = Array.from({ length: b.length + 1 }, (_, j) => j);
  for (let i = 0; i < a.length; i++) {
    const row = [i + 1];
    for (let j = 0; j < b.length; j++) {
      const substituted = (above[j] ?? 0) + (a[i] === b[j] ? 0 : 1);
      row.push(Math.min(substituted, (above[j + 1] ?? 0) + 1, (row[j] ?? 0) + 1));
    }
    if (Math.min(...row) > SUGGESTION_DISTANCE) return Infinity;
    above = row;
  }
  return above[b.length] ?? 0;
}
