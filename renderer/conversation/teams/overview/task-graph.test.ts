import { expect, test } from "vitest";
import { countTasks } from "./counts.ts";
import { buildDependencyEdges, chooseLayoutDirection, layoutTaskGraph, TASK_SIZE } from "./task-graph.ts";

const tasks = (dependsOn: Record<string, string[]>) =>
  Object.entries(dependsOn).map(([taskId, ids]) => ({ taskId, dependsOn: ids }));
const edgesOf = (dependsOn: Record<string, string[]>) =>
  buildDependencyEdges(tasks(dependsOn)).map(({ source, target }) => `${source}>${target}`);

test.each([
  ["one that others imply", { a: [], b: ["a"], c: ["a", "b"] }, ["a>b", "b>c"]],
  ["one to itself, to nothing, and a second", { a: ["a", "gone"], b: ["a", "a"] }, ["a>b"]],
  ["one that a longer way implies", { a: [], b: ["a"], c: ["b"], d: ["a", "c"] }, ["a>b", "b>c", "c>d"]],
])("no edge is drawn for %s", (_, dependsOn, edges) => expect(edgesOf(dependsOn)).toEqual(edges));

test("tasks are placed below the tasks they depend on, or to the right of them if many run in parallel", () => {
  const wide = tasks({ a: [], b: [], c: [], constructor: [], e: ["a", "b", "c", "constructor"] });
  const deep = tasks({ a: [], b: ["a"], c: ["a"], d: ["b", "c"] });
  for (const [graph, direction, axis] of [
    [wide, "LR", "x"],
    [deep, "TB", "y"],
  ] as const) {
    const edges = buildDependencyEdges(graph);
    expect(chooseLayoutDirection(graph, edges)).toBe(direction);
    const places = new Map(layoutTaskGraph(graph, edges, direction).map((place) => [place.taskId, place]));
    const extent = axis === "x" ? TASK_SIZE.width : TASK_SIZE.height;
    const across = axis === "x" ? "y" : "x";
    expect(places.get("c")![across]).toBeGreaterThan(places.get("b")![across]);
    for (const { source, target } of edges)
      expect(places.get(target)![axis]).toBeGreaterThan(places.get(source)![axis] + extent);
  }
});

test("cancelled tasks count nowhere", () => {
  const statuses = ["completed", "in_progress", "in_review", "blocked", "pending", "planning", "failed", "cancelled"];
  expect(countTasks(statuses.map((status) => ({ status }) as Parameters<typeof countTasks>[0][number]))).toEqual({
    total: 7,
    completed: 1,
    running: 2,
    waiting: 3,
    failed: 1,
  });
});
