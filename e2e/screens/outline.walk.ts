/** An agent proposes the outline of a presentation. The person checks it beside the thread, and rates the answer. */
import { panelOf, startChat } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

const OUTLINE = `# 三季度经营回顾
给管理层的十分钟汇报，结论在前。

### P1: 三季度经营回顾
- 副标题：增长、客户与下一步
- 日期与汇报人
### P2: 收入连续五个季度增长
- 柱状图：近五个季度的营业收入
- 同比增长 **40%**，主要来自续约
### P3: 华东贡献了四成收入
- 环形图：各区域收入占比
- 华东目标完成率 108%，华北 96%
### P4: 华北的缺口来自两个大客户推迟签约，两份合同都已进入法务审核，预计在十一月中旬之前签完
- 表格：客户、金额、原因、预计签约时间
### P5: 新客户的获取成本下降了 12%
- 折线图：单客成本
- 渠道培训的效果
### P6: 第四季度分三步推进
- 试点、推广、复盘，各附目标
### P7: 需要管理层决定的两件事
- 华北的价格授权
- 明年一季度的编制
`;

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const propose = { name: "propose_outline", input: { outline: OUTLINE } };
  const press = (name: string) => chat.page.getByRole("button", { name, exact: true }).first().click();
  chat.model.script({ text: "我先拟一份大纲。", toolCalls: [propose] }, { text: "七页都做好了，结论都写在了标题里。" });
  await chat.send("用三季度的数据做一份经营回顾，给管理层看");
  await panelOf(chat.page).getByRole("textbox", { name: "第 1 页的标题" }).waitFor();
  await camera.takeMain(chat, "proposed", bySettings);
  await panelOf(chat.page).getByRole("textbox", { name: "第 4 页的标题" }).fill("华北缺口：两个大客户推迟签约");
  await press("上移第 4 页");
  await panelOf(chat.page).getByRole("textbox", { name: "补充要求" }).fill("配色用公司的蓝色");
  await camera.take(chat, "changed");
  await press("全屏预览");
  await camera.take(chat, "full-screen");
  await press("退出全屏");
  await panelOf(chat.page).getByRole("button", { name: "按此大纲制作" }).click();
  await chat.idle();
  await chat.list.getByRole("button", { name: "大纲" }).click();
  await camera.take(chat, "agreed");
  await press("没有帮助");
  await chat.page.getByRole("textbox", { name: "哪里不满意？" }).waitFor();
  await camera.take(chat, "vote");
};
