/** Layouts that show the nodes as a tree. */
import { EMU_PER_PX, minOf } from "../../../../shared/index.ts";
import type { DiagramBox } from "../boxes.ts";
import { parseHierConstraints } from "../hierarchy-constraints.ts";
import { layoutHierTree } from "../hierarchy-tree.ts";
import { fitSizeW, fittedTexts, plainLines } from "../text-fit.ts";
import { colorOf, type Diagram, eachRoot, share } from "./family.ts";

/** Places each root above its children or, if these have children too, the whole tree. */
export function hierarchy(diagram: Diagram): DiagramBox[] {
  if (diagram.roots.some((root) => root.children.some((child) => child.children.length > 0))) return orgChart(diagram);
  const { roots, width, height, colors } = diagram;
  const gap = 0.03 * width;
  const column = share(width, roots.length, gap);
  const [upper, lower, childGap] = [0.42 * height, 0.48 * height, 0.04 * column];
  return eachRoot(diagram, (node, index, fill) => {
    const x = index * (column + gap);
    const w = share(column, node.children.length, childGap);
    return [
      { rect: [x + 0.06 * column, 0, 0.88 * column, upper], prst: "roundRect", fill, lines: fittedTexts(node, upper) },
      ...node.children.map<DiagramBox>((child, position) => ({
        rect: [x + position * (w + childGap), height - lower, w, lower],
        prst: "roundRect",
        fill: colorOf(child, index, colors),
        lines: fittedTexts(child, lower, 20),
      })),
    ];
  });
}

/** The whole tree in boxes of the same size with a single text size, above connectors drawn as thin bars. */
export function orgChart({ roots, width, height, colors, layoutXml }: Diagram): DiagramBox[] {
  const constraints = parseHierConstraints(layoutXml);
  const tree = layoutHierTree(roots, constraints, width, height);
  if (!tree) return [];

  const bar = Math.max(0.0012 * width, EMU_PER_PX);
  const { fontMax } = constraints;
  const sizes = tree.boxes.flatMap(({ node, w, h }) => (node.texts.length ? fitSizeW(h, w, node.texts, fontMax) : []));
  const size = minOf(sizes, sizes[0] ?? fontMax);
  return [
    ...tree.lines.map<DiagramBox>(({ x, y, cx, cy }) => ({
      rect: [x - bar / 2, y - bar / 2, cx + bar, cy + bar],
      fill: colors[0],
    })),
    ...tree.boxes.map<DiagramBox>(({ node, x, y, w, h }) => ({
      rect: [x, y, w, h],
      fill: colorOf(node, 0, colors),
      lines: plainLines(node.texts, size),
    })),
  ];
}
