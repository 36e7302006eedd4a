import { type EdgeLabel, Graph, type GraphLabel, layout, type NodeLabel, type Point } from "@dagrejs/dagre";
import { clamp, sumOf } from "../../../shared/index.ts";
import type { InferenceEdge, InferenceGraph, InferenceNode } from "../../../shared/reports/index.ts";

/** The sizes of the graph's boxes, which must match the style sheet. */
const NODE = { width: 220, padding: 12, citationHeight: 68, fontSize: 13, lineHeight: 20, maxLines: 8 };
const LABELS = { nearX: 96, nearY: 20, step: 22 };

interface PlacedNode {
  readonly node: InferenceNode;
  /** The position of the top left corner. */
  readonly position: Point;
  readonly width: number;
  readonly height: number;
}

interface PlacedEdge extends InferenceEdge {
  readonly path: string;
  readonly labelAt: Point;
}

export interface GraphLayout {
  readonly width: number;
  readonly height: number;
  readonly nodes: readonly PlacedNode[];
  readonly edges: readonly PlacedEdge[];
}

function heightOf({ type, label }: InferenceNode): number {
  if (type === "citation_node") return NODE.citationHeight;
  const ems = sumOf([...label].map((character) => (character < "\u2000" ? 0.62 : 1)));
  const emsInLine = Math.floor((NODE.width - 2 * NODE.padding - 2) / NODE.fontSize) - 1;
  return clamp(Math.ceil(ems / emsInLine), 1, NODE.maxLines) * NODE.lineHeight + 2 * NODE.padding;
}

/** Moves overlapping labels apart vertically, around their average position. */
function spreadEdgeLabels(edges: readonly PlacedEdge[]): PlacedEdge[] {
  const groups: PlacedEdge[][] = [];
  for (const edge of edges.filter(({ label }) => label)) {
    const isNear = ({ labelAt: { x, y } }: PlacedEdge) =>
      Math.abs(x - edge.labelAt.x) < LABELS.nearX && Math.abs(y - edge.labelAt.y) < LABELS.nearY;
    const group = groups.find((earlier) => earlier.some(isNear));
    if (group) group.push(edge);
    else groups.push([edge]);
  }
  const offsets = new Map(
    groups.flatMap((group) => group.map((edge, at) => [edge, (at - (group.length - 1) / 2) * LABELS.step])),
  );
  return edges.map((edge) => ({ ...edge, labelAt: { ...edge.labelAt, y: edge.labelAt.y + (offsets.get(edge) ?? 0) } }));
}

function curveThrough(points: readonly Point[]): string {
  return points
    .map(({ x, y }, at) => {
      const from = points[at - 1];
      return from ? `C${from.x} ${(from.y + y) / 2} ${x} ${(from.y + y) / 2} ${x} ${y}` : `M${x} ${y}`;
    })
    .join("");
}

export function layoutInferenceGraph({ nodes, edges }: InferenceGraph): GraphLayout {
  const graph = new Graph<GraphLabel, NodeLabel, EdgeLabel>({ multigraph: true });
  graph.setGraph({ rankdir: "TB", nodesep: 52, ranksep: 80, edgesep: 24, marginx: 32, marginy: 32 });
  // The layout library stores nodes in plain objects, in which ids such as "constructor" have a meaning.
  const key = (id: string) => `node ${id}`;
  for (const node of nodes) graph.setNode(key(node.id), { width: NODE.width, height: heightOf(node) });
  for (const { id, source, target } of edges) graph.setEdge(key(source), key(target), {}, id);
  layout(graph);
  const port = (id: string, side: 1 | -1): Point => {
    const { x = 0, y = 0, height } = graph.node(key(id));
    return { x, y: y + (side * height) / 2 };
  };
  const placedEdges = edges.map((edge) => {
    const [from, to] = [port(edge.source, 1), port(edge.target, -1)];
    // An edge that skips a rank has a point beside the nodes of that rank.
    const detour = graph.edge(key(edge.source), key(edge.target), edge.id).points?.slice(1, -1) ?? [];
    const via = detour.length > 1 ? detour : [];
    const labelAt = via[Math.floor(via.length / 2)] ?? { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
    return { ...edge, path: curveThrough([from, ...via, to]), labelAt };
  });
  const { width = 0, height = 0 } = graph.graph();
  return {
    width,
    height,
    edges: spreadEdgeLabels(placedEdges),
    nodes: nodes.map((node) => {
      const { x, y } = port(node.id, -1);
      return { node, position: { x: x - NODE.width / 2, y }, width: NODE.width, height: heightOf(node) };
    }),
  };
}
