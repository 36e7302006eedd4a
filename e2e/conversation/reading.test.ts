import { expect, test } from "vitest";
import { interceptRequests, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend } from "./behind-the-page.ts";
import { storeLongThread } from "./long-thread.ts";

test("a long thread opens at its end, pages back in place, and follows a stream until the reader leaves", async () => {
  const home = testHome();
  await storeLongThread(home, "很长的会话", 120);
  const chat = await startChat(home);
  const { list } = chat;
  const fromEnd = () => list.evaluate((box) => box.scrollHeight - box.clientHeight - box.scrollTop);
  const topOf = async (text: string) => (await list.getByText(text).boundingBox())?.y;
  const toEnd = chat.page.getByRole("button", { name: "回到底部" });

  await chat.open("很长的会话");
  await list.getByText("回答 60。").waitFor();
  await expect.poll(fromEnd).toBeLessThan(2);
  expect(await list.getByRole("article").count()).toBeLessThan(25);

  await interceptRequests(chat);
  let letOlderPass = () => {};
  const passing = new Promise<void>((resolve) => (letOlderPass = resolve));
  await chat.window.route(/messages\?before=/, (route) => passing.then(() => route.continue()));
  /** Scrolls to the top until it stays there, and gives the first question that is rendered. */
  async function scrollToTop() {
    await list.evaluate((box) => box.scrollTo(0, 0));
    await chat.page.evaluate("new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))");
    return list.evaluate((box) => (box.scrollTop === 0 ? box.querySelector("article")?.textContent : ""));
  }
  await expect.poll(scrollToTop).toContain("问题 36。");
  const place = await topOf("问题 36。");
  letOlderPass();
  await list.getByText("回答 35。").waitFor({ state: "attached" });
  await expect.poll(() => topOf("问题 36。")).toBe(place);
  await expect.poll(scrollToTop).toContain("问题 1。");

  const answer = chat.scriptStream({ text: "开头\n\n" });
  await chat.send("第一行\n第二行");
  await expect.poll(() => chat.model.requests[0]?.userTexts.at(-1)).toContain("第一行\n第二行");
  answer.write(`${"一段。\n\n".repeat(60)}中间\n\n`);
  await list.getByText("中间").waitFor();
  await expect.poll(fromEnd).toBeLessThan(2);

  await list.evaluate((box) => box.scrollBy(0, -300));
  await toEnd.waitFor();
  const reading = await topOf("中间");
  answer.write(`${"又一段。\n\n".repeat(20)}后面\n\n`);
  await list.getByText("后面").waitFor();
  await expect.poll(fromEnd).toBeGreaterThan(900);
  await expect.poll(() => topOf("中间")).toBe(reading);

  await toEnd.click();
  answer.end(`${"再一段。\n\n".repeat(20)}结尾`);
  await list.getByText("结尾").waitFor();
  await chat.idle();
  await expect.poll(fromEnd).toBeLessThan(2);

  // The answer to this request is lost. The message is sent again, but must be stored only once.
  chat.model.script({ text: "只答一次" });
  await chat.page.evaluate(`((original) => { fetch = async (url, request) => {
    if (request?.method !== "POST" || !String(url).endsWith("/messages")) return original(url, request);
    fetch = original;
    await original(url, request);
    throw new TypeError("Failed to fetch");
  } })(fetch)`);
  await chat.send("只问一次");
  await expect.poll(() => chat.editor.textContent()).toBe("只问一次");
  await list.getByText("只答一次").waitFor();
  await chat.idle();
  const sentAgain = chat.window.waitForResponse((response) => response.url().endsWith("/messages"));
  await chat.editor.press("Enter");
  await sentAgain;
  const { messages } = await askBackend(chat.page, "listMessages", { params: { id: chat.threadId } });
  expect(messages.filter(({ content }) => content === "只问一次")).toHaveLength(1);
});
