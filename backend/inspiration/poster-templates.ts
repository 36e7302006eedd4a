/**
 * The templates for posters. They are offered when somebody requests a poster, but aren't in the gallery. Each has its
 * own preview.
 */
import type { InspirationTemplate, QuickAction } from "../../shared/conversation/index.ts";

export const POSTERS: QuickAction = "创意海报";

const template = (id: string, title: string, summary: string, prompt: string): InspirationTemplate => ({
  id: `poster-${id}`,
  title,
  summary,
  prompt,
  skills: [],
  agents: [],
  tags: [POSTERS],
  products: [],
  cover: `/images/posters/${id}.svg`,
});

export const POSTER_TEMPLATES: readonly InspirationTemplate[] = [
  template(
    "hiring",
    "招聘",
    "岗位、要求和投递方式一眼看清",
    "做一张招聘海报，招{{产品经理}}，工作地点{{上海}}。主标题要醒目，下面列三条要求和两条待遇，底部放投递方式{{hint:邮箱或电话}}。",
  ),
  template(
    "event",
    "活动预告",
    "主题最大，时间地点其次",
    "为{{公司年会}}做一张活动预告海报，时间{{12 月 28 日 18:00}}，地点{{多功能厅}}。主题放得最大，气氛{{热烈}}，底部写报名方式{{hint:报名方式}}。",
  ),
  template(
    "launch",
    "新品上市",
    "一个产品，一句卖点",
    "为新品{{便携咖啡机}}做一张上市海报，突出卖点{{三分钟一杯}}，再写上市日期{{3 月 1 日}}和价格{{hint:价格}}。用我提供的产品图{{file:产品图:image:[png,jpg,jpeg]}}。",
  ),
  template(
    "lecture",
    "讲座培训",
    "讲什么、谁来讲、在哪里听",
    "做一张讲座海报，题目是{{数据分析入门}}，主讲人{{王老师}}，时间{{周五 14:00}}，地点{{3 号会议室}}。列出三个听众会学到的要点。",
  ),
  template(
    "festival",
    "节日祝福",
    "一句祝福，留足空白",
    "以{{公司}}的名义做一张{{中秋节}}祝福海报，写一句不落俗套的祝福，画面简洁，落款放在底部。",
  ),
  template(
    "notice",
    "温馨提示",
    "贴在墙上，远处也能读",
    "做一张提示海报，提醒大家{{离开会议室时关灯关空调}}。一句话说清楚，配一个简单的图形，语气{{友好}}。",
  ),
];
