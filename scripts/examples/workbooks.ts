/** Example workbooks, each under its template's id. */
import type { WorkbookContent } from "./workbook-file.ts";

const MONEY = "#,##0";
const SHARE = "0.0%";
const DAY = "m/d";

export const WORKBOOKS: Readonly<Record<string, WorkbookContent>> = {
  "sales-board": {
    title: "华东区 9 月销售业绩",
    color: "#1F4E9E",
    columns: [
      { head: "销售", width: 11, total: "合计" },
      { head: "客户数", width: 9, total: "=SUM(:)" },
      { head: "目标（万元）", width: 15, format: MONEY, total: "=SUM(:)" },
      { head: "完成（万元）", width: 15, format: MONEY, total: "=SUM(:)" },
      { head: "达成率", width: 12, format: "0%", formula: "=D#/C#", total: "=D12/C12", marks: { below: 0.9 } },
      { head: "客单价（万元）", width: 18, format: "0.0", formula: "=D#/B#", total: "=D12/B12" },
      { head: "排名", width: 8, formula: "=RANK(D#,$D$4:$D$11)" },
    ],
    rows: [
      ["江以宁", 32, 180, 216],
      ["孟书言", 28, 180, 197],
      ["罗思远", 26, 160, 168],
      ["叶晚晴", 24, 160, 152],
      ["韩牧", 21, 140, 149],
      ["苏澄", 19, 140, 118],
      ["程立夏", 18, 120, 131],
      ["唐一帆", 15, 120, 96],
    ],
    chart: { kind: "column", title: "目标与完成", columns: [2, 3] },
  },

  budget: {
    title: "市场部 2027 年度预算（万元）",
    color: "#14665A",
    columns: [
      { head: "类别", width: 14, total: "合计" },
      { head: "第一季度", width: 11, format: MONEY, total: "=SUM(:)" },
      { head: "第二季度", width: 11, format: MONEY, total: "=SUM(:)" },
      { head: "第三季度", width: 11, format: MONEY, total: "=SUM(:)" },
      { head: "第四季度", width: 11, format: MONEY, total: "=SUM(:)" },
      { head: "全年", width: 11, format: MONEY, formula: "=SUM(B#:E#)", total: "=SUM(:)", marks: "bars" },
      { head: "占比", width: 9, format: SHARE, formula: "=F#/SUM($F$4:$F$10)", total: "=SUM(:)" },
      { head: "去年实际", width: 11, format: MONEY, total: "=SUM(:)" },
      { head: "增减", width: 9, format: "+0%;-0%;0%", formula: "=F#/H#-1", total: "=F11/H11-1" },
    ],
    rows: [
      ["内容与品牌", 40, 45, 45, 60, 168],
      ["线上投放", 60, 80, 70, 110, 290],
      ["展会活动", 20, 55, 30, 45, 162],
      ["渠道支持", 25, 30, 30, 35, 96],
      ["市场调研", 12, 8, 12, 8, 38],
      ["工具软件", 9, 9, 9, 9, 32],
      ["差旅招待", 8, 10, 8, 12, 45],
    ],
    chart: { kind: "doughnut", title: "全年预算构成", columns: [5] },
  },

  "cash-flow": {
    title: "2027 年上半年现金流预测（万元）",
    color: "#39424E",
    columns: [
      { head: "月份", width: 9, total: "合计" },
      { head: "期初余额", width: 12, format: MONEY },
      { head: "销售回款", width: 12, format: MONEY, total: "=SUM(:)" },
      { head: "采购付款", width: 12, format: MONEY, total: "=SUM(:)" },
      { head: "工资社保", width: 12, format: MONEY, total: "=SUM(:)" },
      { head: "房租税费", width: 12, format: MONEY, total: "=SUM(:)" },
      { head: "期末余额", width: 12, format: MONEY, formula: "=B#+C#-D#-E#-F#", marks: { below: 500 } },
    ],
    rows: [
      ["1 月", 860, 620, 310, 265, 90],
      ["2 月", "=G4", 380, 240, 290, 60],
      ["3 月", "=G5", 540, 330, 265, 120],
      ["4 月", "=G6", 710, 350, 265, 75],
      ["5 月", "=G7", 760, 340, 270, 60],
      ["6 月", "=G8", 820, 360, 270, 130],
    ],
    chart: { kind: "line", title: "期末余额", columns: [6] },
  },

  attendance: {
    title: "11 月考勤与工时统计",
    color: "#6448D6",
    columns: [
      { head: "姓名", width: 10, total: "合计" },
      { head: "部门", width: 10 },
      { head: "应出勤（天）", width: 15 },
      { head: "请假（天）", width: 13, total: "=SUM(:)" },
      { head: "迟到（次）", width: 13, total: "=SUM(:)" },
      { head: "加班（小时）", width: 15, total: "=SUM(:)", marks: "bars" },
      { head: "实际出勤（天）", width: 18, formula: "=C#-D#", total: "=SUM(:)" },
      { head: "出勤率", width: 10, format: "0%", formula: "=G#/C#", total: "=AVERAGE(:)", marks: { below: 0.9 } },
    ],
    rows: [
      ["许望", "研发部", 21, 0, 1, 18],
      ["顾青", "产品部", 21, 1, 0, 12],
      ["周禾", "客服部", 21, 0, 0, 6],
      ["沈一鸣", "研发部", 21, 0, 2, 26],
      ["林知远", "客服部", 21, 3, 0, 4],
      ["江以宁", "销售部", 21, 0, 3, 15],
      ["叶晚晴", "销售部", 21, 1, 1, 9],
      ["程立夏", "行政部", 21, 2, 0, 3],
    ],
    chart: { kind: "column", title: "加班时长（小时）", columns: [5] },
  },

  schedule: {
    title: "官网改版项目排期",
    color: "#0B6E99",
    columns: [
      { head: "任务", width: 18 },
      { head: "负责人", width: 9 },
      { head: "开始", width: 8, format: DAY },
      { head: "结束", width: 8, format: DAY },
      { head: "天数", width: 7, format: "0", formula: "=D#-C#+1" },
      { head: "进度", width: 9, format: "0%", marks: "bars" },
    ],
    rows: [
      ["需求访谈", "周禾", 46447, 46458, 1],
      ["信息结构", "顾青", 46454, 46465, 1],
      ["视觉设计", "顾青", 46461, 46479, 0.8],
      ["前端开发", "许望", 46475, 46500, 0.35],
      ["内容迁移", "林知远", 46482, 46500, 0.2],
      ["测试修复", "许望", 46496, 46514, 0],
      ["培训上线", "沈一鸣", 46510, 46521, 0],
    ],
    calendar: {
      heads: ["3月", "", "", "", "", "4月", "", "", "", "5月", ""],
      bars: [
        [0, 1],
        [1, 2],
        [2, 4],
        [4, 7],
        [5, 7],
        [7, 9],
        [9, 10],
      ],
    },
  },

  scores: {
    title: "五年级二班期中成绩分析",
    color: "#C2416C",
    columns: [
      { head: "姓名", width: 10, total: "平均" },
      { head: "语文", width: 9, format: "0", total: "=AVERAGE(:)", marks: { below: 60 } },
      { head: "数学", width: 9, format: "0", total: "=AVERAGE(:)", marks: { below: 60 } },
      { head: "英语", width: 9, format: "0", total: "=AVERAGE(:)", marks: { below: 60 } },
      { head: "科学", width: 9, format: "0", total: "=AVERAGE(:)", marks: { below: 60 } },
      { head: "总分", width: 10, format: "0", formula: "=SUM(B#:E#)", total: "=AVERAGE(:)", marks: "bars" },
      { head: "名次", width: 8, formula: "=RANK(F#,$F$4:$F$13)" },
      { head: "比上次", width: 10, format: "+0;-0;0" },
    ],
    rows: [
      ["陈小满", 92, 98, 95, 94, 6],
      ["李沐阳", 88, 95, 90, 91, 2],
      ["王若溪", 95, 84, 97, 88, 0],
      ["赵一诺", 85, 91, 82, 90, 11],
      ["孙予安", 90, 76, 88, 85, -4],
      ["周子墨", 78, 89, 74, 86, 5],
      ["吴星辰", 82, 70, 85, 79, -8],
      ["郑可心", 86, 62, 80, 75, 3],
      ["冯嘉言", 71, 66, 58, 72, -12],
      ["何乐天", 68, 55, 63, 70, 9],
    ],
    chart: { kind: "column", title: "总分", columns: [5] },
  },
};
