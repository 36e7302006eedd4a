/** Finds the counterpart of a slide's placeholder among those of a layout or master. */
import type { PlaceholderEntry, PlaceholderMap } from "../records/inheritance.ts";

/** The type of a placeholder that names none. */
export const UNTYPED_PLACEHOLDER = "body";
export const TITLE_TYPES: ReadonlySet<string> = new Set(["title", "ctrTitle"]);
export const BODY_TYPES: ReadonlySet<string> = new Set(["body", "subTitle", "obj", ""]);

export function placeholderFamily(type = UNTYPED_PLACEHOLDER): "title" | "body" | "other" {
  if (TITLE_TYPES.has(type)) return "title";
  return BODY_TYPES.has(type) ? "body" : "other";
}

/** The first entry of the same type and index, else the same index, else the same type, else the same family. */
export function findCounterpart(
  entries: readonly PlaceholderEntry[] = [],
  type = UNTYPED_PLACEHOLDER,
  idx = "",
  matchIdxAlone = true,
): PlaceholderEntry | undefined {
  const family = placeholderFamily(type);
  return (
    entries.find((entry) => entry.type === type && entry.idx === idx) ??
    (matchIdxAlone && idx !== "" ? entries.find((entry) => entry.idx === idx) : undefined) ??
    entries.find((entry) => entry.type === type) ??
    (family === "other" ? undefined : entries.find((entry) => placeholderFamily(entry.type) === family))
  );
}

/** Anchor and insets don't pass between placeholders that share nothing but their index. */
const MATCHES_IDX_ALONE = { transform: true, textStyle: true, anchor: false, insets: false } as const;

/**
 * A property of the best counterpart among the placeholders that have it. One of the same type and index settles it
 * even without: it leaves the property to the master, not to a neighbour.
 */
export function findInMap<Property extends keyof typeof MATCHES_IDX_ALONE>(
  map: PlaceholderMap | undefined,
  property: Property,
  type: string | undefined,
  idx: string | undefined,
): PlaceholderEntry[Property] | undefined {
  const exact = map?.entries.find((entry) => entry.type === (type ?? UNTYPED_PLACEHOLDER) && entry.idx === (idx ?? ""));
  if (exact) return exact[property];
  const candidates = map?.entries.filter((entry) => entry[property] !== undefined);
  return findCounterpart(candidates, type, idx, MATCHES_IDX_ALONE[property])?.[property];
}
