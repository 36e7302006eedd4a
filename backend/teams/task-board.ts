/** The tasks of a team's run, as the person sees them. */
import type { PanoramaTask, TeamPanoramaSnapshot } from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import type { Reply } from "../threads/index.ts";

export class TaskBoard {
  readonly #threadId: string;
  readonly #reply: Reply;
  readonly #tasks = new Map<string, PanoramaTask>();

  constructor(threadId: string, reply: Reply) {
    this.#threadId = threadId;
    this.#reply = reply;
  }

  has(taskId: string): boolean {
    return this.#tasks.has(taskId);
  }

  add(tasks: readonly Pick<PanoramaTask, "taskId" | "title" | "assignee" | "dependsOn">[]): void {
    const createdAt = Date.now();
    for (const task of tasks) {
      const status = task.dependsOn.length > 0 ? "blocked" : "pending";
      this.#tasks.set(task.taskId, { ...task, status, failed: false, events: [], createdAt });
    }
    this.#show();
  }

  begin(taskId: string): void {
    this.#change(taskId, { status: "in_progress", startedAt: Date.now() });
  }

  end(taskId: string, status: "completed" | "failed" | "cancelled", errorMessage?: string): void {
    const completedAt = Date.now();
    const { startedAt } = this.#tasks.get(taskId) ?? {};
    const durationMs = startedAt === undefined ? undefined : completedAt - startedAt;
    this.#change(taskId, compact({ status, failed: status === "failed", completedAt, durationMs, errorMessage }));
  }

  #change(taskId: string, change: Partial<PanoramaTask>): void {
    const task = this.#tasks.get(taskId);
    if (!task) return;
    this.#tasks.set(taskId, { ...task, ...change });
    this.#show();
  }

  #show(): void {
    const tasks = [...this.#tasks.values()];
    const snapshot: TeamPanoramaSnapshot = {
      threadId: this.#threadId,
      runId: this.#reply.invocationId,
      dependenciesReady: true,
      cards: [],
      tasks,
      edges: tasks.flatMap(({ taskId: to, dependsOn }) => dependsOn.map((from) => ({ from, to }))),
    };
    this.#reply.add({ type: "team_panorama", snapshot });
  }
}
