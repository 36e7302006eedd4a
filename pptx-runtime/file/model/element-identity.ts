import type { ElementAnchor } from "./records/elements.ts";

let counter = 0;

/** Creates an id for an element. It is unique in the running program, and new at every parse. */
export function uid(prefix: string): string {
  return `${prefix}_${(counter++).toString(36)}`;
}

/** The anchor of an element without its own XML in the slide: a group's child, a preview or a decoration. */
export function detachedAnchor(spIndex = -1): ElementAnchor {
  return { spIndex, originalXml: "", range: [0, 0] };
}
