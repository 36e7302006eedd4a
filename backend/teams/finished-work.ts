import type { PersistedTeamRun } from "../../shared/conversation/index.ts";

/** The results of the tasks that have ended after `since`, for a leader that hasn't received them yet. */
export function finishedResults({ members, panorama }: PersistedTeamRun, since: number): string {
  return (panorama?.tasks ?? [])
    .filter(({ status, completedAt = 0 }) => status === "completed" && completedAt > since)
    .map(({ taskId, title, assignee }) => {
      const worker = members.find(({ memberName }) => memberName === assignee);
      const events = worker?.executionEvents.filter((event) => event.taskId === taskId) ?? [];
      const result = events.slice(1 + events.findLastIndex(({ kind }) => kind === "tool_result"));
      const words = result.flatMap(({ kind, content = "" }) => (kind === "text" ? content : []));
      return `## ${title} (${assignee}, done)\n${words.join("\n\n")}`;
    })
    .join("\n\n");
}
