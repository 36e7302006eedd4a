/** Templates for scheduled office tasks. They use only what is in the thread and its folder. */
import type { TaskFrequency } from "../../../shared/conversation/index.ts";
import type { IconName } from "../../ui-kit/index.ts";
import type { TaskDraft } from "./task-view.ts";

interface TaskTemplate {
  readonly icon: IconName;
  readonly draft: TaskDraft;
}

const WORKDAYS = ["1", "2", "3", "4", "5"];

function template(icon: IconName, taskName: string, frequency: TaskFrequency, prompt: string): TaskTemplate {
  return { icon, draft: { source: "template", taskName, prompt, frequency, enabled: true, sessionId: null } };
}

export const TASK_TEMPLATES: readonly TaskTemplate[] = [
  template(
    "list",
    "今日工作安排",
    { type: "weekday", time: "08:50:00", weekdays: WORKDAYS },
    "根据本会话中的待办、进展和文件，列出今天最重要的三件事，说明先后顺序和理由，并提醒三天内到期的事项。没有足够信息时，直接告诉我需要补充什么。",
  ),
  template(
    "fileText",
    "每周工作总结",
    { type: "weekday", time: "16:30:00", weekdays: ["5"] },
    "汇总本会话里这一周的工作：完成了什么、还差什么、遇到的问题和下周计划。写成一页以内的周报，存为文档交给我。会话里还没有记录时，先问我这周做了什么。",
  ),
  template(
    "users",
    "例会议程",
    { type: "weekday", time: "08:30:00", weekdays: ["1"] },
    "根据上次会议纪要和还没有结论的事项，起草今天例会的议程：每项写明目的、负责人和预计时长，总长不超过一小时。",
  ),
  template(
    "chart",
    "数据周报",
    { type: "weekday", time: "09:00:00", weekdays: ["1"] },
    "读取本会话文件夹中最新的数据表，与上一期比较，列出变化最大的五项和可能的原因，并做一张汇总工作簿。数字要能对上原表。文件夹里还没有数据表时，告诉我该放哪些。",
  ),
  template(
    "flag",
    "截止日期提醒",
    { type: "daily", time: "17:30:00" },
    "检查本会话和文件夹里的计划、合同与待办，列出未来七天内到期的事项，按日期排序，标出还没有动手的。没有到期事项时只回复一句话。",
  ),
  template(
    "idea",
    "每天一个办公技巧",
    { type: "weekday", time: "12:30:00", weekdays: WORKDAYS },
    "介绍一个实用的表格、演示或文档技巧：用在什么场合、怎样操作、容易出错的地方。两百字以内，不要重复以前讲过的。",
  ),
];
