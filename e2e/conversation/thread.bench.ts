/** Measures how long a long thread takes to open, and whether a fast stream slows down typing. */
import "../../scripts/prepare.mjs";
import { setTimeout as pause } from "node:timers/promises";
import { median, percentile, printRatio } from "../../scripts/measure.ts";
import { type Chat, Home, startChat, threadListOf } from "../driver/index.ts";
import { storeLongThread } from "./long-thread.ts";

const FRAME_MS = 1000 / 60;
const EVENTS_A_SECOND = 500;
const LETTERS_AN_EVENT = 7;
const SECTION =
  "## 进展\n\n本周**华东**完成了渠道调整，回款与库存都在计划之内，下周开始拜访新签的客户。\n\n- 合同已签\n- 样品已寄\n\n";
const ANSWER = SECTION.repeat(Math.ceil(50_000 / SECTION.length));

/**
 * The time from the click to the frame that shows the thread's last message. The page hasn't loaded the thread before.
 */
async function opening(chat: Chat, title: string, last: string): Promise<number> {
  await chat.goHome();
  await chat.reload();
  const link = threadListOf(chat.page).getByRole("link", { name: title });
  const watch = await chat.page.evaluateHandle<{ taken: Promise<number> }>(`({ taken: new Promise((done) =>
    addEventListener("click", ({ timeStamp }) => (function look() {
      if (!document.body.textContent.includes("${last}")) requestAnimationFrame(look);
      else done(performance.now() - timeStamp);
    })(), { once: true, capture: true })) })`);
  await link.click();
  return watch.evaluate(({ taken }) => taken);
}

/** Measures the time from each key press until its text is in the page. */
const WATCH = `(() => {
  const seen = { keys: [], redraws: 0 };
  let pressed = 0;
  addEventListener("keydown", ({ timeStamp }) => (pressed = timeStamp), true);
  addEventListener("input", () => seen.keys.push(performance.now() - pressed), true);
  const observer = new MutationObserver((changes) => (seen.redraws += changes.length));
  for (const bubble of document.querySelectorAll("article:not([aria-busy=true])"))
    observer.observe(bubble, { subtree: true, childList: true, characterData: true, attributes: true });
  return seen;
})()`;

interface TraceEvent {
  readonly name: string;
  readonly pid: number;
  readonly tid: number;
  /** The CPU time of the task in microseconds. Unlike the duration, it doesn't depend on other programs. */
  readonly tdur?: number;
  readonly args?: { readonly data?: { readonly type?: string } };
}

/** The times of all tasks in milliseconds, on the thread that has handled the keys. */
function taskTimes(trace: Buffer): number[] {
  const { traceEvents }: { traceEvents: TraceEvent[] } = JSON.parse(trace.toString());
  const key = traceEvents.find(({ args }) => args?.data?.type === "input");
  return traceEvents
    .filter(({ name, pid, tid }) => name === "RunTask" && pid === key?.pid && tid === key.tid)
    .map(({ tdur = 0 }) => tdur / 1000);
}

async function streaming(chat: Chat): Promise<void> {
  const answer = chat.scriptStream({ text: "开始。\n\n" });
  await chat.send("写一份长报告");
  await chat.list.getByText("开始。").waitFor();
  await chat.editor.focus();
  const watch = await chat.page.evaluateHandle<{ keys: number[]; redraws: number }>(WATCH);
  const { browser } = chat.launcher.program;
  await browser.startTracing(undefined, { categories: ["devtools.timeline", "disabled-by-default-devtools.timeline"] });
  const typing = chat.window.keyboard.type("a".repeat(80), { delay: 120 });
  for (let [sent, start] = [0, performance.now()]; sent < ANSWER.length; await pause(2)) {
    const due = ((performance.now() - start) / 1000) * EVENTS_A_SECOND * LETTERS_AN_EVENT;
    for (; sent < due; sent += LETTERS_AN_EVENT) answer.write(ANSWER.slice(sent, sent + LETTERS_AN_EVENT));
  }
  answer.end();
  await typing;
  while (await chat.page.evaluate(`document.querySelector("article[aria-busy=true]") !== null`)) await pause(50);
  const tasks = taskTimes(await browser.stopTracing());
  const { keys, redraws } = await watch.jsonValue();
  printRatio("longest task in the stream", percentile(tasks, 1), "three frames", 3 * FRAME_MS);
  console.log(`tasks over three frames: ${tasks.filter((ms) => ms > 3 * FRAME_MS).length} of ${tasks.length}`);
  printRatio("19 in 20 keys meanwhile", percentile(keys, 0.95), "one frame", FRAME_MS);
  console.log(`changes in other bubbles: ${redraws}`);
}

const home = new Home();
try {
  await storeLongThread(home, "短会话", 50);
  await storeLongThread(home, "长会话", 5000);
  const chat = await startChat(home);
  const taken = { short: [] as number[], long: [] as number[] };
  for (let round = 0; round < 5; round++) {
    taken.short.push(await opening(chat, "短会话", "回答 25。"));
    taken.long.push(await opening(chat, "长会话", "回答 2500。"));
  }
  printRatio("opening 5,000 messages", median(taken.long), "50", median(taken.short));
  await streaming(chat);
} finally {
  await home.remove();
}
