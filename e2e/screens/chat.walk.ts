/** The home screen and a thread: a plan in progress, its answer, a queue, a stopped turn and a failure. */
import { startChatWithoutModel } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

const TASKS = ["核对各区域销售数据", "分析增长与下滑的原因", "撰写季度总结"];

function plan(current: number) {
  const status = (index: number) => (index < current ? "completed" : index === current ? "in_progress" : "pending");
  const tasks = TASKS.map((subject, index) => ({ id: `${index + 1}`, subject, status: status(index) }));
  return { name: "update_tasks", input: { tasks } };
}

const FIGURES = "区域,销售额,同比\n华东,4820,18.2%\n华南,3150,9.6%\n华北,2270,-4.1%";

const SUMMARY = `## 三季度销售总结

三季度总销售额 **10,240 万元**，同比增长 10.1%，完成季度目标的 104%。

| 区域 | 销售额（万元） | 同比 |
| --- | ---: | ---: |
| 华东 | 4,820 | +18.2% |
| 华南 | 3,150 | +9.6% |
| 华北 | 2,270 | -4.1% |

1. **华东**的增长主要来自两家新签的连锁客户。
2. **华北**受渠道调整影响，建议四季度优先补齐经销商。`;

const MINUTES = Array.from({ length: 16 }, (_, day) => `10 月 ${day + 8} 日：拜访华北经销商，确认库存与回款计划。`);

export const walk: Walk = async (home, camera) => {
  const chat = await startChatWithoutModel(home);
  const takeMain = (name: string) => camera.takeMain(chat, name, bySettings);
  await chat.page.getByText("也可以直接开始编辑").waitFor();
  await camera.take(chat, "home-no-model");
  await chat.addModel("office-large");
  await chat.page.getByText("模型接入成功").waitFor({ state: "hidden" });
  await takeMain("home");

  chat.model.script(
    { thinking: "需要先核对数据，再分析原因，最后成文。", text: "我分三步来做。", toolCalls: [plan(0)] },
    { toolCalls: [{ name: "write_file", input: { path: "output/销售.csv", content: FIGURES } }, plan(1)] },
    {
      text: "数据已核对，再看看去年同期。",
      toolCalls: [
        { name: "read_file", input: { path: "output/销售.csv" } },
        { name: "read_file", input: { path: "input/去年同期.csv" } },
      ],
    },
  );
  const work = chat.scriptStream({
    thinking: "华东增长最快，华北是唯一下滑的区域，应当单独说明原因并给出建议。",
    toolCalls: [plan(3)],
  });
  chat.model.script({ text: SUMMARY, usage: { inputTokens: 5200, outputTokens: 410 } });
  await chat.send("帮我整理三季度各区域的销售情况，写一份简短的总结");
  await chat.list.getByText("给出建议").waitFor();
  await chat.send("再把华北的部分展开写");
  await takeMain("working");

  await chat.page.getByRole("button", { name: "移出队列" }).click();
  await chat.page.getByLabel("排队中的消息").waitFor({ state: "hidden" });
  work.end();
  await chat.idle();
  await takeMain("answer");

  await chat.list.getByRole("button", { name: "任务执行完成" }).click();
  await chat.list.getByRole("button", { name: TASKS[1] }).click();
  await chat.list.getByRole("button", { name: "读取文件" }).first().click();
  await chat.list.getByText("华东,4820").waitFor();
  await camera.take(chat, "timeline");

  await chat.page.getByRole("searchbox").fill("华北");
  await chat.list.locator("mark").last().click({ button: "right" });
  await chat.page.getByRole("menuitem", { name: "复制" }).waitFor();
  await camera.take(chat, "found");
  await chat.window.keyboard.press("Escape");
  await chat.page.getByRole("searchbox").fill("");
  await chat.replies.getByRole("button", { name: "删除" }).click();
  await chat.page.getByRole("alertdialog").waitFor();
  await camera.take(chat, "deleting");
  await chat.page.getByRole("button", { name: "取消" }).click();

  await chat.goHome();
  chat.model.script({ hold: true });
  await chat.send(`@办公智能体 把这些拜访记录整理成周报\n${MINUTES.join("\n")}`);
  await chat.list.getByText("正在识别你的需求").waitFor();
  await chat.list.getByRole("button", { name: "展开全文" }).waitFor();
  await camera.take(chat, "waiting");
  await chat.stopButton.click();
  await chat.idle();
  await chat.list.getByRole("button", { name: "继续" }).waitFor();
  await camera.take(chat, "stopped");
  await chat.ask("请继续", { status: 401, error: "Incorrect API key provided" });
  await takeMain("failure");
};
