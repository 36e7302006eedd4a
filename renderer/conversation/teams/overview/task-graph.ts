/** Finds the dependencies between a run's tasks, and lays the tasks out as a graph. */
import { type EdgeLabel, Graph, type GraphLabel, layout, type NodeLabel } from "@dagrejs/dagre";
import type { PanoramaTask } from "../../../../shared/conversation/index.ts";
import { maxOf, sumOf } from "../../../../shared/index.ts";

interface Dependency {
  /** The id of the task that must end before `target` can begin. */
  readonly source: string;
  readonly target: string;
}

export interface PlacedTask {
  readonly taskId: string;
  /** The position of the task's top left corner. */
  readonly x: number;
  readonly y: number;
}

export type Direction = "TB" | "LR";

type Task = Pick<PanoramaTask, "taskId" | "dependsOn">;

/** The size of a task in pixels. It must match the style sheet. */
export const TASK_SIZE = { width: 200, height: 88 };
const NODE_GAP = 20;
const RANK_GAP = 44;
export const MARGIN = 24;
/**
 * From this number of tasks in one layer on, the graph is laid out from left to right. The panel is higher than it is
 * wide, and would make them too small.
 */
const WIDE_LAYER = 4;

/** The dependencies between tasks, without those that follow from others. */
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

/** The number of tasks in each layer. Tasks that depend on each other in a circle stay in the first one. */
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
  // The library keeps nodes in plain objects, in which a name such as "constructor" exists already.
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

/**
 * Mirrors the layout if that brings more of the tasks in each layer into their original order. For the library, both
 * layouts are equally good.
 */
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
