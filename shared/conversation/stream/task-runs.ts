/** Sorts the thoughts, texts and tool calls of a turn by its tasks. Unchanged segments keep their identity. */
import { compact } from "../../index.ts";
import type { AgentEventOf } from "../wire/agent-events.ts";
import type { Task, TaskRuns, TaskSegment, ToolEvent } from "../wire/messages.ts";

/** The id of the segment for everything that happens outside a task. */
export const ANALYSIS_TASK_ID = "__analysis__";
export const NO_TASK_RUNS: TaskRuns = { v: 1, segments: [] };

export function taskIdsMatch(one: string, other: string): boolean {
  return one === other || one === `todo:${other}` || other === `todo:${one}`;
}

export function withWords(runs: TaskRuns, event: AgentEventOf<"text" | "thinking">): TaskRuns {
  const { type, content, timestamp } = event;
  const list = type === "text" ? "textChunks" : "thinkingChunks";
  return withSegment(runs, activeTaskId(runs), (segment) => {
    const chunks = segment[list] ?? [];
    const last = chunks.at(-1);
    const goesOn = last && last.timestamp >= Math.max(...runs.segments.map(lastActivity));
    return {
      ...segment,
      [type]: segment[type] + content,
      [list]: goesOn
        ? chunks.with(-1, { ...last, text: last.text + content })
        : [...chunks, { timestamp, text: content }],
    };
  });
}

/** Adds a tool event. A result joins its call, even if the turn has moved on to another task. */
export function withToolEvent(runs: TaskRuns, event: ToolEvent): TaskRuns {
  const count = ({ toolEvents }: TaskSegment, type: ToolEvent["type"]) =>
    toolEvents.filter((one) => one.type === type && one.toolCallId === event.toolCallId).length;
  const calling =
    event.type === "tool_result"
      ? (runs.segments.find((segment) => count(segment, "tool_use") > count(segment, "tool_result")) ??
        runs.segments.find((segment) => count(segment, "tool_use") > 0))
      : undefined;
  return withSegment(runs, calling?.taskId ?? activeTaskId(runs), (segment) => ({
    ...segment,
    toolEvents: [...segment.toolEvents, event],
  }));
}

export function withBoundary(runs: TaskRuns, event: AgentEventOf<"task_boundary">): TaskRuns {
  const { id, title, index, total } = event.taskContext;
  if (!id) return runs;
  const context = compact({ title: title || undefined, taskIndex: index, totalTasks: total });
  const active = runs.activeTaskIds ?? [];
  const depth = active.findLastIndex((taskId) => taskIdsMatch(taskId, id));
  if (event.taskPhase === "start") {
    const isInnermost = depth >= 0 && depth === active.length - 1;
    return withSegment({ ...runs, activeTaskIds: isInnermost ? active : [...active, id] }, id, (segment) => ({
      ...segment,
      ...context,
      startedAt: segment.startedAt ?? event.timestamp,
      status: segment.status === "completed" ? "completed" : "in_progress",
    }));
  }
  const ended = withSegment(runs, id, (segment) => ({ ...segment, ...context, status: "completed" }));
  return {
    ...ended,
    segments: ended.segments.filter((segment) => !taskIdsMatch(segment.taskId, id) || lastActivity(segment) > 0),
    activeTaskIds: depth < 0 ? active : active.slice(0, depth),
  };
}

export function withTaskList(runs: TaskRuns, tasks: readonly Task[]): TaskRuns {
  const activeTaskIds = tasks.filter(({ status }) => status === "in_progress").map(({ id }) => id);
  return tasks.reduce<TaskRuns>(
    (result, { id, subject, status }) => {
      if (status === "pending" || (status !== "in_progress" && segmentIndex(result, id) < 0)) return result;
      return withSegment(result, id, (segment) =>
        compact({ ...segment, title: subject.trim() || segment.title, status }),
      );
    },
    { ...runs, activeTaskIds },
  );
}

function activeTaskId(runs: TaskRuns): string {
  return runs.activeTaskIds?.at(-1) ?? ANALYSIS_TASK_ID;
}

function segmentIndex({ segments }: TaskRuns, taskId: string): number {
  return segments.findIndex((segment) => taskIdsMatch(segment.taskId, taskId));
}

function withSegment(runs: TaskRuns, taskId: string, change: (segment: TaskSegment) => TaskSegment): TaskRuns {
  const index = segmentIndex(runs, taskId);
  const changed = change(runs.segments[index] ?? { taskId, thinking: "", text: "", toolEvents: [] });
  return { ...runs, segments: index < 0 ? [...runs.segments, changed] : runs.segments.with(index, changed) };
}

/** The time of the last event in a segment, or 0. */
function lastActivity({ startedAt = 0, textChunks, thinkingChunks, toolEvents }: TaskSegment): number {
  return Math.max(startedAt, ...[textChunks, thinkingChunks, toolEvents].map((list) => list?.at(-1)?.timestamp ?? 0));
}
