import { appendFileSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { zipSync } from "fflate";
import { expect, onTestFinished, test } from "vitest";
import { SCRIPTED_HOST, type ScriptedCall, type ScriptStep } from "../../ai-core/testing/index.ts";
import { buildDeck, pictureXml, shapeXml, solidFillXml, TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import { deferred, orElse } from "../../shared/index.ts";
import {
  compose,
  nextEditor,
  openDeck,
  pickPath,
  type SlidesEditor,
  shownInPassing,
  startScriptedModel,
  startSlides,
  until,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { answered, calling, chatOf, composerOf, dropOnPanel, enterKey, KEY, limitOf, send } from "./ai-panel.ts";

const PX = 12_700;
const SLIDE_1 = "ppt/slides/slide1.xml";

const card = (id: number, text: string, x: number) =>
  shapeXml({ id, text, box: [x * PX, 100 * PX, 200 * PX, 100 * PX] });
const DECK = buildDeck({ slides: [card(2, "Left", 100) + card(3, "Right", 500), card(2, "Last", 100)] });

async function openPanel({ withKey = true, deck = DECK } = {}) {
  const home = testHome();
  const { model, env } = await startScriptedModel(home);
  onTestFinished(() => model.close());
  const editor = await openDeck(home, deck, env);
  await editor.button("AI 助手").click();
  if (withKey) {
    await editor.button("AI 设置").click();
    await enterKey(editor, model, "OpenAI");
  }
  const outputs = () => model.requests.at(-1)?.toolOutputs ?? [];
  return { home, model, env, editor, outputs };
}

const scripting = (code: string, slideIndex = 0) => calling("execute_slide_script", { slideIndex, code });
const applying = (...ops: object[]) => calling("apply_ops", { ops: JSON.stringify(ops) });

/** The text of each element of each slide, by its id. */
function textsOf(editor: SlidesEditor) {
  return editor.ask(async ({ slidesApi }) =>
    ((await slidesApi.getRenderSlides()) ?? []).map(({ nodes }) =>
      Object.fromEntries(
        nodes.map((node) => [
          node.sourceId,
          "text" in node ? node.text?.lines.flatMap(({ runs }) => runs.map(({ text }) => text)).join("") : node.type,
        ]),
      ),
    ),
  );
}
const wordsOf = async (editor: SlidesEditor) => (await textsOf(editor)).map((slide) => Object.values(slide));

test("without a key, the panel leads to its settings; with each protocol, the model's edits can then be reverted", async () => {
  const { home, model, editor, outputs } = await openPanel({ withKey: false });
  await send(editor, "改写左边");
  for (const [provider, protocol] of [
    ["Anthropic", "anthropic"],
    ["Gemini", "gemini"],
    ["OpenAI", "openai"],
  ] as const) {
    const edit: ScriptStep = ({ toolOutputs }) => {
      const id = /^(\S+) \|.*\nLeft/m.exec(toolOutputs.at(-1) ?? "")?.[1];
      return scripting(`setText("${id}", "By ${protocol}")`);
    };
    const notes = applying({ op: "setNotes", target: { slide: 0 }, text: "Noted" });
    if (protocol !== "anthropic") await editor.button("AI 设置").click();
    await enterKey(editor, model, provider);
    model.script(calling("read_slide", { slideIndex: 0 }), edit, notes, { text: `**${protocol}** 改好了` });
    await (protocol === "anthropic" ? editor.button("重试").click() : send(editor, "改写左边"));
    await answered(editor, `${protocol} 改好了`);
    expect(model.requests.at(-1)).toMatchObject({ protocol, apiKey: KEY });
    expect(outputs().slice(-2)).toEqual([
      expect.stringContaining("Applied 1 content"),
      expect.stringMatching(/^Applied/),
    ]);
    expect((await editor.save())(SLIDE_1)).toContain(`By ${protocol}`);

    await editor.button("撤回这次修改").click();
    await expect.poll(() => wordsOf(editor)).toEqual([["Left", "Right"], ["Last"]]);
    expect(await editor.ask(({ slidesApi }) => slidesApi.getNotes(0))).toBe("");
  }
  expect(model.requests.at(-1)?.tools).not.toContain("web_search");

  // An open form doesn't notice a key that another window saves meanwhile.
  await editor.button("AI 设置").click();
  await editor.page.getByRole("dialog", { name: "AI 设置" }).waitFor();
  await editor.ask(async ({ slidesApi }) => {
    const settings = await slidesApi.getAiSettings();
    settings.providers.kimi.apiKey = "saved-elsewhere";
    await slidesApi.setAiSettings(settings);
  });
  await enterKey(editor, model, "OpenAI");
  expect((await editor.ask(({ slidesApi }) => slidesApi.getAiSettings())).providers.kimi.apiKey).toMatch(/here$/);

  const holdsKey = (path: string) => orElse(() => readFileSync(path).includes(KEY), false);
  const filesWithKey = () =>
    readdirSync(home.folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map(({ parentPath, name }) => join(parentPath, name))
      .filter(holdsKey);
  // The browser may delete a folder that is about to be searched, which makes the search fail.
  await expect.poll(filesWithKey).toEqual([]);
  expect(JSON.stringify(await editor.ask(({ slidesApi }) => slidesApi.getAiSettings()))).not.toContain(KEY);
});

test("the model can insert a generated page in the chosen style, and add every kind of element", async () => {
  const { home, model, editor, outputs } = await openPanel();
  await editor.button("风格").click();
  await editor.button("新建风格…").click();
  await editor.page.getByLabel("名称").fill("深蓝");
  await editor.page.getByLabel("风格描述").fill("Navy and white");
  await editor.page.getByRole("dialog").getByRole("button", { name: "保存" }).click();
  await editor.button("深蓝").waitFor();
  await dropOnPanel(editor, home.write("logo.png", TINY_PNG));
  await editor.button("移除 logo.png").waitFor();

  const elements = [{ type: "text", x: 9, y: 9, w: 600, h: 90, paragraphs: [{ runs: [{ text: "Generated" }] }] }];
  const spec = JSON.stringify({ elements });
  const slideIndex = 1;
  model.script(
    calling("generate_page", { slideIndex, spec }),
    calling("generate_page", { slideIndex, spec, mode: "insert_at" }),
    calling("add_text", { slideIndex, text: "Draft", fontSizePt: 30, xPx: 10, yPx: 20, wPx: 300, hPx: 50 }),
    calling("add_shape", { slideIndex, shape: "ellipse", text: "Round", xPx: 700, yPx: 20, wPx: 200, hPx: 60 }),
    calling("add_table", { slideIndex, rows: [["A", "B"], ["1"]], xPx: 60, yPx: 100, wPx: 400, hPx: 150 }),
    ({ toolOutputs }) => {
      const textBox = /Created (\w+)/.exec(toolOutputs.at(-3) ?? "")?.[1];
      return scripting(`setText("${textBox}", "Words")`, slideIndex);
    },
    calling("add_chart", { slideIndex, kind: "bar", categories: ["Q1"], series: [{ name: "S", values: [7] }] }),
    calling("add_picture", { slideIndex, attachment: 1, xPx: 500, yPx: 100, wPx: 400, hPx: 150 }),
    calling("add_text", { slideIndex, text: "Off", xPx: 900, yPx: 0, wPx: 300, hPx: 50 }),
    calling("describe_ops", { names: ["setSlideLayout"] }),
    calling("get_deck_outline", {}),
    calling("read_slide", { slideIndex }),
    { text: "加好了" },
  );
  await send(editor, "加一页");
  await answered(editor, "加好了");
  const created = ["Created", "Created", "Created", "Applied 1 content", "Created", "Created"];
  const told = ["mode", "has 3 slides", ...created, "must all be given", "layoutPath ppt/", "3 slides", '"values":[7]'];
  expect(outputs()).toEqual(told.map((text) => expect.stringContaining(text)));
  const landed = ["Generated", "Words", "Round", "table", "S", "chart", "picture"];
  expect(await wordsOf(editor)).toEqual([["Left", "Right"], landed, ["Last"]]);
  expect(outputs().at(-1)).toContain("pos(10,20) size 300×50 font 30px");
  const picture = await editor.ask(async ({ slidesApi }) =>
    ((await slidesApi.getRenderSlides()) ?? [])[1]?.nodes.find(({ type }) => type === "picture"),
  );
  const crop = { l: 0, t: 0.3125, r: 0, b: 0.3125 };
  expect(picture).toMatchObject({ box: { x: 500, y: 100, w: 400, h: 150 }, srcRect: crop });
  expect(model.requests.at(-1)?.system).toContain("Navy and white");
  expect(readFileSync(home.path("deck.styleskill.json"), "utf8")).toContain("Navy and white");

  await editor.ask(({ slidesApi }) => slidesApi.setNotes({ slideIndex: 0, text: "By hand" }));
  await editor.button("撤回这次修改").click();
  await editor.page.getByRole("alertdialog").getByRole("button", { name: "撤回" }).click();
  await expect.poll(() => wordsOf(editor)).toEqual([["Left", "Right"], ["Last"]]);
});

test("a card that the model adds without a position joins the row of cards, and layout issues are reported to the model", async () => {
  const bar = (id: number, x: number) =>
    shapeXml({ id, box: [x * PX, 100 * PX, 200 * PX, 8 * PX], properties: solidFillXml("1D4ED8") });
  const cards = [60, 280].flatMap((x, at) => [card(10 + at, `Card ${at}\nWords`, x), bar(20 + at, x)]);
  const { model, editor, outputs } = await openPanel({ deck: buildDeck({ slides: [cards.join("")] }) });
  const at = (xPx: number, yPx: number, wPx: number, hPx: number) => ({ slideIndex: 0, xPx, yPx, wPx, hPx });
  const toolCalls: ScriptedCall[] = [
    { name: "add_shape", input: { slideIndex: 0, shape: "rect", text: "New\nWords" } },
    { name: "add_shape", input: { shape: "rect", fill: "#1D4ED8", ...at(500, 100, 200, 8) } },
    { name: "add_text", input: { text: "On a card", fontSizePt: 20, ...at(70, 130, 180, 40) } },
    { name: "add_text", input: { text: "Beside it", fontSizePt: 20, ...at(60, 400, 180, 40) } },
  ];
  model.script({ toolCalls }, { text: "加好了" });
  await send(editor, "加一张卡片");
  await answered(editor, "加好了");
  const [joined, repeated, , last] = outputs();
  expect(joined).toMatch(/x 500, y 100, 200×100.*joined a row/s);
  expect(repeated).toContain("Nothing was added");
  expect(last).toMatch(/Found \d+ issue.*On a card/s);
  expect(last).not.toContain("left alone");
});

test("a picture from the web is only requested after the person has allowed its site", async () => {
  const { model, editor, outputs } = await openPanel();
  const asked: string[] = [];
  for (const path of ["/1.png?Left", "/2.png"]) {
    model.serve(path, ({ url = "" }, response) => {
      asked.push(url);
      response.writeHead(200, { "Content-Type": "image/png" }).end(Buffer.from(TINY_PNG));
    });
  }
  const site = `https://${SCRIPTED_HOST}`;
  const question = editor.page.getByRole("alertdialog").filter({ hasText: SCRIPTED_HOST });
  const askFor = async (tool: ScriptStep, answer?: string) => {
    const requests = model.requests.length + 2;
    model.script(tool, { text: "就这样" });
    await send(editor, "配图");
    if (answer) await question.getByRole("button", { name: answer }).click();
    await until("the tool's answer", () => model.requests.length === requests);
    await editor.button("发送").waitFor();
  };
  await askFor(calling("add_picture", { slideIndex: 0, url: `${site}/1.png?Left` }), "取消");
  expect([asked, outputs()]).toEqual([[], [expect.stringContaining("refused")]]);
  const picture = { type: "image", x: 0, y: 0, w: 90, h: 90, url: `${site}/1.png?Left` };
  // Models put the design into a code fence, which the tool has to remove.
  const spec = `\`\`\`json\n${JSON.stringify({ elements: [picture] })}\n\`\`\``;
  await askFor(calling("generate_page", { slideIndex: 1, spec, mode: "insert_at" }), "允许");
  await askFor(calling("add_picture", { slideIndex: 0, url: `${site}/2.png` }));
  expect(asked).toEqual(["/1.png?Left", "/2.png"]);
});

test("a slide that the model adds looks like the deck's others, and the model gets a picture of it", async () => {
  const number = '<a:p><a:fld id="{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}" type="slidenum"><a:t>1</a:t></a:fld></a:p>';
  const slide = [
    shapeXml({ id: 2, placeholder: 'type="title"', text: "First" }),
    shapeXml({ id: 3, placeholder: 'idx="1"', text: "Point" }),
    shapeXml({
      id: 4,
      placeholder: 'type="sldNum" idx="12"',
      box: [800 * PX, 500 * PX, 99 * PX, 30 * PX],
      paragraphs: number,
    }),
  ];
  const { model, editor, outputs } = await openPanel({ deck: buildDeck({ slides: [{ shapes: slide }] }) });
  model.script(
    calling("add_slide", { slideIndex: 1, title: "Summary", text: "One\nTwo" }),
    calling("see_slide", { slideIndex: 1 }),
    { text: "加好了" },
  );
  await send(editor, "加一页总结");
  await answered(editor, "加好了");
  expect(outputs()).toEqual([
    expect.stringContaining("slideIndex 1; the deck has 2"),
    expect.stringContaining("shown"),
  ]);
  expect(model.requests.at(-1)?.images).toHaveLength(1);
  expect(await wordsOf(editor)).toEqual([
    ["First", "Point", "1"],
    ["Summary", "OneTwo", "2"],
  ]);
  await editor.button("撤回这次修改").click();
  await expect.poll(() => wordsOf(editor)).toEqual([["First", "Point", "1"]]);
});

test("typing notes isn't interrupted by the model's edits, and otherwise a slide that it adds is shown", async () => {
  const { model, editor } = await openPanel();
  const notes = editor.page.getByLabel("演讲者备注");
  const status = editor.page.getByText(/^第 \d+ 张，共 \d+ 张$/);
  const move = scripting("moveBy(els[0].id, 1, 0)");
  const adding = (slideIndex: number) => calling("add_slide", { slideIndex, title: "Summary" });
  const onceTyping: ScriptStep = async () => {
    await expect.poll(() => notes.inputValue()).not.toBe("");
    return move;
  };
  model.script(onceTyping, ...Array.from({ length: 12 }, () => move), adding(1), { text: "改好了" });
  await send(editor, "挪一挪，再加一页");
  await notes.click();
  let typed = "";
  const typeOn = async () => {
    const next = `${typed.length} `;
    await editor.type(next);
    typed += next;
  };
  do await typeOn();
  while (!(await chatOf(editor).getByText("改好了").isVisible()));
  await typeOn();
  await expect.poll(() => notes.inputValue()).toBe(typed);
  await expect.poll(() => status.textContent()).toBe("第 1 张，共 3 张");
  expect((await editor.save())("ppt/notesSlides/notesSlide1.xml")).toContain(typed.trim());

  model.script(adding(2), { text: "又加了一页" });
  await send(editor, "再加一页");
  await answered(editor, "又加了一页");
  await expect.poll(() => status.textContent()).toBe("第 3 张，共 4 张");
});

test("the model's change of a text is merged with what the person types in another line", async () => {
  const box = [100 * PX, 100 * PX, 500 * PX, 200 * PX] as const;
  const text = "Due in 2025\nBring a pen";
  const { model, editor } = await openPanel({ deck: buildDeck({ slides: [shapeXml({ text, box })] }) });
  const field = editor.page.getByRole("textbox", { name: "幻灯片文字" });
  const isComposing = deferred();
  model.script(
    async () => {
      await isComposing.promise;
      return scripting('setText(els[0].id, "Due in 2026\\nBring a pen\\nBe on time")');
    },
    { text: "改好了" },
  );
  await send(editor, "改成 2026 年");
  await editor.click([350, 200], { clickCount: 2 });
  await field.waitFor();
  await editor.press("ControlOrMeta+End");
  await compose(editor.window, ["b", "bi"], "笔", async () => {
    isComposing.resolve();
    await answered(editor, "改好了");
  });
  const merged = ["Due in 2026", "Bring a pen笔", "Be on time"];
  await expect.poll(() => field.locator("p").allTextContents()).toEqual(merged);
  await expect.poll(() => wordsOf(editor)).toEqual([[merged.join("")]]);
});

test("the model can't overwrite text that was typed after it had read the element", async () => {
  const box = [100 * PX, 100 * PX, 500 * PX, 200 * PX] as const;
  const { model, editor, outputs } = await openPanel({
    deck: buildDeck({ slides: [shapeXml({ text: "Send the plan", box })] }),
  });
  const field = editor.page.getByRole("textbox", { name: "幻灯片文字" });
  const hasTyped = deferred();
  const rewrite = scripting('setText(els[0].id, "Send the final plan")');
  const reading = calling("read_slide", { slideIndex: 0 });
  const onceTyped: ScriptStep = async () => {
    await hasTyped.promise;
    return rewrite;
  };
  model.script(reading, onceTyped, scripting('setText(els[0].id, "Send the final plan (page 2)")'), { text: "改好了" });
  await send(editor, "润色");
  await until("the model has read the slide", () => model.requests.at(-1)?.toolOutputs.length === 1);
  await editor.click([350, 200], { clickCount: 2 });
  await field.waitFor();
  await editor.press("ControlOrMeta+End");
  await editor.type(" (page 2)");
  hasTyped.resolve();
  await answered(editor, "改好了");
  expect(outputs().slice(1)).toEqual([
    expect.stringContaining('is now "Send the plan (page 2)"'),
    expect.stringContaining("Applied 1 content"),
  ]);
  await expect.poll(() => wordsOf(editor)).toEqual([["Send the final plan (page 2)"]]);
});

test("a request that is limited to a text on a card may also colour the card", async () => {
  const box = [100 * PX, 100 * PX, 300 * PX, 200 * PX] as const;
  const shapes = [
    shapeXml({ id: 2, box, properties: solidFillXml("DDEEFF") }),
    shapeXml({ id: 3, box: [110 * PX, 110 * PX, 280 * PX, 180 * PX], text: "Plan" }),
    card(4, "Right", 600),
  ];
  const { model, editor, outputs } = await openPanel({ deck: buildDeck({ slides: [shapes.join("")] }) });
  const [behind, , right] = Object.keys((await textsOf(editor))[0] ?? {});
  const filling = (el = "") => applying({ op: "setFill", target: { slide: 0, el }, fill: "#FFF2CC" });
  model.script(filling(right), filling(behind), { text: "改好了" });
  await editor.click([250, 200]);
  await limitOf(editor).check();
  await send(editor, "背景改成浅黄");
  await answered(editor, "改好了");
  expect(outputs()).toEqual([expect.stringContaining("outside the requested"), expect.stringMatching(/^Applied/)]);
  expect(JSON.stringify(model.requests.at(-1)?.body)).toContain(`the text of the card ${behind}`);
});

test("the model is told of emphasised words, missing fonts, unreadable text on pictures, and remaining matches of a phrase", async () => {
  const box = [100 * PX, 100 * PX, 600 * PX, 200 * PX] as const;
  const bold = '<a:p><a:r><a:rPr b="1"/><a:t>Costs:</a:t></a:r><a:r><a:t> down</a:t></a:r></a:p>';
  const slide = {
    shapes: pictureXml("rId2", { id: 2, box }) + shapeXml({ id: 3, box, paragraphs: bold }),
    rels: [{ id: "rId2", type: "image", target: "../media/image1.png" }],
  };
  const masters = [{ shapes: card(2, "Down here", 900) }];
  const deck = buildDeck({ slides: [slide], masters, parts: { "ppt/media/image1.png": TINY_PNG } });
  const { model, editor, outputs } = await openPanel({ deck });
  const replacing = applying({ op: "findReplace", find: "down", replace: "up" });
  const red = 'setStyle(els[1].id, { color: "#FF0000", fontFamily: "Brand Sans" })';
  model.script(calling("read_slide", { slideIndex: 0 }), scripting(red), replacing, { text: "改好了" });
  await send(editor, "换个颜色");
  await answered(editor, "改好了");
  expect(outputs()).toEqual([
    expect.stringMatching(/Set off .* "Costs:"/),
    expect.stringMatching(/Low contrast: .*\n.*no font "Brand Sans"/s),
    expect.stringContaining('"down" is still shown in the master or layout ("Down here") on slideIndex 0.'),
  ]);
});

test("an edit succeeds on a slide with an SVG picture whose pixels can't be read", async () => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="90" height="40"><foreignObject width="90" height="40"><p xmlns="http://www.w3.org/1999/xhtml">Step</p></foreignObject></svg>`;
  const box = [100 * PX, 100 * PX, 600 * PX, 200 * PX] as const;
  const slide = {
    shapes: pictureXml("rId2", { id: 2, box }) + card(3, "Plan", 200),
    rels: [{ id: "rId2", type: "image", target: "../media/image1.svg" }],
  };
  const { model, editor, outputs } = await openPanel({
    deck: buildDeck({ slides: [slide], parts: { "ppt/media/image1.svg": svg } }),
  });
  model.script(scripting('setText(els[1].id, "Done")'), { text: "改好了" });
  await send(editor, "改写");
  await answered(editor, "改好了");
  expect(outputs()).toEqual([expect.stringContaining("Applied 1 content")]);
});

test("a chart that the model adds by an op without colours has text that is readable on a dark slide", async () => {
  const white = (text: string) =>
    `<a:p><a:r><a:rPr sz="2000">${solidFillXml("FFFFFF")}</a:rPr><a:t>${text}</a:t></a:r></a:p>`;
  const slide = {
    background: `<p:bg><p:bgPr>${solidFillXml("102030")}</p:bgPr></p:bg>`,
    shapes: shapeXml({ id: 2, placeholder: 'type="title"', paragraphs: white("Sales rose in all regions") }),
  };
  const { model, editor, outputs } = await openPanel({ deck: buildDeck({ slides: [slide] }) });
  const series = [{ name: "S", values: [7, 9] }];
  const offset = { x: 60, y: 200, cx: 600, cy: 280 };
  const chart = { op: "addChart", target: { slide: 0 }, kind: "bar", categories: ["Q1", "Q2"], series, offset };
  model.script(applying(chart), { text: "加好了" });
  await send(editor, "加一个图表");
  await answered(editor, "加好了");
  expect(outputs()).toEqual([expect.stringContaining("Created")]);
  const colors = await editor.ask(async ({ slidesApi }) =>
    ((await slidesApi.getRenderSlides()) ?? []).flatMap(({ nodes }) =>
      nodes.flatMap((node) => (node.type === "chart" ? node.labels.map(({ color }) => color) : [])),
    ),
  );
  expect(new Set(colors)).toEqual(new Set(["#FFFFFF"]));
});

test("a slide that the model adds at the beginning renumbers the typed page numbers, and one undo reverts all of it", async () => {
  const numbered = (number: number) => [
    shapeXml({ id: 2, placeholder: 'type="title"', text: `Part ${number}` }),
    shapeXml({ id: 3, box: [860 * PX, 505 * PX, 60 * PX, 24 * PX], text: String(number) }),
  ];
  const slides = Array.from({ length: 102 }, (_, at) => ({ shapes: numbered(at + 1) }));
  const { model, editor } = await openPanel({ deck: buildDeck({ slides }) });
  const before = await wordsOf(editor);
  model.script(calling("add_slide", { slideIndex: 0, title: "Overview" }), { text: "加好了" });
  await send(editor, "加一页目录");
  await answered(editor, "加好了");
  const after = await wordsOf(editor);
  expect(after[0]?.toSorted()).toEqual(["1", "Overview"]);
  expect(after.slice(1)).toEqual(before.map(([title], at) => [title, String(at + 2)]));
  await editor.button("撤回这次修改").click();
  await expect.poll(() => wordsOf(editor)).toEqual(before);
});

test("a selection tells what is meant, and limits only those requests for which the person says so", async () => {
  const cards = [100, 380, 660].flatMap((x, at) => [
    shapeXml({ id: 10 + at, box: [x * PX, 100 * PX, 200 * PX, 200 * PX], properties: solidFillXml("DDEEFF") }),
    shapeXml({ id: 20 + at, box: [x * PX, 110 * PX, 200 * PX, 40 * PX], text: `Plan ${at}` }),
    shapeXml({ id: 30 + at, box: [x * PX, 160 * PX, 200 * PX, 40 * PX], text: `Costs ${at}` }),
  ]);
  const { model, editor, outputs } = await openPanel({ deck: buildDeck({ slides: [cards.join("")] }) });
  const texts = async () =>
    (await wordsOf(editor))
      .flat()
      .filter((words) => words?.includes(" "))
      .toSorted();
  const before = await texts();
  const takeBack = async () => {
    await editor.button("撤回这次修改").click();
    await expect.poll(texts).toEqual(before);
  };
  const adding = calling("add_shape", { slideIndex: 0, shape: "rect", text: "Plan 3\nCosts 3" });
  const told = () => model.requests.at(-1)?.userTexts.at(-1);
  const entry = /entry 2 of 3 in a row: (\w+), (\w+) "Plan 1", (\w+) "Costs 1"/;

  await editor.click([480, 130]);
  expect(await limitOf(editor).isChecked()).toBe(false);
  model.script(adding, { text: "加了一张" });
  await send(editor, "照这张再加一张");
  await answered(editor, "加了一张");
  expect(told()).toMatch(entry);
  expect(await texts()).toEqual([...before, "Plan 3", "Costs 3"].toSorted());
  await takeBack();

  await limitOf(editor).check();
  model.script(adding, { text: "只能改所选" }, adding, { text: "这次可以" });
  await send(editor, "照这张再加一张");
  await answered(editor, "只能改所选");
  expect(outputs().at(-1)).toContain("not available");
  await editor.button("不限于所选对象，再试一次").click();
  await answered(editor, "这次可以");
  expect(told()).toMatch(entry);
  await takeBack();

  // The limit stays until something else is selected. A deleted card takes all its elements along.
  expect(await limitOf(editor).isChecked()).toBe(true);
  const [, ...ids] = entry.exec(told() ?? "") ?? [];
  model.script(applying(...ids.map((el) => ({ op: "deleteElement", target: { slide: 0, el } }))), { text: "删掉了" });
  await send(editor, "删掉这张");
  await answered(editor, "删掉了");
  expect(outputs().at(-1)).toContain("spaced evenly");
  expect(await texts()).toEqual(["Costs 0", "Costs 2", "Plan 0", "Plan 2"]);
});

test("one more card continues the row of the selected one, although the slide has a larger row", async () => {
  const rowAt = (id: number, y: number, w: number, h: number) =>
    [0, 1, 2].map((at) => {
      const box = [60 + (w + 20) * at, y, w, h].map((px) => px * PX) as [number, number, number, number];
      return shapeXml({ id: id + at, box, text: `Plan ${at}`, properties: solidFillXml("DDEEFF") });
    });
  const shapes = [...rowAt(10, 80, 200, 160), ...rowAt(20, 300, 150, 80)];
  const { model, editor, outputs } = await openPanel({ deck: buildDeck({ slides: [shapes.join("")] }) });
  await editor.click([150, 340]);
  model.script(calling("add_shape", { slideIndex: 0, shape: "rect", text: "Plan 3" }), { text: "加了一条" });
  await send(editor, "照这条再加一条");
  await answered(editor, "加了一条");
  expect(outputs().at(-1)).toMatch(/Created \w+ \(x 570, y 300, 150×80\)/);
});

test("a photo that the model adds for a new person replaces the copy of another one", async () => {
  const persons = [0, 1, 2].flatMap((at) => [
    pictureXml(at === 2 ? "rId3" : "rId2", { id: 10 + at, box: [(60 + 220 * at) * PX, 80 * PX, 100 * PX, 100 * PX] }),
    shapeXml({ id: 20 + at, box: [(60 + 220 * at) * PX, 200 * PX, 100 * PX, 40 * PX], text: `Ada ${at}` }),
  ]);
  const rels = [2, 3].map((id) => ({ id: `rId${id}`, type: "image", target: `../media/image${id}.png` }));
  const others = { "ppt/media/image2.png": TINY_PNG, "ppt/media/image3.png": Buffer.concat([TINY_PNG, Buffer.of(0)]) };
  const deck = buildDeck({ slides: [{ shapes: persons, rels }], parts: others });
  const { home, model, editor, outputs } = await openPanel({ deck });
  await dropOnPanel(editor, home.write("di.png", TINY_PNG));
  await editor.button("移除 di.png").waitFor();
  model.script(
    calling("add_text", { slideIndex: 0, text: "Di" }),
    ({ toolOutputs }) => {
      const place = /at (\d+),(\d+) in (\d+)×(\d+)/.exec(toolOutputs.at(-1) ?? "") ?? [];
      const [, x = 0, y = 0, w = 0, h = 0] = place.map(Number);
      return calling("add_picture", { slideIndex: 0, attachment: 1, xPx: x, yPx: y, wPx: w, hPx: h });
    },
    { text: "加好了" },
  );
  await send(editor, "加上 Di");
  await answered(editor, "加好了");
  expect(outputs().at(-1)).toContain("Replaced the copied picture");
});

test("a request about a selection can't change other elements, and unfinished requests stay in the queue", async () => {
  const { model, editor, outputs } = await openPanel();
  const [left, right] = Object.keys((await textsOf(editor))[0] ?? {});
  const trespasses = [
    scripting('els.forEach((el) => setText(el.id, "All"))'),
    scripting('setText(els[0].id, "Other slide")', 1),
    calling("replace_text", { targetId: `${right}`, text: "No" }),
    applying({ op: "deleteElement", target: { slide: 0, el: right } }),
    applying({ op: "flipElements", target: { slide: 0 }, els: [left, right], axis: "h" }),
    applying({ op: "deleteSlide", target: { slide: 0 } }),
    applying({ op: "findReplace", find: "Right", replace: "No" }),
    calling("add_text", { slideIndex: 0, text: "No" }),
  ];
  model.script(...trespasses, calling("replace_text", { targetId: `${left}`, text: "Mine" }), { text: "只改了所选" });
  await editor.click([130, 110]);
  await limitOf(editor).check();
  await send(editor, "改写");
  await answered(editor, "只改了所选");
  const refused = trespasses.map(() => expect.stringMatching(/outside the requested|must be one of|not available/));
  expect(outputs()).toEqual([...refused, expect.stringMatching(/^Applied/)]);
  expect(await wordsOf(editor)).toEqual([["Mine", "Right"], ["Last"]]);

  for (const [x, instruction] of [
    [130, "涂红"],
    [530, "加粗"],
  ] as const) {
    await editor.click([40, 400]);
    await editor.click([x, 110]);
    expect(await limitOf(editor).isChecked()).toBe(false);
    await composerOf(editor).fill(instruction);
    await editor.button("加入队列").click();
  }
  const coloring = applying({ op: "setFill", target: { slide: 0, el: left }, fill: "#FF0000" });
  model.script(calling("add_text", { slideIndex: 0, text: "No" }), coloring, { text: "做了一半" });
  await editor.button("全部执行").click();
  await answered(editor, "做了一半");
  expect(outputs().at(-2)).toContain("not available");
  expect(model.requests.at(-1)?.userTexts.at(-1)).toMatch(new RegExp(`^For ${right}.*: 加粗$`, "m"));
  const queue = editor.page.getByRole("region", { name: /待处理/ });
  await expect.poll(() => queue.getByRole("listitem").allTextContents()).toEqual(["加粗第 1 页"]);
  expect((await editor.save())(SLIDE_1)).toContain("FF0000");
});

test("a run ends after a stop, an error, invalid arguments or changed settings, and the deck stays editable", async () => {
  const { home, model, editor } = await openPanel();
  const broken = calling("read_slide", '{"slideIndex": ');
  const changeModel = async () => {
    await editor.button("AI 设置").click();
    await editor.page.getByLabel("模型", { exact: true }).fill("another");
    // A running request prevents the test of the model.
    await editor.press("Enter");
  };
  const endings: [replies: ScriptStep[], text: string, act?: () => Promise<void>][] = [
    [[{ hold: true }], "已停止。", () => editor.button("停止").click()],
    [[{ status: 400, error: "No such tool" }], "No such tool"],
    [[broken, broken, broken], "无法使用的操作"],
    [[{ hold: true }], "AI 设置已更改", changeModel],
  ];
  for (const [round, [replies, text, act]] of endings.entries()) {
    const asked = model.requests.length + 1 + replies.length;
    model.script(scripting(`setText(els[0].id, "Round ${round}")`), ...replies);
    await send(editor, "试一试");
    await expect.poll(() => model.requests.length).toBe(asked);
    // A save works even while the model is running.
    expect((await editor.save())(SLIDE_1)).toContain(`Round ${round}`);
    await act?.();
    await answered(editor, text);
    await expect.poll(() => model.requests.every(({ closed }) => closed)).toBe(true);
    await editor.button("撤销").click();
    await expect.poll(() => wordsOf(editor)).toEqual([["Left", "Right"], ["Last"]]);
  }
  const answers = async () => {
    const stored = await editor.ask(async ({ slidesProjects }) =>
      slidesProjects.loadChat(await slidesProjects.resolveChat()),
    );
    return stored.filter(({ role }) => role === "assistant").map(({ text }) => text);
  };
  await expect.poll(answers).toEqual(endings.map(([, text]) => expect.stringContaining(text)));
  const logged = () =>
    readFileSync(join(home.userData, "pptx-ai-run-failures.jsonl"), "utf8").match(/(?<="kind":")\w+/g);
  await expect.poll(logged).toEqual(["stopped", "error", "error", "error"]);

  model.script({ text: "**注意：**还没说", cutOff: true });
  await send(editor, "说完");
  await answered(editor, "未能写完");
  expect(await chatOf(editor).locator("strong").textContent()).toBe("注意：");
});

test("the panel tells that the model's service is busy until the repeated request is answered", async () => {
  const { model, editor } = await openPanel();
  model.script({ status: 429 }, { text: "好了" });
  await shownInPassing(editor.page, "div", "模型服务繁忙，正在自动重试", () => send(editor, "试一试"));
  await answered(editor, "好了");
  expect(await chatOf(editor).textContent()).not.toContain("繁忙");
});

test("a dropped Word file and pasted pictures reach the model", async () => {
  const { home, model, editor, outputs } = await openPanel();
  await dropOnPanel(
    editor,
    home.write("brief.docx", zipSync({ "word/document.xml": Buffer.from("<w:p><w:t>营收翻倍</w:t></w:p>") })),
  );
  await editor.button("移除 brief.docx").waitFor();
  model.script(calling("read_attachment", { attachment: 1 }));
  // Together, the pictures exceed the size limit of a request.
  for (const size of [2_000_000, 5_000_000]) {
    await editor.page.evaluate(`{
      const bytes = new Uint8Array(${size});
      bytes.set([0xff, 0xd8, 0xff]);
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File([bytes], "image.jpg", { type: "image/jpeg" }));
      document.querySelector("aside textarea").dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
    }`);
    await editor.page.getByRole("button", { name: /^移除 .*jpg/ }).waitFor();
    model.script({ text: `看到了 ${size}` });
    await send(editor, "照这个做");
    await answered(editor, `看到了 ${size}`);
    expect(model.requests.at(-1)?.images.map(({ base64 }) => Buffer.byteLength(base64, "base64"))).toEqual([size]);
  }
  expect(outputs()).toEqual([expect.stringContaining("营收翻倍")]);
});

test("the chat is kept over a Save As, a kill with an incomplete record and a restart, until a new chat is started", async () => {
  const { home, model, env, editor } = await openPanel();
  model.script({ text: "记住了" }, { text: "另存之后" }, { text: "接着说" });
  await send(editor, "长".repeat(40_000));
  await answered(editor, "记住了");
  await editor.button("项目").click();
  await editor.page.getByLabel("新项目名称").fill("年报");
  await editor.press("Enter");
  await editor.page.getByRole("button", { name: "年报 1 个文件", disabled: true }).waitFor();
  await editor.button("项目").click();
  await editor.button("文件").click();
  await editor.choose("另存为…");
  await pickPath(editor.window, home.path("other.pptx"));
  await editor.page.getByText("已另存为").waitFor();
  await send(editor, "还在吗");
  const chats = join(home.userData, "pptx-conversations/chats");
  const file = join(chats, readdirSync(chats)[0] ?? "");
  await expect.poll(() => readFileSync(file, "utf8")).toContain("另存之后");
  await editor.program.kill();
  appendFileSync(file, '{"schemaVersion":');

  const path = home.path("other.pptx");
  const again = await nextEditor(await startSlides(home, { args: [path], env }), path);
  await again.button("AI 助手").click();
  await send(again, "继续");
  await answered(again, "接着说");
  expect(await chatOf(again).textContent()).toMatch(/^长{9}.*记住了还在吗另存之后继续/);
  expect(model.requests.at(-1)?.assistantTexts).toEqual(["记住了", "另存之后"]);

  const manage = async (project: string, command: string) => {
    await again.button(`管理“${project}”`).click();
    await again.choose(command);
  };
  await again.button("项目").click();
  await manage("年报", "查看最近对话…");
  await again.page.getByRole("listitem").filter({ hasText: "AI 助手：接着说" }).getByText("other.pptx").waitFor();
  await again.press("Escape");
  await manage("年报", "重命名…");
  await again.page.getByLabel("项目名称").fill("年度报告");
  await again.press("Enter");
  await manage("年度报告", "删除…");
  await again.button("删除").click();
  await again.page.getByRole("button", { name: "默认项目 1 个文件", disabled: true }).waitFor();
  expect(await again.page.getByRole("button", { name: "年度报告" }).count()).toBe(0);
  await again.button("项目").click();

  await again.button("新对话").click();
  await chatOf(again).waitFor({ state: "detached" });
  model.script({ text: "从头来" });
  await send(again, "你好");
  await answered(again, "从头来");
  expect(model.requests.at(-1)?.assistantTexts).toEqual([]);
});
