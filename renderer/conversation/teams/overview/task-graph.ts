/** How a run's tasks hang together, and where each stands in the picture of that. */
import { type EdgeLabel, Graph, type GraphLabel, layout, type NodeLabel } from "@dagrejs/dagre";
import type { PanoramaTask } from "../../../../shared/conversation/index.ts";
import { maxOf, sumOf } from "../../../../shared/index.ts";

interface Dependency {
  /** The task that must have ended before `target` begins. */
  readonly source: string;
  readonly target: string;
}

export interface PlacedTask {
  readonly taskId: string;
  /** Of its top left corner. */
  readonly x: number;
  readonly y: number;
}

export type Direction = "TB" | "LR";

type Task = Pick<PanoramaTask, "taskId" | "dependsOn">;

/** Goes with the style sheet. */
export const TASK_SIZE = { width: 200, height: 88 };
const NODE_GAP = 20;
const RANK_GAP = 44;
export const MARGIN = 24;
/** The panel is higher than it is wide: so many tasks side by side would make each too small to read. */
const WIDE_LAYER = 4;

/** Without those that others imply. */
export function buildDependencyEdges(tasks: readonly Task[]): Dependency[] {
  const known = new Set(tasks.map(({ taskId }) => taskId));
  const edges = new Map<string, Dependency>();
  for (const { taskId: target, dependsOn } of tasks) {
    for (const source of dependsOn) {
      if (source !== target && known.has(source)) edges.set(JSON.stringify([source, target]), { source, target });
    }
  }
  const all = [...edges.values()];
  return all.filter((edge) => !reaches(edge.source, edge.target, all, edge));
}

function reaches(from: string, to: string, edges: readonly Dependency[], without: Dependency): boolean {
  const seen = new Set([from]);
  for (const taskId of seen) {
    for (const edge of edges) if (edge !== without && edge.source === taskId) seen.add(edge.target);
  }
  return seen.has(to);
}

/** Tasks that wait for one another in a circle stay in the first layer. */
function layerSizes(tasks: readonly Task[], edges: readonly Dependency[]): number[] {
  const layers = new Map(tasks.map(({ taskId }) => [taskId, 0]));
  const open = new Map(tasks.map(({ taskId }) => [taskId, edges.filter(({ target }) => target === taskId).length]));
  const ready = tasks.flatMap(({ taskId }) => (open.get(taskId) === 0 ? taskId : []));
  for (const taskId of ready) {
    for (const { source, target } of edges) {
      if (source !== taskId) continue;
      layers.set(target, Math.max(layers.get(target) ?? 0, (layers.get(taskId) ?? 0) + 1));
      open.set(target, (open.get(target) ?? 0) - 1);
      if (open.get(target) === 0) ready.push(target);
    }
  }
  const sizes: number[] = [];
  for (const layer of layers.values()) sizes[layer] = (sizes[layer] ?? 0) + 1;
  return sizes;
}

export function chooseLayoutDirection(tasks: readonly Task[], edges: readonly Dependency[]): Direction {
  return maxOf(layerSizes(tasks, edges), 0) >= WIDE_LAYER ? "LR" : "TB";
}

export function layoutTaskGraph(
  tasks: readonly Task[],
  edges: readonly Dependency[],
  rankdir: Direction,
): PlacedTask[] {
  const graph = new Graph<GraphLabel, NodeLabel, EdgeLabel>();
  graph.setGraph({ rankdir, nodesep: NODE_GAP, ranksep: RANK_GAP, marginx: MARGIN, marginy: MARGIN });
  // The engine keeps nodes in plain objects, where an id such as "constructor" is taken.
  const key = (taskId: string) => `task ${taskId}`;
  for (const { taskId } of tasks) graph.setNode(key(taskId), { ...TASK_SIZE });
  for (const { source, target } of edges) graph.setEdge(key(source), key(target), {});
  layout(graph);
  const places = tasks.map(({ taskId }) => {
    const { x = 0, y = 0 } = graph.node(key(taskId));
    return { taskId, x: x - TASK_SIZE.width / 2, y: y - TASK_SIZE.height / 2 };
  });
  return rankdir === "TB" ? inReadingOrder(places, "x", "y") : inReadingOrder(places, "y", "x");
}

/** The engine may as well have laid out the mirror image, in which more of a layer's tasks stand in their own order. */
function inReadingOrder(places: readonly PlacedTask[], along: "x" | "y", layer: "x" | "y"): PlacedTask[] {
  const extent =
    maxOf(
      places.map((place) => place[along]),
      0,
    ) + MARGIN;
  const order = places.flatMap((one, at) =>
    places.slice(at + 1).flatMap((later) => (later[layer] === one[layer] ? Math.sign(later[along] - one[along]) : [])),
  );
  return sumOf(order) < 0 ? places.map((place) => ({ ...place, [along]: extent - place[along] })) : [...places];
}
