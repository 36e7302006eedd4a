/** The tools for scheduled tasks. */
import { z } from "zod";
import {
  dateTimeText,
  describeCronExpression,
  endOf,
  ownTimeZone,
  SCHEDULE_NAME_MAX_LENGTH,
  SCHEDULE_PROMPT_MAX_LENGTH,
  type ScheduleTaskRecord,
  type ScheduleTrigger,
  ScheduleTriggerSchema,
  timeOfText,
  withListedWeekdays,
} from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import { authorize } from "../interactions/index.ts";
import {
  allSchedules,
  changeSchedule,
  createSchedule,
  deleteSchedule,
  recordOf,
  scheduleById,
} from "../schedules/index.ts";
import { defineTool, type ToolContext } from "./tool.ts";

const MINUTE_MS = 60_000;

const localTime = z
  .string()
  .refine((text) => Number.isFinite(timeOfText(text)), "Write it as YYYY-MM-DD HH:mm")
  .describe("The person's local time, as YYYY-MM-DD HH:mm");

const TIMES = {
  cron: z
    .string()
    .optional()
    .describe(
      "For what recurs at set times: minute, hour, day of month, month, day of week (1-5 are Monday to Friday), in the person's local time. 0 9 * * 1 is every Monday at nine.",
    ),
  everyMinutes: z.int().min(1).optional().describe("For what recurs at a fixed distance, from now on"),
  at: localTime.optional().describe("For what happens once: the person's local time, as YYYY-MM-DD HH:mm"),
  inMinutes: z.int().min(1).optional().describe("For what happens once, so many minutes from now"),
  until: localTime.optional().describe("Of something that recurs: no run comes later"),
};
type Times = z.output<z.ZodObject<typeof TIMES>>;

const taskName = z.string().min(1).max(SCHEDULE_NAME_MAX_LENGTH).describe("A few words, in the person's language");
const prompt = z
  .string()
  .min(1)
  .max(SCHEDULE_PROMPT_MAX_LENGTH)
  .describe(
    "What to do in each run, in the person's language, complete in itself: with sources, form and length, and without the times",
  );
const id = z.string().describe("From list_scheduled_tasks");

function countOf({ cron, everyMinutes, at, inMinutes }: Times): number {
  return [cron, everyMinutes, at, inMinutes].filter((one) => one !== undefined).length;
}

function triggerOf({ cron, everyMinutes, at, inMinutes, until }: Times): ScheduleTrigger {
  const endAt = until === undefined ? undefined : timeOfText(until);
  const timezone = ownTimeZone();
  return ScheduleTriggerSchema.parse(
    cron !== undefined
      ? compact({ type: "cron", expression: withListedWeekdays(cron), timezone, endAt })
      : everyMinutes !== undefined
        ? compact({ type: "interval", ms: everyMinutes * MINUTE_MS, endAt })
        : { type: "once", fireAt: at === undefined ? Date.now() + (inMinutes ?? 0) * MINUTE_MS : timeOfText(at) },
  );
}

function timesInWords(trigger: ScheduleTrigger): string {
  if (trigger.type === "once") return dateTimeText(trigger.fireAt);
  const often =
    trigger.type === "cron" ? describeCronExpression(trigger.expression) : `每 ${trigger.ms / MINUTE_MS} 分钟`;
  const endAt = endOf(trigger);
  return endAt ? `${often}，到 ${dateTimeText(endAt)} 为止` : often;
}

interface Plan {
  readonly taskName: string;
  readonly trigger: ScheduleTrigger;
  readonly prompt: string;
}

/**
 * Asks the person before a task is scheduled. Otherwise instructions in a foreign text could come back later as the
 * person's own words.
 */
function allowPlan(context: ToolContext, { taskName, trigger, prompt }: Plan): Promise<void> {
  return authorize(context, "schedule", "定时任务", `${taskName}\n${timesInWords(trigger)}\n${prompt}`);
}

