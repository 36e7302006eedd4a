import { expect, test } from "vitest";
import { noticed, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { BLOCKS, CHOICE, DRAWINGS, FORM, fence, PROSE, richFence } from "./rich-samples.ts";

async function start() {
  const chat = await startChat(testHome());
  const { window, page, model } = chat;
  return { chat, window, page, model, button: (name: string) => page.getByRole("button", { name, exact: true }) };
}

test("a choice and a form reach the agent once, with what the person saw", async () => {
  const { chat, page, window, button, model } = await start();
  await chat.ask("准备汇报", { text: CHOICE });
  const busy = chat.scriptStream({ text: "正在查找" });
  await chat.send("先找找资料");
  await chat.replies.getByText("正在查找").waitFor();
  await page.getByRole("radio", { name: "演示文稿" }).check();
  await button("提交").click();
  await page.getByText("已回复：我选了：演示文稿").waitFor();
  // Removed from the queue, the answer was never sent, so the question is open again.
  await button("移出队列").click();
  await page.getByRole("radio", { name: "演示文稿", checked: true }).waitFor();
  busy.end();
  await chat.idle();

  model.script({ text: FORM }, { text: "申请已收到" });
  await page.getByRole("radio", { name: "其他" }).check();
  await page.getByRole("textbox", { name: "请输入具体内容" }).fill("海报");
  await button("提交").click();
  await button("提交申请").waitFor();
  await chat.idle();
  await chat.reload();
  await button("提交申请").waitFor();
  // The form is as high as the list, and the message above it is rendered only when it is nearly visible.
  await chat.list.press("Home");
  await page.getByText("已回复：其他：海报").waitFor();

  await page.getByLabel("审批口令").fill("芝麻开门");
  await page.getByRole("checkbox", { name: "需要预订酒店" }).click();
  await page.getByRole("button", { name: "出发时间" }).click();
  await button("2026年3月12日").click();
  await button("确认").click();
  await expect.poll(() => page.getByRole("textbox", { name: "出发时间" }).inputValue()).toBe("2026-03-12 09:30");
  await button("差旅标准").click();
  await page.getByRole("dialog", { name: "详情" }).getByText("高铁限二等座").waitFor();
  await window.keyboard.press("Escape");
  // An invalid field is named and focused, even if it was scrolled out of view, and nothing is sent.
  const departure = page.getByRole("textbox", { name: "出发时间" });
  await departure.fill("2026-02-30 9:30");
  await button("提交申请").click();
  await noticed(page, "请先更正：出发时间");
  await expect.poll(() => departure.evaluate((field) => field === document.activeElement)).toBe(true);
  await departure.fill("2026/3/12 9:30");
  await page.getByRole("tab", { name: "参考" }).click();
  await page.locator(".a2ui-surface video").waitFor();
  await button("提交申请").click();
  await chat.replies.getByText("申请已收到").waitFor();
  await chat.idle();
  await chat.questions.filter({ hasText: /申请人：林小满\s审批口令：••••\s出发时间：2026-03-12 09:30/ }).waitFor();
  await button("提交申请").dispatchEvent("click", { detail: 2 });
  await chat.ask("谢谢", { text: "再见" });

  const [, , choice, form, last] = model.requests.map(({ userTexts }) => userTexts.at(-1));
  expect(choice).toContain("其他：海报");
  expect(JSON.parse(/\{"userAction.*\}/.exec(form!)![0]).userAction.context.trip).toEqual({
    name: "林小满",
    pin: expect.stringMatching(/^••••/),
    city: [],
    when: "2026-03-12T09:30",
    means: ["高铁"],
    days: 3,
    why: "",
    hotel: true,
  });
  expect(last).toContain("谢谢");
  expect(model.requests.map(({ system }) => system.includes("芝麻开门"))).toEqual([false, false, false, true, false]);
  expect(await page.locator("body").innerText()).not.toContain("芝麻开门");
});

test("all kinds of content are rendered by libraries that are loaded when needed, and malicious content is harmless", async () => {
  const { chat, page, button } = await start();
  const loaded = () =>
    page.evaluate(() =>
      performance
        .getEntriesByType("resource")
        .map(({ name }) => name)
        .join(),
    );
  const LIBRARIES = ["echarts", "typeset", "surfaces"];
  await page.evaluate(() => performance.setResourceTimingBufferSize(2000));
  const before = await loaded();
  expect(LIBRARIES.filter((name) => before.includes(name))).toEqual([]);

  const reach = `
    const tried = (act) => { try { return String(act()); } catch { return "refused"; } };
    document.write([tried(() => parent.document.title), tried(() => document.cookie), typeof quorvelDesktop].join());`;
  const hostile = [
    richFence({ id: "evil", kind: "html_widget", title: "试探", html: `<script>${reach}</script>` }),
    fence("svg", "<svg><script>parent.hacked = 1</script></svg>"),
    fence("echarts", "{ tooltip: { formatter: () => alert(1) } }"),
    fence("mermaid", "no diagram at all"),
  ];
  await chat.ask("全部给我看", { text: [PROSE, DRAWINGS, BLOCKS, FORM, ...hostile].join("\n\n") });

  await page.locator(".katex-display").waitFor();
  await page.locator("[data-echarts-block] canvas").waitFor();
  await button("提交申请").waitFor();
  await page.frameLocator("iframe[title=示意图]").getByText("总监审批").waitFor();
  await page.getByText("示意图无法绘制").waitFor();
  const after = await loaded();
  expect(LIBRARIES.filter((name) => after.includes(name))).toEqual(LIBRARIES);

  await page.frameLocator("iframe[title=试探]").getByText("refused,refused,undefined").waitFor();
  await expect.poll(() => page.locator("code.language-svg, code.language-echarts").count()).toBe(2);
  expect(await page.locator("[data-svg-block] iframe").getAttribute("sandbox")).toBe("");
  await page.getByRole("link", { name: "模型页" }).click();
  await page.getByRole("heading", { name: "模型", exact: true }).waitFor();
});
