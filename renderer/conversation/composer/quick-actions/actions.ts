import { QUICK_ACTIONS, type QuickAction } from "../../../../shared/conversation/index.ts";
import type { IconName, TaskType } from "../../../ui-kit/index.ts";

export interface SuggestedPrompt {
  readonly title: string;
  /** A template, in which `{{blanks}}` can be filled in. */
  readonly prompt: string;
}

interface Action {
  readonly icon: IconName;
  readonly description: string;
  readonly prompts: readonly SuggestedPrompt[];
}

/**
 * The prompts must read well even if nobody fills in their blanks: plain blanks then stand for their labels, and those
 * for files for nothing.
 */
export const ACTIONS: Readonly<Record<QuickAction, Action>> = {
  幻灯片: {
    icon: "fileSlides",
    description: "制作可以继续编辑的演示文稿",
    prompts: [
      {
        title: "工作汇报",
        prompt: "为{{公司管理层}}做一份{{市场部}}的{{第三季度}}工作汇报，包括主要成果、数据对比、问题和下一步计划。",
      },
      {
        title: "方案提案",
        prompt: "做一份{{办公系统升级}}的提案，讲清背景、方案、投入和收益，最后请{{管理层}}作出决定。",
      },
      {
        title: "培训课件",
        prompt: "做一份关于{{信息安全}}的培训课件，面向{{新员工}}，约{{15}}页，每节配一个例子，最后有小测验。",
      },
      {
        title: "材料转演示文稿",
        prompt: "把我提供的材料{{file:材料}}做成演示文稿，约{{10}}页，每页只讲一个要点，并保留关键数据。",
      },
    ],
  },
  智能网页: {
    icon: "globe",
    description: "制作可以长期使用的网页",
    prompts: [
      {
        title: "活动页面",
        prompt: "为{{公司年会}}做一个活动页面，包括时间、地点、议程和交通方式，在手机上也好看。",
      },
      {
        title: "数据看板",
        prompt:
          "根据我提供的数据{{file:数据文件:data:[xlsx,csv]}}做一个看板网页，用图表展示趋势和排名，可以按类别筛选。",
      },
      {
        title: "产品介绍页",
        prompt: "为{{智能会议助手}}做一个产品介绍页，突出三个卖点，并配常见问题，风格{{简洁专业}}。",
      },
      { title: "互动小工具", prompt: "做一个{{房贷计算}}的网页小工具，输入后马上得到结果，并说明计算方法。" },
    ],
  },
  文档报告: {
    icon: "fileText",
    description: "写成结构完整的报告",
    prompts: [
      {
        title: "材料分析",
        prompt: "阅读我提供的材料{{file:材料}}，写一份分析报告，先说结论，再逐条给出依据，并注明出处。",
      },
      {
        title: "会议纪要",
        prompt: "把我提供的会议记录{{file:会议记录}}整理成会议纪要，列出决定、待办事项、负责人和期限。",
      },
      { title: "工作周报", prompt: "写一份{{本周}}的工作周报，分进展、问题和下周计划三部分。要点如下：{{hint:要点}}" },
    ],
  },
  数据表格: {
    icon: "fileSheet",
    description: "制作带公式和图表的工作簿",
    prompts: [
      {
        title: "预算表",
        prompt: "做一份{{市场部}}的{{明年}}预算表，按月和类别汇总，用公式计算差额，并配一张图表。",
      },
      {
        title: "汇总数据",
        prompt: "把我提供的数据{{file:数据文件:data:[xlsx,xls,csv]}}按{{部门}}汇总，找出异常，做成新的表格。",
      },
      {
        title: "项目排期",
        prompt: "为{{官网改版}}做一份排期表，列出任务、负责人、开始和结束日期，用颜色标出延期。",
      },
    ],
  },
  创意海报: { icon: "image", description: "制作一张可以继续编辑的海报", prompts: [] },
  音乐生成: { icon: "music", description: "按风格和音色创作歌曲", prompts: [] },
};

/** The quick actions as types of tasks, which give a task its icon. */
export const TASK_TYPES: readonly TaskType[] = QUICK_ACTIONS.map((label) => ({
  label,
  icon: ACTIONS[label].icon,
  show: true,
}));
