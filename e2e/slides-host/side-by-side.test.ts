/** A person edits by hand while an agent moves and changes the same pages many times a second. */
import { setTimeout } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { connectAgent } from "../../pptx-runtime/mcp/testing/agent.ts";
import { buildDeck, shapeXml, solidFillXml } from "../../pptx-runtime/testing/index.ts";
import { nextSlidesPage, openDeck, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { withDisplays } from "../slides/displays.ts";
import { savedDeck, thumbnail } from "../slides/slide-list.ts";

const BETWEEN_CALLS_MS = 60;

/**
 * Opens four pages, on which an agent works until `rest` is called. `refusals` answers what the page has refused, and
 * `rounds` how often the agent has edited.
 */
async function besideAnAgent(home = testHome(), { colors = [] as string[], env = {} } = {}) {
  const title = (text: string) => shapeXml({ id: 2, box: [0, 0, 9_144_000, 900_000], text });
  const free = shapeXml({ id: 3, box: [0, 1_000_000, 9_144_000, 900_000], text: "free" });
  const agents = shapeXml({ id: 9, box: [0, 5_900_000, 9_144_000, 900_000], text: "agent" });
  const colored = (color?: string) =>
    color ? shapeXml({ id: 4, box: [0, 2_000_000, 9_144_000, 3_800_000], properties: solidFillXml(color) }) : "";
  const slides = [..."ABCD"].map((text, index) => title(text) + free + agents + colored(colors[index]));
  const editor = await openDeck(home, buildDeck({ slides }), env);
  const server = await until("the agent server", () => /ready; live MCP listening at (\S+)/.exec(home.log)?.[1]);
  const agent = await connectAgent(server);
  onTestFinished(agent.close);
  await editor.page.evaluate(`void (globalThis.refusals = new Set(), new MutationObserver(() => {
    for (const notice of document.querySelectorAll("[aria-label=通知] [role$=dialog]")) refusals.add(notice.textContent);
  }).observe(document, { childList: true, subtree: true }))`);

  let isWorking = true;
  let round = 0;
  const working = (async () => {
    for (; isWorking; round++) {
      const move = () => agent.call("move_slide", { slideId: `s_${(round % 3) + 1}`, toPage: ((round * 7) % 4) + 1 });
      const paragraphs = [{ runs: [{ text: `agent ${round}` }] }];
      const ops = [{ op: "setText", target: { slide: "s_1", el: "e_9" }, paragraphs }];
      // The person may be faster, which agents are told.
      await (round % 2 ? move() : agent.call("apply_ops", { slideId: "s_1", ops })).catch(() => {});
      await setTimeout(BETWEEN_CALLS_MS);
    }
  })();
  async function rest() {
    isWorking = false;
    await working;
  }
  const refusals = () => editor.page.evaluate<string[]>("[...refusals]");
  return { editor, agent, rest, refusals, rounds: () => round };
}

test("while an agent moves slides, new and copied elements stay on their slide and are selected for the next key", async () => {
  const { editor, rest, refusals } = await besideAnAgent();
  for (const x of [100, 300]) {
    await editor.tab("插入");
    await editor.button("表格").click();
    await editor.page.getByRole("option", { name: "2 行 × 2 列" }).click();
    await editor.button("分布列").waitFor();
    await editor.press("Control+d");
    await editor.answered();
    await editor.press("Delete");
    await editor.tab("插入");
    await editor.button("形状").click();
    await editor.page.getByRole("option", { name: "矩形", exact: true }).click();
    await editor.drag([x, 300], [x + 80, 360]);
    await editor.press("Control+d", "ArrowDown", "Control+d");
    await editor.answered();
    await editor.press("Delete");
    await editor.answered();
  }
  await rest();
  expect(await refusals()).toEqual([]);
  const { slides } = await savedDeck(editor);
  const count = (xml: string, tag: string) => xml.split(tag).length - 1;
  expect(slides.map(({ letter, xml }) => [letter, count(xml, "<a:tbl>"), count(xml, "<p:sp>")]).sort()).toEqual([
    ["A", 2, 7],
    ["B", 0, 3],
    ["C", 0, 3],
    ["D", 0, 3],
  ]);
});

test("while an agent moves slides, formats, animations and pastes affect the right slide, and links lead to the chosen one", async () => {
  const { editor, agent, rest, refusals } = await besideAnAgent();
  const { page } = editor;
  await editor.click([400, 40]);
  await editor.tab("开始");
  await editor.button("加粗").click();
  await editor.button("居中").click();
  await editor.button("格式刷").click();
  await editor.click([400, 150]);
  await editor.tab("形状格式");
  await editor.button("形状填充").click();
  await page.getByRole("option", { name: "红色", exact: true }).click();
  await editor.tab("动画");
  await editor.button("添加动画").click();
  await page.getByRole("listbox", { name: "添加动画" }).getByRole("option").nth(1).click();
  await editor.press("Control+c", "Control+v");
  await editor.answered();
  await rest();
  expect(await refusals()).toEqual([]);
  const { slides, letters } = await savedDeck(editor);
  const found = slides.map(({ letter, xml }) => [
    letter,
    ...[' b="1"', 'algn="ctr"', 'val="FF0000"', "<p:sp>"].map((part) => xml.split(part).length - 1),
    xml.includes("<p:timing"),
  ]);
  const untouched = ["B", "C", "D"].map((letter) => [letter, 0, 0, 0, 3, false]);
  expect(found.sort()).toEqual([["A", 3, 3, 2, 4, true], ...untouched]);

  await editor.tab("插入");
  await editor.button("幻灯片缩放定位").click();
  await page.getByRole("dialog").getByRole("option").nth(1).click();
  const chosen = "ABCD".indexOf(letters.replace("A", "")[1] ?? "") + 1;
  await agent.call("move_slide", { slideId: `s_${chosen}`, toPage: letters.startsWith("A") ? 4 : 1 });
  await editor.button("插入").click();
  await page.getByRole("status").getByText("已插入指向").waitFor();
  expect((await editor.save())("ppt/slides/_rels/slide1.xml.rels")).toContain(`"slide${chosen}.xml"`);

  // The options for a pasted page stay beside it.
  await agent.call("move_slide", { slideId: "s_1", toPage: 1 });
  await page.getByText("第 1 张，").waitFor();
  await thumbnail(editor, 2).click();
  await editor.press("Control+c", "Control+v");
  await thumbnail(editor, 3).getByLabel("粘贴选项").waitFor();
  await agent.call("move_slide", { slideId: "s_1", toPage: 5 });
  await thumbnail(editor, 2).getByLabel("粘贴选项").waitFor();
});

test("while an agent moves slides, commands for slides affect the selected ones", async () => {
  const { editor, rest, refusals } = await besideAnAgent();
  const menu = async () => {
    await thumbnail(editor, 2).click({ button: "right" });
    await editor.choose("隐藏幻灯片");
  };
  const commands: [act: () => Promise<unknown>, count: number][] = [
    [() => editor.press("Control+d", "Delete"), 4],
    [() => editor.press("Control+Shift+ArrowDown", "Control+a", "Control+d"), 8],
    [() => editor.press("Delete"), 4],
    [() => editor.press("Control+c", "Control+v"), 5],
    [() => editor.press("Delete"), 4],
    [() => editor.press("Control+x", "Control+v"), 4],
    [() => editor.press("Control+m", "Delete"), 4],
    [menu, 4],
  ];
  await thumbnail(editor, 2).click();
  for (const [act, count] of commands) {
    await act();
    await editor.answered();
    await expect.poll(() => editor.page.getByRole("treeitem").count()).toBe(count);
  }
  await rest();
  expect(await refusals()).toEqual([]);
  const { slides } = await savedDeck(editor);
  expect(slides.map(({ letter }) => letter).sort()).toEqual(["A", "B", "C", "D"]);
  expect(slides.filter(({ xml }) => xml.includes('show="0"'))).toHaveLength(1);
});

test("while an agent moves slides, text that is typed right after a command gets into the new element", async () => {
  const { editor, rest, refusals } = await besideAnAgent();
  const { keyboard } = editor.window;
  const type = (text: string) => keyboard.type(text, { delay: 30 });
  const expected: string[] = [];
  for (const round of [1, 2, 3, 4, 5]) {
    await editor.tab("插入");
    await editor.button("形状").click();
    await editor.page.getByRole("option", { name: "椭圆", exact: true }).click();
    await editor.drag([round * 120, 300], [round * 120 + 80, 360]);
    await type(`drawn${round}`);
    await keyboard.press("Escape");
    await keyboard.press("Control+d");
    await type(`copied${round}`);
    await keyboard.press("Escape");
    await editor.press("Control+c", "Control+v");
    await type(`pasted${round}`);
    await keyboard.press("Escape");
    expected.push(`copied${round}`, `drawn${round}`, `pasted${round}`);
  }
  await editor.answered();
  await rest();
  expect(await refusals()).toEqual([]);
  const { slides } = await savedDeck(editor);
  const texts = slides.flatMap(({ letter, xml }) =>
    [...xml.matchAll(/<p:sp>.*?<\/p:sp>/gs)].map(
      ([shape]) => letter + [...shape.matchAll(/<a:t>(.*?)</g)].map(([, text]) => text).join(""),
    ),
  );
  expect(texts.filter((text) => /\d$/.test(text) && !text.includes("agent")).sort()).toEqual(
    expected.map((text) => `A${text}`).sort(),
  );
});

test("while an agent moves slides, a slide show begins with the current slide and returns to it", async () => {
  const { editor, rest } = await besideAnAgent();
  const { page } = editor;
  for (const start of ["演示者视图", "从当前幻灯片开始"]) {
    await editor.tab("幻灯片放映");
    await editor.button(start).click();
    await page.locator("[data-position]").first().waitFor();
    await editor.press("Escape");
    await page.locator("[data-position]").first().waitFor({ state: "detached" });
  }
  await rest();
  const { letters } = await savedDeck(editor);
  // The agent's last move may still be on its way to the page.
  const shown = page.getByRole("treeitem", { selected: true });
  await expect.poll(() => shown.getAttribute("aria-label")).toBe(`幻灯片 ${letters.indexOf("A") + 1}`);
});

test.skipIf(process.platform === "win32")(
  "while an agent moves slides, the audience's display always shows the presenter's slide",
  async () => {
    const home = testHome();
    const env = await withDisplays(home, "{0,0 1920x1080}{1920,0 1280x720}");
    const { editor, rest, rounds } = await besideAnAgent(home, {
      colors: ["C00000", "00B050", "0070C0", "FFC000"],
      env,
    });
    await editor.tab("幻灯片放映");
    await editor.button("演示者视图").click();
    const audience = await nextSlidesPage(editor.program);
    const displays = [editor.page, audience.page];
    for (const display of displays) {
      await display.locator("[data-position] canvas").waitFor();
      await display.evaluate(`void (globalThis.colors = new Set(), setInterval(() => {
      const canvas = document.querySelector("[data-position] canvas");
      if (!canvas) return;
      const frame = new OffscreenCanvas(1, 1).getContext("2d");
      frame.drawImage(canvas, canvas.width / 2, canvas.height / 2, 1, 1, 0, 0, 1, 1);
      colors.add(frame.getImageData(0, 0, 1, 1).data.join());
    }, 20))`);
    }
    const start = rounds();
    await until("some moves", () => rounds() > start + 40);
    for (const display of displays) expect(await display.evaluate("[...colors]")).toEqual(["192,0,0,255"]);
    await editor.press("Escape");
    await rest();
  },
);
