import type { ElementAnchor } from "./records/elements.ts";

let counter = 0;

/** The next run-time element id. Ids are unique in the running program and differ from parse to parse. */
export function uid(prefix: string): string {
  return `${prefix}_${(counter++).toString(36)}`;
}

/** The anchor of an element with no text of its own in the slide: a group's child, a preview or a decoration. */
export function detachedAnchor(spIndex = -1): ElementAnchor {
  return { spIndex, originalXml: "", range: [0, 0] };
}
