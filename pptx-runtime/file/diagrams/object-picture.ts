import type { XmlElement } from "../../../ooxml/index.ts";

const MAX_DEPTH = 6;

/** The preview picture of an embedded object, which is somewhere in its graphic data. */
export function findDescendantPic(node: XmlElement | undefined, depth = 0): XmlElement | undefined {
  if (!node || depth > MAX_DEPTH) return undefined;
  const own = node.child("p:pic");
  if (own) return own;
  for (const name of new Set(node.children.map((child) => child.name))) {
    for (const child of node.all(name)) {
      const found = findDescendantPic(child, depth + 1);
      if (found) return found;
    }
  }
  return undefined;
}
