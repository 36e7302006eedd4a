/**
 * The gallery's ready-made requests. A blank that nobody touches says its label, and one for files nothing, so each
 * prompt reads well as it stands. What comes of one is made by `scripts/examples/`, under the same id.
 */
import type { INSPIRATION_CATEGORIES, ProductType } from "../../shared/conversation/index.ts";

export interface TemplateText {
  readonly id: string;
  readonly category: (typeof INSPIRATION_CATEGORIES)[number];
  readonly type: ProductType;
  readonly title: string;
  readonly summary: string;
  /** Of a built-in agent or a team. */
  readonly agentId: string;
  readonly tags: readonly string[];
  readonly prompt: string;
}

export const TEMPLATES: readonly TemplateText[] = [
  {
    id: "quarterly-review",
    category: "汇报总结",
    type: "ppt",
    title: "季度经营汇报",
    summary: "成果、差距和下一步，五页讲清楚",
    agentId: "opus",
    tags: ["管理层", "图表"],
    prompt: `为{{公司管理层}}做一份{{市场部}}的{{第三季度}}经营汇报，约 {{5}} 页。

每页标题直接说结论：先讲收入和增长，再讲增长从哪里来、哪里没达到目标和原因，最后是下季度的行动计划。关键数据配图表。

以我提供的数据{{file:经营报表}}为准，缺少的数字先用示例数据，并在最后列出需要我核对的地方。`,
  },
  {
    id: "sales-board",
    category: "市场销售",
    type: "xlsx",
    title: "销售业绩看板",
    summary: "达成率、客单价和排名自动计算",
    agentId: "opus",
    tags: ["公式", "图表"],
    prompt: `做一份{{华东区}} {{9 月}}的销售业绩表。

每位销售一行，列出客户数、目标和完成金额，用公式算出达成率、客单价和排名，最后一行合计。达成率低于 {{90%}} 的标红，再配一张目标与完成的对比图。

用我提供的数据{{file:销售表:data:[xlsx,xls,csv]}}来填，没有的话先放八行示例数据，方便我替换。`,
  },
  {
    id: "campaign-page",
    category: "市场销售",
    type: "html",
    title: "促销活动页",
    summary: "倒计时、优惠和参与方式，手机上也好看",
    agentId: "gemini",
    tags: ["活动", "手机适配"],
    prompt: `为{{山野茶铺}}的{{春茶节}}做一个活动网页，活动时间是 {{3 月 20 日到 4 月 5 日}}。

首屏放主题和倒计时，接着是三款主推商品和优惠价，最后用三步说明怎样参加。风格{{清新自然}}，文字简短，在手机上也要好看。

{{hint:在这里补充商品、原价和活动价，也可以留空}}`,
  },
  {
    id: "weekly-report",
    category: "汇报总结",
    type: "markdown",
    title: "部门周报",
    summary: "把零散记录变成有重点的周报",
    agentId: "ombrelvarn",
    tags: ["每周", "进展"],
    prompt: `帮我写一份{{市场部}}的{{本周}}周报。

开头用一句话总结，然后分四部分：本周进展（有数字的做成表格，并和上周对比）、问题与风险（写明怎么解决、什么时候解决）、下周计划、需要的支持。不写空话，全文控制在一页。

以我提供的工作记录{{file:记录文件}}为准。{{hint:也可以在这里随手列几条，不用整理}}`,
  },
  {
    id: "launch-plan",
    category: "市场销售",
    type: "ppt",
    title: "新品上市方案",
    summary: "人群、卖点、节奏和预算，说服管理层",
    agentId: "team-deck",
    tags: ["提案", "预算"],
    prompt: `为{{便携咖啡机「轻羽」}}做一份上市方案，向{{管理层}}申请 {{300 万元}}预算，约 {{6}} 页。

讲清四件事：先打动哪些人、用哪三个卖点打动他们、{{三个月}}内怎样安排节奏、预算花在哪里并带来什么效果。每页只讲一个结论，最后请管理层作出决定。

产品特点以我提供的资料{{file:产品资料}}为准，市场数据注明出处。`,
  },
  {
    id: "schedule",
    category: "产品项目",
    type: "xlsx",
    title: "项目排期表",
    summary: "任务、负责人和甘特图在一张表里",
    agentId: "opus",
    tags: ["甘特图", "进度"],
    prompt: `为{{官网改版}}做一份项目排期表，从 {{3 月 1 日}}开始，{{11 周}}内上线。

列出任务、负责人、开始和结束日期、天数和进度，右边按周画出甘特图，先后依赖的任务不要排在同一时间。天数用公式计算，改了日期就会更新。

{{hint:在这里补充任务和人员，例如 需求访谈-周禾}}`,
  },
  {
    id: "meeting-minutes",
    category: "汇报总结",
    type: "markdown",
    title: "会议纪要",
    summary: "先看结论，待办落实到人和日期",
    agentId: "ombrelvarn",
    tags: ["待办", "会议"],
    prompt: `把我提供的会议记录{{file:记录文件}}整理成会议纪要，发给{{参会人和部门主管}}。

开头用一两句话写出结论，再列出决定的事，然后用表格列出待办事项、负责人和期限，最后是讨论要点和没有定下来的问题。只写会上说过的内容，听不清或有矛盾的地方单独标出来问我。`,
  },
  {
    id: "onboarding-guide",
    category: "人事行政",
    type: "html",
    title: "新员工入职指南",
    summary: "可以逐项打勾的入职清单网页",
    agentId: "gemini",
    tags: ["清单", "互动"],
    prompt: `为{{公司}}的新员工做一个入职指南网页，语气{{亲切轻松}}。

按第一天、第一周、第一个月分成三组，每组三到五件事，可以打勾，并显示完成进度。最后列出遇到问题该找谁。

{{hint:在这里补充你们的入职要求，也可以留空}}`,
  },
  {
    id: "annual-report",
    category: "汇报总结",
    type: "ppt",
    title: "年终述职报告",
    summary: "用数字说话，也坦诚说不足",
    agentId: "opus",
    tags: ["个人", "年终"],
    prompt: `为我做一份 {{2026 年}}述职报告，我的岗位是{{客户成功经理}}，向{{部门领导}}汇报，约 {{5}} 页。

先讲目标完成情况，再用一张图说明最重要的变化，然后说做对了什么、哪里没做好，最后是明年的三个重点。语气自信、具体，不堆砌形容词。

以我提供的工作总结{{file:总结文件}}为准。{{hint:也可以在这里列几条成果和数字}}`,
  },
  {
    id: "budget",
    category: "财务分析",
    type: "xlsx",
    title: "部门年度预算",
    summary: "按季度分解，自动汇总和对比去年",
    agentId: "opus",
    tags: ["预算", "公式"],
    prompt: `做一份{{市场部}}的 {{2027 年度}}预算表，总额控制在 {{900 万元}}以内。

按类别和季度列出金额，用公式计算全年合计、占比，以及和去年相比的增减，并配一张预算构成图。

参考我提供的去年支出{{file:支出表:data:[xlsx,xls,csv]}}，没有的话先用合理的示例数字，并标明哪些格需要我填写。`,
  },
  {
    id: "security-training",
    category: "教育培训",
    type: "ppt",
    title: "信息安全培训",
    summary: "讲得懂、记得住的新员工课件",
    agentId: "opus",
    tags: ["课件", "新员工"],
    prompt: `做一份{{信息安全}}培训课件，面向{{新员工}}，讲 {{30 分钟}}，约 {{5}} 页。

用身边的例子开头，说清怎样识别钓鱼邮件、怎样管理密码，以及点错链接后该做哪几步。少用术语，每页只讲一件能马上做到的事，并写好演讲者备注。`,
  },
  {
    id: "competitor-analysis",
    category: "市场销售",
    type: "markdown",
    title: "竞品分析报告",
    summary: "对比参数和差评，找出机会",
    agentId: "team-report",
    tags: ["调研", "对比"],
    prompt: `根据我提供的资料{{file:竞品资料}}写一份{{便携咖啡机}}的竞品分析，给{{产品和市场团队}}看。

先给结论和定价建议，再用表格对比价格、功能和口碑，归纳用户抱怨最多的三件事，最后说明我们主打什么、避开什么，以及主要风险。每个数字都注明出处，资料里没有的不要编。`,
  },
  {
    id: "finance-review",
    category: "财务分析",
    type: "ppt",
    title: "财务分析汇报",
    summary: "利润、费用和应收款，一眼看到重点",
    agentId: "opus",
    tags: ["经营会", "图表"],
    prompt: `根据我提供的报表{{file:财务报表:data:[xlsx,xls,csv]}}做一份{{上半年}}财务分析，在{{经营分析会}}上讲，约 {{5}} 页。

依次说明利润变化、费用结构、应收账款的账龄，最后给出三条能落地的建议。标题写结论，图表突出变化最大的一项，所有数字都要和报表对得上。`,
  },
  {
    id: "data-board",
    category: "财务分析",
    type: "html",
    title: "经营数据看板",
    summary: "打开就能看的网页，可以按类别筛选",
    agentId: "gemini",
    tags: ["看板", "互动"],
    prompt: `根据我提供的数据{{file:经营数据:data:[xlsx,xls,csv]}}做一个{{门店经营}}看板网页。

顶部放四个关键数字和环比，下面是每周走势图和门店排名，可以按{{门店类型}}筛选。异常的数字用一句话说明原因或需要关注的地方。`,
  },
  {
    id: "job-post",
    category: "人事行政",
    type: "markdown",
    title: "招聘启事和面试表",
    summary: "写给对的人看，面试有据可依",
    agentId: "ombrelvarn",
    tags: ["招聘", "面试"],
    prompt: `为{{客户成功经理}}写一份招聘启事，工作地点在{{上海}}，月薪 {{15–22K}}。

说清要做的事、希望的经验和能得到什么，具体、真诚，不用「抗压能力强」这类套话。再附一张面试评估表：每个考察点配一个问题，并写明怎样算好的回答。

{{hint:在这里补充经验、学历和福利，也可以留空}}`,
  },
  {
    id: "project-kickoff",
    category: "产品项目",
    type: "ppt",
    title: "项目启动会",
    summary: "目标、计划和分工，开完会就能动手",
    agentId: "opus",
    tags: ["启动会", "分工"],
    prompt: `为{{客户门户改版}}做一份项目启动会的演示文稿，约 {{5}} 页，参会的是{{产品、开发和客服团队}}。

先说为什么现在要做，再给出三个可以衡量的目标，然后是分阶段计划，最后说明谁负责什么、有分歧时谁来决定。

{{hint:在这里补充现在的问题、期限和参与的人}}`,
  },
  {
    id: "cash-flow",
    category: "财务分析",
    type: "xlsx",
    title: "现金流预测",
    summary: "提前看到哪个月资金会紧张",
    agentId: "opus",
    tags: ["预测", "预警"],
    prompt: `做一份 {{2027 年上半年}}的现金流预测表，期初余额 {{860 万元}}。

按月列出回款、采购、工资和税费，用公式算出每月期末余额，并带到下个月的期初。余额低于 {{500 万元}}的月份标红，再配一张余额走势图，并告诉我资金最紧张的月份和可以怎样应对。`,
  },
  {
    id: "lesson-plan",
    category: "教育培训",
    type: "markdown",
    title: "课堂教案",
    summary: "目标、活动和分层练习一次备齐",
    agentId: "ombrelvarn",
    tags: ["备课", "练习"],
    prompt: `为{{三年级数学}}的《{{分数的初步认识}}》写一份教案，{{40 分钟}}。

包括教学目标、重点和难点，用表格列出每个环节的时间、教师活动和学生活动，再设计三道由易到难的练习和板书。活动要让学生动手，材料在教室里就能找到。`,
  },
  {
    id: "product-page",
    category: "产品项目",
    type: "html",
    title: "产品介绍页",
    summary: "一句话说清价值，再用三个卖点支撑",
    agentId: "gemini",
    tags: ["官网", "手机适配"],
    prompt: `为{{智能会议助手「听记」}}做一个产品介绍网页，给{{企业客户}}看。

首屏用一句话说清它解决什么问题，旁边展示产品的样子；接着是三个有数字的卖点，最后是常见问题。风格{{简洁、有科技感}}，在手机上也好看。

{{hint:在这里补充功能、数据和价格，也可以留空}}`,
  },
  {
    id: "annual-party",
    category: "人事行政",
    type: "ppt",
    title: "年会策划方案",
    summary: "流程、预算和待定事项都想到了",
    agentId: "opus",
    tags: ["活动", "预算"],
    prompt: `为 {{260}} 人的公司年会做一份策划方案，日期是 {{1 月 23 日}}，预算 {{18 万元}}，约 {{5}} 页。

包括亮点、当天流程、预算明细和需要马上确定的事。气氛{{温暖有参与感}}，预算要能加得上，流程里留出休息时间。`,
  },
  {
    id: "requirements",
    category: "产品项目",
    type: "markdown",
    title: "产品需求文档",
    summary: "用户故事、优先级和验收标准",
    agentId: "opus",
    tags: ["需求", "评审"],
    prompt: `为{{发票自助下载}}写一份产品需求文档，给{{设计、开发和测试}}看。

写清背景和可衡量的目标、用户故事、带优先级的功能要求、可以逐条检查的验收标准，以及这一期不做什么。有疑问的地方列进「待确认」，不要替我决定。

{{hint:在这里补充用户遇到的问题和初步想法}}`,
  },
  {
    id: "scores",
    category: "教育培训",
    type: "xlsx",
    title: "成绩分析表",
    summary: "总分、名次和进退步自动算好",
    agentId: "opus",
    tags: ["班级", "公式"],
    prompt: `根据我提供的成绩{{file:成绩表:data:[xlsx,xls,csv]}}做一份{{五年级二班}}的{{期中}}成绩分析表。

用公式算出每人总分和名次、各科平均分，标出不及格的分数和退步较多的学生，再配一张总分图。最后告诉我哪一科最需要关注，以及先帮助哪几位学生。`,
  },
  {
    id: "attendance",
    category: "人事行政",
    type: "xlsx",
    title: "考勤工时统计",
    summary: "出勤率和加班时长自动汇总",
    agentId: "opus",
    tags: ["考勤", "公式"],
    prompt: `根据我提供的考勤记录{{file:考勤表:data:[xlsx,xls,csv]}}做一份 {{11 月}}考勤统计表。

每人一行，列出应出勤、请假、迟到和加班时长，用公式算出实际出勤和出勤率，最后一行合计。出勤率低于 {{90%}} 的标红，并列出记录里缺失或矛盾的日期。`,
  },
  {
    id: "open-class",
    category: "教育培训",
    type: "ppt",
    title: "公开课课件",
    summary: "有图表、有农谚，也有动手活动",
    agentId: "opus",
    tags: ["课件", "小学"],
    prompt: `为{{小学五年级}}做一份公开课课件，主题是{{二十四节气}}，{{40 分钟}}，约 {{5}} 页。

用学生熟悉的事引入，至少有一张能读出规律的图表，一页让学生讨论的问题，最后是小组动手活动，并写明每一步的时间。文字少而大，坐在最后一排也看得清。`,
  },
  {
    id: "lecture-poster",
    category: "教育培训",
    type: "image",
    title: "讲座海报",
    summary: "主题醒目，时间地点一目了然",
    agentId: "gemini",
    tags: ["海报", "矢量图"],
    prompt: `为讲座《{{给自己的大脑减负}}》设计一张横版海报，做成 SVG 图片。

主讲人是{{许知微}}，时间是 {{11 月 6 日 19:00}}，地点在{{图书馆一层报告厅}}。主题要最醒目，画面用简单的几何图形，风格{{现代、明快}}，打印出来也清楚。`,
  },
];
