/** The scripted work of a preset team on a report. */
import type { ReceivedRequest, ScriptedReply } from "../../ai-core/testing/index.ts";

type Script = (request: ReceivedRequest) => ScriptedReply;

const TEAM_TASKS = [
  { id: "sales", title: "汇总各区域销售额", assignee: "办公智能体" },
  { id: "market", title: "查同期的市场增速", assignee: "通用智能体" },
  { id: "causes", title: "分析华北下滑的原因", assignee: "办公智能体", dependsOn: ["sales"] },
  { id: "check", title: "核对数据口径，列出不一致的地方", assignee: "通用智能体", dependsOn: ["sales", "market"] },
  { id: "draft", title: "写出报告初稿", assignee: "办公智能体", dependsOn: ["sales", "causes", "check"] },
].map(({ dependsOn = [], ...task }) => ({
  ...task,
  dependsOn,
  instructions: "按季度报告的体例写，数字以万元为单位。",
}));

type TeamTaskId = (typeof TEAM_TASKS)[number]["id"];

/** The replies of the whole team. The leader distributes the tasks, and ends with `report`. */
export function teamScript(works: Readonly<Record<TeamTaskId, Script | ScriptedReply>>, report: string): Script {
  const begun = new Set<string>();
  return (request) => {
    const asked = request.userTexts.at(-1) ?? "";
    const task = TEAM_TASKS.find(({ title }) => asked.includes(`Your task: ${title}`));
    const work = task && works[task.id];
    if (work) return typeof work === "function" ? work(request) : work;
    if (begun.has(asked)) return { text: report };
    begun.add(asked);
    return {
      thinking: "先把材料分头整理好，再合成一份。",
      toolCalls: [{ name: "assign_tasks", input: { tasks: TEAM_TASKS } }],
    };
  };
}
