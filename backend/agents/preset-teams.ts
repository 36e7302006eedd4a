/** The teams that come with the program. Their members are built-in agents, each with a role in the team. */
import type { TeamRecord } from "../../shared/conversation/index.ts";

type Preset = Omit<TeamRecord, "teamName" | "creationSource">;

const PRESETS: readonly Preset[] = [
  {
    teamId: "team-report",
    displayName: "报告撰写团",
    description: "有人通读材料、提炼要点，有人核对数据和口径，组长合成一份结论有据的报告。",
    summonPrompt:
      "根据附件里的材料写一份{{季度经营分析}}报告，给{{管理层}}看。先给结论，再讲关键数据、原因和下一步建议。",
    members: [
      { expertId: "ombrelvarn", duty: "分工、统稿，交付报告" },
      { expertId: "opus", duty: "通读材料，提炼事实、数据和原因，并注明出自哪里" },
      { expertId: "codex", duty: "核对数字、口径和前后说法，指出矛盾和遗漏" },
    ],
    tags: [{ id: "writing", label: "文档" }],
  },
  {
    teamId: "team-deck",
    displayName: "演示文稿团",
    description: "先理清故事线、备好数据，再由组长做成可以直接汇报的演示文稿。",
    summonPrompt: "做一份{{新产品上市计划}}的演示文稿，向{{管理层}}汇报，大约{{八}}页。",
    members: [
      { expertId: "opus", duty: "制作演示文稿，统一文字和版式" },
      { expertId: "ombrelvarn", duty: "梳理故事线：每页讲什么，用什么标题，先后顺序如何" },
      { expertId: "codex", duty: "从材料中备好数据、图表和例子，核对后注明出处" },
    ],
    tags: [{ id: "presentation", label: "演示" }],
  },
  {
    teamId: "team-review",
    displayName: "方案评审团",
    description: "从收益、执行和风险三个角度同时审阅方案，汇成一份按轻重排序的修改意见。",
    summonPrompt: "评审附件里的{{活动方案}}，指出最需要修改的地方，并给出可以直接采用的改法。",
    members: [
      { expertId: "ombrelvarn", duty: "汇总意见，去掉重复，按轻重排序" },
      { expertId: "opus", duty: "审目标、预算和收益：账算得对不对，依据够不够" },
      { expertId: "gemini", duty: "审执行：步骤、分工、时间和资源能不能落地" },
      { expertId: "codex", duty: "审风险：站在反对者一边，找漏洞、合规问题和最坏的情形" },
    ],
    tags: [{ id: "review", label: "评审" }],
  },
  {
    teamId: "team-bid",
    displayName: "标书编写团",
    description: "把招标要求逐条列清，分章同时编写，最后对照评分项查漏补缺。",
    summonPrompt: "根据附件里的招标文件和公司资料，编写{{技术方案}}部分，逐条响应招标要求。",
    members: [
      { expertId: "opus", duty: "列出招标要求和评分项，分章派活，统稿" },
      { expertId: "ombrelvarn", duty: "编写公司资质、业绩、服务承诺等章节" },
      { expertId: "gemini", duty: "编写技术路线、实施计划和保障措施等章节" },
      { expertId: "codex", duty: "对照招标文件逐条检查响应情况，标出缺项和可能废标的地方" },
    ],
    tags: [{ id: "writing", label: "文档" }],
  },
];

export const PRESET_TEAMS: readonly TeamRecord[] = PRESETS.map((team) => ({
  ...team,
  teamName: team.displayName,
  creationSource: "preset",
}));