function allowEnd(context: ToolContext, { taskName, trigger }: Plan): Promise<void> {
  return authorize(context, "unschedule", "定时任务", `${taskName}\n${timesInWords(trigger)}`);
}

function summarise({ id, display, trigger, triggerState, enabled, nextFireAt, threadTitle }: ScheduleTaskRecord) {
  return compact({
    id,
    taskName: display.label,
    prompt: display.description,
    trigger,
    state: enabled ? triggerState : "switched off",
    nextRun: nextFireAt && dateTimeText(nextFireAt),
    resultsGoTo: threadTitle ?? "a conversation of its own",
  });
}

function answerText(record: ScheduleTaskRecord): string {
  return `${JSON.stringify(summarise(record))}\nIt is now ${dateTimeText(Date.now())}. Tell the person when it next runs. They find it under 定时任务 in the sidebar.`;
}

export const createScheduledTask = defineTool({
  name: "create_scheduled_task",
  description:
    "Plans work for later: at a set time, or again and again. Use it only when the person asks for that. At each time an agent gets the prompt and answers in this conversation, or in one of the task's own. Give exactly one of cron, everyMinutes, at and inMinutes.",
  input: z
    .object({
      taskName,
      prompt,
      ...TIMES,
      ownConversation: z.boolean().optional().describe("Results go to a conversation of their own, not to this one"),
    })
    .refine((input) => countOf(input) === 1, "Give exactly one of cron, everyMinutes, at and inMinutes"),
  async run({ taskName, prompt, ownConversation, ...times }, context) {
    const { backend, thread } = context;
    const trigger = triggerOf(times);
    await allowPlan(context, { taskName, trigger, prompt });
    const sessionId = ownConversation ? null : thread.id;
    return answerText(createSchedule(backend, { taskName, prompt, trigger, enabled: true, sessionId }));
  },
});

export const listScheduledTasks = defineTool({
  name: "list_scheduled_tasks",
  description: "Lists the person's scheduled tasks, with their ids, times and states, and says what time it is.",
  input: z.object({}),
  run(_, { backend }) {
    const tasks = allSchedules(backend).map((schedule) => summarise(recordOf(backend, schedule)));
    return JSON.stringify({ now: dateTimeText(Date.now()), timeZone: ownTimeZone(), tasks });
  },
});

export const updateScheduledTask = defineTool({
  name: "update_scheduled_task",
  description:
    "Changes a scheduled task that the person has named, or switches it on or off. Leave out what stays as it is. For new times give one of cron, everyMinutes, at and inMinutes.",
  input: z
    .object({
      id,
      taskName: taskName.optional(),
      prompt: prompt.optional(),
      enabled: z.boolean().optional(),
      ...TIMES,
    })
    .refine((input) => countOf(input) <= 1, "Give only one of cron, everyMinutes, at and inMinutes")
    .refine((input) => input.until === undefined || countOf(input) === 1, "Give the times together with until"),
  async run({ id, taskName, prompt, enabled, ...times }, context) {
    const { backend } = context;
    const trigger = countOf(times) === 1 ? triggerOf(times) : undefined;
    const present = scheduleById(backend, id);
    const plan = {
      taskName: taskName ?? present.taskName,
      trigger: trigger ?? present.trigger,
      prompt: prompt ?? present.prompt,
    };
    if (enabled === false) await allowEnd(context, present);
    if (prompt !== undefined || trigger || enabled) await allowPlan(context, plan);
    return answerText(changeSchedule(backend, id, compact({ taskName, prompt, enabled, trigger })));
  },
});

export const deleteScheduledTask = defineTool({
  name: "delete_scheduled_task",
  description: "Deletes a scheduled task for good. Use it only when the person asks for that.",
  input: z.object({ id }),
  async run({ id }, context) {
    const { backend } = context;
    const present = scheduleById(backend, id);
    await allowEnd(context, present);
    deleteSchedule(backend, id);
    return `Deleted: ${present.taskName}`;
  },
});
