/** Maps each part of the visible text to its bytes in the report's file. */
import type { Nodes, PhrasingContent, Root } from "mdast";
import type { UnitKind } from "../../../../shared/reports/index.ts";
import { mapInlineNode, SourceMapError } from "./inline-map.ts";
import { type ByteSpan, byteBoundaries, type ReportSourceMap, type SourceUnit, spanOf } from "./records.ts";

/** `tree` must be the unmodified result of the parser. */
export function buildReportSourceMap(source: string, tree: Root): ReportSourceMap {
  const boundaries = byteBoundaries(source);
  const units: SourceUnit[] = [];
  const unsupportedRegions: ByteSpan[] = [];

  function leaveOut(node: Nodes) {
    const span = spanOf(node, boundaries);
    if (span) unsupportedRegions.push(span);
  }

  function addUnit(
    node: Nodes,
    kind: UnitKind,
    blocks: readonly (Nodes & { children: PhrasingContent[] })[],
    listDepth?: number,
  ) {
    const span = spanOf(node, boundaries);
    if (!span) return;
    const unit: SourceUnit = { unitId: `u${units.length}`, kind, ...span, listDepth, slots: [], protectedAnchors: [] };
    try {
      for (const inline of blocks.flatMap(({ children }) => children))
        mapInlineNode({ source, boundaries, unit }, inline, []);
      units.push(unit);
    } catch (error) {
      if (!(error instanceof SourceMapError)) throw error;
      blocks.forEach(leaveOut);
    }
  }

  function addBlock(node: Nodes, depth: number) {
    if (node.type === "heading" || node.type === "paragraph") addUnit(node, node.type, [node]);
    else if (node.type === "listItem") {
      addUnit(
        node,
        "list_item",
        node.children.filter((child) => child.type === "paragraph"),
        depth,
      );
      for (const child of node.children) if (child.type !== "paragraph") addBlock(child, depth + 1);
    } else if (node.type === "root" || node.type === "list" || node.type === "blockquote") {
      for (const child of node.children) addBlock(child, depth);
    } else leaveOut(node);
  }

  addBlock(tree, 0);
  const slots = units.flatMap((unit) => unit.slots);
  const protectedAnchors = units.flatMap((unit) => unit.protectedAnchors);
  return { source, boundaries, units, slots, protectedAnchors, unsupportedRegions };
}
