/**
 * A team that writes a report. Its members and their tasks are shown under its reply, and in the panel beside the
 * thread.
 */
import { PassThrough } from "node:stream";
import { teamScript } from "../conversation/team-samples.ts";
import { startChat } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

const SALES = `| 区域 | 销售额（万元） | 同比 |
| --- | ---: | ---: |
| 华东 | 4,120 | +18.2% |
| 华南 | 3,260 | +11.4% |
| 华北 | 2,860 | −4.1% |

合计 10,240 万元，同比增长 10.1%。`;

const REPORT = `## 三季度经营分析

三季度总销售额 **10,240 万元**，同比增长 10.1%。华东贡献了一半以上的增量，华北下滑 4.1%。

${SALES}

华北的下滑主要来自渠道调整：两家经销商在七月退出，新经销商九月才开始提货。`;

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page } = chat;
  const press = (name: string | RegExp) => page.getByRole("button", { name }).last().click();
  const takeMain = (name: string) => camera.takeMain(chat, name, bySettings);

  const [market, causes, check, draft] = [new PassThrough(), new PassThrough(), new PassThrough(), new PassThrough()];
  const open = (text: string, more: PassThrough) => ({ text, more: more.setEncoding("utf8") });
  const tell = { to: "通用智能体", content: "销售额按出库日统计，不含九月的在途订单。" };
  chat.model.fallback = teamScript(
    {
      sales: ({ toolOutputs }) =>
        toolOutputs.length > 0
          ? { text: SALES }
          : {
              thinking: "先看项目文件夹里有什么。",
              toolCalls: [
                { name: "list_files", input: {} },
                { name: "message_team", input: tell },
              ],
            },
      market: open("同期零售行业整体增长 6.5%，其中连锁渠道增长 12%。", market),
      causes: open("华北的两家经销商在七月退出，", causes),
      check: open("", check),
      draft: open("三季度总销售额 10,240 万元，", draft),
    },
    REPORT,
  );
  await chat.send("@报告撰写团 根据附件里的销售明细写一份三季度经营分析报告，包含关键数据、原因分析和下一步建议");
  await page.getByRole("button", { name: "办公智能体" }).first().waitFor();
  await page.getByText("经销商在七月退出").or(page.getByText("1/5")).first().waitFor();
  await takeMain("running");
  await press("办公智能体");
  await page.getByText("华北的两家经销商").waitFor();
  await takeMain("member");
  await press("群聊");
  await page.getByText("不含九月的在途订单").first().waitFor();
  await camera.take(chat, "group-chat");
  await press("群聊");
  await press(/^团队总览/);
  await page.getByRole("button", { name: "分析华北下滑的原因" }).waitFor();
  await takeMain("overview");
  await press(/^分析华北下滑的原因/);
  await takeMain("task");
  market.end();
  await page.getByText("已完成 2").waitFor();
  await press(/^写出报告初稿/);
  await camera.take(chat, "waiting");
  causes.end("新经销商九月才开始提货。");
  check.end("两处口径不一致：华南含了在途订单，华北没有。");
  await page.getByText("已完成 4").waitFor();
  draft.end("同比增长 10.1%。");
  await chat.idle();
  await takeMain("done");

  chat.model.fallback = teamScript(
    {
      sales: { text: SALES },
      market: { status: 400, error: "The model small does not exist" },
      causes: { text: "华北的两家经销商在七月退出。", hold: true },
      check: { text: "两处口径一致。" },
      draft: { text: "连锁渠道增长最快。" },
    },
    REPORT,
  );
  await chat.send("再按渠道写一份，重点放在连锁渠道");
  await page.getByText("失败 1").waitFor();
  await press(/^查同期的市场增速/);
  await camera.take(chat, "failed");
  await press("停止");
  await chat.idle();
  await press("通用智能体");
  await camera.take(chat, "stopped");
  await page.getByRole("combobox", { name: "轮次" }).click();
  await takeMain("rounds");
};
