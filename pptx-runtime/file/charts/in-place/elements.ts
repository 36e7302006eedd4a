/** Adds, changes and removes elements of a chart part, in the order of its schema. */

import type { SpanPatch } from "../text/span-patches.ts";
import type { XmlSpanNode } from "../text/span-tree.ts";
import { settingsXml } from "../write/fragments.ts";

export function spanOf({ start, end }: XmlSpanNode): { start: number; end: number } {
  return { start, end };
}

export const removing = (node: XmlSpanNode | undefined): SpanPatch[] => (node ? [{ ...spanOf(node), text: "" }] : []);

export const replacing = (node: XmlSpanNode, text: string): SpanPatch[] => [{ ...spanOf(node), text }];

/** Adds a child in front of the first one that is listed in `later`. */
export function adding(parent: XmlSpanNode, text: string, later: readonly string[]): SpanPatch[] {
  const start = parent.children.find(({ name }) => later.includes(name.slice(2)))?.start ?? parent.closeStart;
  return [{ start, end: start, text }];
}

/** Sets a child that has only a `val`, or adds it. */
export function setting(
  parent: XmlSpanNode,
  name: string,
  val: string | number,
  later: readonly string[],
): SpanPatch[] {
  const [held, text] = [parent.child(`c:${name}`), settingsXml({ [name]: val })];
  return held ? replacing(held, text) : adding(parent, text, later);
}
