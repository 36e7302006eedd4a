/** Builds the rows of a reply that works through a plan: one for each task, and one for the work outside any task. */
import {
  ANALYSIS_TASK_ID,
  type Task,
  type TaskSegment,
  type TaskStatus,
  taskIdsMatch,
} from "../../../../shared/conversation/index.ts";
import { t } from "../texts.ts";

export interface TaskRow {
  readonly rowKey: string;
  readonly kind: "task" | "analysis";
  readonly title: string;
  readonly status: TaskStatus;
  readonly segment?: TaskSegment | undefined;
}

/** The plan's tasks come first, in its order. Tasks that were worked on but then dropped from the plan follow. */
export function buildTaskRows(tasks: readonly Task[], segments: readonly TaskSegment[]): TaskRow[] {
  const unused = new Set(segments);
  function take(id: string): TaskSegment | undefined {
    const segment = [...unused].find(({ taskId }) => taskIdsMatch(taskId, id));
    if (segment) unused.delete(segment);
    return segment;
  }
  const rows: TaskRow[] = [];
  const analysis = take(ANALYSIS_TASK_ID);
  if (analysis && hasVisibleContent(analysis))
    rows.push({
      rowKey: ANALYSIS_TASK_ID,
      kind: "analysis",
      title: t.analysis(),
      status: "completed",
      segment: analysis,
    });
  for (const { id, subject, status } of tasks)
    rows.push({ rowKey: id, kind: "task", title: subject.trim() || id, status, segment: take(id) });
  for (const segment of orderByTaskIndex([...unused])) {
    const { taskId, title = "", status = "pending" } = segment;
    const rowKey = `${taskId}:${segments.indexOf(segment)}`;
    if (title.trim() || hasVisibleContent(segment))
      rows.push({ rowKey, kind: "task", title: title.trim() || taskId, status, segment });
  }
  return rows;
}

function hasVisibleContent({ toolEvents, thinking, text }: TaskSegment): boolean {
  return toolEvents.length > 0 || /\S/.test(thinking) || /\S/.test(text);
}

/** Sorts segments by their task's number. Those without a number keep their places. */
function orderByTaskIndex(segments: readonly TaskSegment[]): TaskSegment[] {
  const numbered = segments
    .filter(({ taskIndex }) => taskIndex !== undefined)
    .sort((one, other) => Number(one.taskIndex) - Number(other.taskIndex));
  return segments.map((segment) => (segment.taskIndex === undefined ? segment : (numbered.shift() ?? segment)));
}
