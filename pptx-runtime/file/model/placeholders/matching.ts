/** Finds the counterpart of a slide's placeholder among those of a layout or master. */
import { isOneOf } from "../../../../shared/index.ts";
import type { PlaceholderEntry, PlaceholderMap } from "../records/inheritance.ts";

/** The type of a placeholder without one. */
export const UNTYPED_PLACEHOLDER = "body";
export const TITLE_TYPES: ReadonlySet<string> = new Set(["title", "ctrTitle"]);
export const HEADING_TYPES: ReadonlySet<string> = new Set([...TITLE_TYPES, "subTitle"]);
const BODY_TYPES: ReadonlySet<string> = new Set(["body", "subTitle", "obj", ""]);
/** The placeholders that `p:hf` switches on and off by attributes of the same names. */
export const FOOTER_TYPES = ["ftr", "sldNum", "dt"] as const;

export function isFooterType(type: string | undefined): boolean {
  return isOneOf(type, FOOTER_TYPES);
}

export function placeholderFamily(type = UNTYPED_PLACEHOLDER): "title" | "body" | "other" {
  if (TITLE_TYPES.has(type)) return "title";
  return BODY_TYPES.has(type) ? "body" : "other";
}

/**
 * Finds the placeholder with the same type and index, even if it has no properties, since these then come from the
 * master and not from a similar placeholder. If there is none, this is the first candidate with the same index, or else
 * with the same type, or else of the same kind.
 */
export function findCounterpart(
  map: PlaceholderMap | undefined,
  type = UNTYPED_PLACEHOLDER,
  idx = "",
  isCandidate = (entry: PlaceholderEntry) => !entry.bare,
  matchIdxAlone = true,
): PlaceholderEntry | undefined {
  const exact = map?.entries.find((entry) => entry.type === type && entry.idx === idx);
  if (exact || !map) return exact;
  const family = placeholderFamily(type);
  const candidates = map.entries.filter(isCandidate);
  // Masters number their footers from 2 to 4, and layouts their text columns as well, so the same index doesn't mean
  // anything there.
  const sharesIdx = (entry: PlaceholderEntry) => entry.idx === idx && (family === "other" || !isFooterType(entry.type));
  return (
    (matchIdxAlone && idx !== "" ? candidates.find(sharesIdx) : undefined) ??
    candidates.find((entry) => entry.type === type) ??
    (family === "other" ? undefined : candidates.find((entry) => isOfKin(entry.type, type)))
  );
}

/**
 * Tells whether a placeholder can inherit from another type. Subtitles have a format of their own, so nothing else
 * inherits from them.
 */
function isOfKin(type: string, askedBy: string): boolean {
  return placeholderFamily(type) === placeholderFamily(askedBy) && (type !== "subTitle" || askedBy === "subTitle");
}

/** Whether a property is inherited even if only the index is the same. */
const MATCHES_IDX_ALONE = {
  transform: true,
  textStyle: true,
  anchor: false,
  isCentered: false,
  insets: false,
  autofit: false,
} as const;

/**
 * A property of the exact counterpart. If there is none, this is the property of the most similar placeholder that has
 * it.
 */
export function findInMap<Property extends keyof typeof MATCHES_IDX_ALONE>(
  map: PlaceholderMap | undefined,
  property: Property,
  type: string | undefined,
  idx: string | undefined,
): PlaceholderEntry[Property] | undefined {
  const hasProperty = (entry: PlaceholderEntry) => entry[property] !== undefined;
  return findCounterpart(map, type, idx, hasProperty, MATCHES_IDX_ALONE[property])?.[property];
}
