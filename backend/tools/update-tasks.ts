import { z } from "zod";
import { TaskSchema, type TaskStatus } from "../../shared/conversation/index.ts";
import { defineTool } from "./tool.ts";

const MAX_TASKS = 50;

export const updateTasks = defineTool({
  name: "update_tasks",
  tells: true,
  description:
    "Shows the person your plan. Send the whole list each time, with the same ids: when you make the plan, and whenever a task begins or ends. One task is in_progress at a time. activeForm is a task's wording while it runs.",
  input: z.object({
    tasks: z
      .array(TaskSchema.extend({ status: TaskSchema.shape.status.exclude(["unknown"]) }))
      .max(MAX_TASKS)
      .refine((tasks) => new Set(tasks.map(({ id }) => id)).size === tasks.length, "Each task needs an id of its own"),
  }),
  run({ tasks }, { reply }) {
    const before = new Map(reply.message?.extra?.taskProgress?.tasks.map(({ id, status }) => [id, status]));
    const announce = (taskPhase: "start" | "complete", reached: TaskStatus) => {
      for (const [at, { id, subject, status }] of tasks.entries()) {
        if (status !== reached || before.get(id) === reached) continue;
        reply.add({
          type: "task_boundary",
          taskPhase,
          taskContext: { id, title: subject, index: at + 1, total: tasks.length },
        });
      }
    };
    announce("complete", "completed");
    announce("start", "in_progress");
    reply.add({ type: "task_list", tasks });
    return `${tasks.filter(({ status }) => status === "completed").length} of ${tasks.length} tasks completed.`;
  },
});
