/** Writes the fill and the lines of a cell, which are the children of its `a:tcPr`. */

import {
  appendAttr,
  childSpans,
  insertChildAfter,
  removeChildren,
  replaceInner,
  rootSpan,
  sliceSpan,
  withEndTag,
} from "../../../../ooxml/index.ts";
import { EMU_PER_PT } from "../../../../shared/index.ts";
import { FILL_TAGS, opaqueFillXml } from "../paint/fill.ts";
import { fromLineWidth } from "../units.ts";
import type { TableStyleEdit } from "./style-edit.ts";

interface Child {
  readonly name: string;
  readonly xml: string;
}

export type CellEdge = "a:lnL" | "a:lnR" | "a:lnT" | "a:lnB";

const EDGES: readonly string[] = ["a:lnL", "a:lnR", "a:lnT", "a:lnB"] satisfies CellEdge[];
const LINES = [...EDGES, "a:lnTlToBr", "a:lnBlToTr"];
const SCHEMA_ORDER = [...LINES.map((line) => [line]), ["a:cell3D"], FILL_TAGS, ["a:headers"], ["a:extLst"]];
const NO_FILL_XML = "<a:noFill/>";

/**
 * Applies an edit to an `a:tcPr`, with its children in the schema's order. An "outer" border is only on the
 * `outerEdges`.
 */
export function applyTcPrEdit(tcPr: string, edit: TableStyleEdit, outerEdges: readonly CellEdge[]): string {
  const root = rootSpan(tcPr);
  if (!root) return tcPr;
  let children = childSpans(tcPr, root).map((span): Child => ({ name: span.name, xml: sliceSpan(tcPr, span) }));
  if (edit.clearDirectFormatting) children = without(children, [...FILL_TAGS, ...LINES]);
  if (edit.shadingColor !== undefined) children = [...without(children, FILL_TAGS), ...shading(edit.shadingColor)];
  children =
    edit.borderPreset === undefined
      ? children.map((child) => (LINES.includes(child.name) ? restyledLine(child, edit) : child))
      : [...without(children, EDGES), ...presetLines(edit, outerEdges)];
  const content = children.sort((a, b) => rank(a) - rank(b)).map((child) => child.xml);
  return withEndTag(replaceInner(tcPr, root, content.join("")));
}

function without(children: readonly Child[], names: readonly string[]): Child[] {
  return children.filter((child) => !names.includes(child.name));
}

function rank({ name }: Child): number {
  const index = SCHEMA_ORDER.findIndex((names) => names.includes(name));
  return index < 0 ? SCHEMA_ORDER.length : index;
}

function shading(color: string | null): Child[] {
  if (!color) return [];
  return [
    color === "none" ? { name: "a:noFill", xml: NO_FILL_XML } : { name: "a:solidFill", xml: opaqueFillXml(color) },
  ];
}

function presetLines(edit: TableStyleEdit, outerEdges: readonly CellEdge[]): Child[] {
  const lines = (edges: readonly string[], width: number, fill: string) =>
    edges.map((name) => ({ name, xml: `<${name} w="${fromLineWidth(width)}">${fill}</${name}>` }));
  // The lines are written as invisible ones. Without them, those of the table style would be visible.
  if (edit.borderPreset === "none") return lines(EDGES, 0, NO_FILL_XML);
  if (!edit.borderPreset || !edit.borderColor) return [];
  const edges = edit.borderPreset === "all" ? EDGES : outerEdges;
  return lines(edges, edit.borderWidthEmu ?? EMU_PER_PT, opaqueFillXml(edit.borderColor));
}

function restyledLine({ name, xml }: Child, { borderColor, borderWidthEmu }: TableStyleEdit): Child {
  let line = xml;
  if (typeof borderWidthEmu === "number") line = appendAttr(withEndTag(line), "w", fromLineWidth(borderWidthEmu));
  if (borderColor !== undefined) {
    const fill = borderColor === null ? NO_FILL_XML : opaqueFillXml(borderColor);
    line = insertChildAfter(removeChildren(line, FILL_TAGS), [], fill);
  }
  return { name, xml: line };
}
