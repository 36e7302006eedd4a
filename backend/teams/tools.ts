/** The tools that are only available in teams. */
import { z } from "zod";
import { defineTool, type Tool } from "../tools/index.ts";
import type { TeamAtWork } from "./team-at-work.ts";

const MAX_TASKS = 20;
const MAX_WORDS = 20_000;

export function assignTasks(team: TeamAtWork, members: readonly string[]): Tool {
  return defineTool({
    name: "assign_tasks",
    tells: true,
    description:
      "Hands tasks to members of your team, and waits until all of them have answered. Give all in one call: the tasks of different members then run at once, and one that names others in dependsOn waits and gets their results. A member has one task at a time.",
    input: z.object({
      tasks: z
        .array(
          z.object({
            id: z.string().trim().min(1).max(40).describe("Short, and new in this answer"),
            title: z.string().trim().min(1).max(200).describe("A few words for the person, in their language"),
            assignee: z.enum(members),
            instructions: z
              .string()
              .min(1)
              .max(MAX_WORDS)
              .describe("The goal, the paths of the files to read, what is known, the limits, and what to hand back"),
            dependsOn: z
              .array(z.string())
              .max(MAX_TASKS)
              .default([])
              .describe("Ids of tasks that stand before this one"),
          }),
        )
        .min(1)
        .max(MAX_TASKS),
    }),
    async run({ tasks }, { signal, slides }) {
      // The person can edit while the members work.
      await slides.pause();
      return team.assign(tasks, signal);
    },
  });
}

export function messageTeam(team: TeamAtWork, from: string, others: readonly string[]): Tool {
  return defineTool({
    name: "message_team",
    tells: true,
    description:
      "Tells a teammate, or without `to` all of them, something that changes their work. They read it at their next step, and answer only if they need to. The leader isn't among them, and reads your result.",
    input: z.object({ to: z.enum(others).optional(), content: z.string().trim().min(1).max(MAX_WORDS) }),
    run({ to, content }) {
      team.say(from, to, content);
      return "Told.";
    },
  });
}
