import { chmod, symlink } from "node:fs/promises";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { pretendInternet } from "../../../machine/network/testing/pretend-internet.ts";
import { contrastRatio } from "../../../ooxml/drawing/portable.ts";
import { collectNodeInfos } from "../../analysis/index.ts";
import { encodePng } from "../../file/index.ts";
import { buildDeck, groupXml, pictureXml, shapeXml, solidFillXml, TINY_PNG, tableXml } from "../../testing/index.ts";
import { SessionAssets } from "../files/session-assets.ts";
import { moveTo, PNG_URL, px, reportDeck, textBox } from "../testing/decks.ts";
import { agentOn } from "../testing/test-server.ts";

const onFirst = (op: object) => ({ ...op, target: { slide: 0 } });

test("apply_ops only tries a batch with dry_run, rejects it whole by default, and applies a part with per_op", async () => {
  const { agent, snapshot } = await agentOn(reportDeck());
  const ops = [moveTo(0, 70), moveTo(0, 80, "e_99")];
  expect((await agent.call("apply_ops", { ops, dry_run: true })).json).toMatchObject({
    status: "dry_run",
    applied: false,
  });
  expect(JSON.parse(await agent.refusal("apply_ops", { ops }))).toMatchObject({
    status: "rejected",
    failures: [{ index: 1 }],
  });
  expect(snapshot().revision).toBe(0);
  const { json } = await agent.call("apply_ops", { ops, isolation: "per_op", audit: false });
  expect(json).toMatchObject({ status: "partial", records: [{ op: "setTransform", slideId: "s_1" }] });
  expect(json).not.toHaveProperty("layoutAudit");
});

test.each([
  ["with room below", 100, undefined],
  ["at the end of the page", 660, /Text not as large as asked: e_2\W+Without rent\W+is set at \d+px \(before: 32px\)/],
])("apply_ops reports a text's font size only if it isn't the one asked for: a text %s", async (_, y, expected) => {
  const paragraphs = '<a:p><a:r><a:rPr sz="2400"/><a:t>Without rent</a:t></a:r></a:p>';
  const { agent } = await agentOn(
    buildDeck({ slides: [shapeXml({ id: 2, box: px(60, y, 400, 50), paragraphs, bodyPr: "<a:bodyPr/>" })] }),
  );
  const ops = [{ op: "setFont", target: { slide: 0, el: "e_2" }, font: { fontSizePt: 48 } }];
  const { text } = await agent.call("apply_ops", { ops });
  if (expected) expect(text).toMatch(expected);
  else expect(text).not.toContain("as asked");
});

test("replace_text_with_reflow finds a text by each id that it has had", async () => {
  const { agent, workspace, human, texts } = await agentOn(reportDeck());
  const ids = () =>
    workspace
      .querySlideState(human, 0)
      .elements.slice(0, 1)
      .flatMap(({ id, aliases }) => [id, ...aliases]);
  const first = ids();
  await agent.call("replace_text_with_reflow", { slideIndex: 0, elementId: "e_2", replacement: "Draft" });
  for (const elementId of new Set([...first, ...ids()])) {
    const replacement = `Now ${elementId}`;
    await agent.call("replace_text_with_reflow", { slideIndex: 0, elementId, replacement });
    expect(texts(0)[0]?.replaceAll("|", "")).toBe(replacement);
  }
});

test.each([
  [
    "apply_ops",
    (text: string) => ({
      ops: [
        {
          op: "setText",
          target: { slide: 0, el: "e_2" },
          paragraphs: text.split("\n").map((line) => ({ runs: [{ text: line }] })),
        },
      ],
    }),
  ],
  ["execute_slide_script", (text: string) => ({ slideIndex: 0, code: `setText("e_2", ${JSON.stringify(text)})` })],
])("%s gives only words between ** the formatting of the text's emphasised words", async (tool, args) => {
  const red = `<a:rPr b="1">${solidFillXml("FF0000")}</a:rPr>`;
  const paragraphs = `<a:p><a:r>${red}<a:t>Costs:</a:t></a:r><a:r><a:t> down</a:t></a:r></a:p>`;
  const { agent, workspace, human } = await agentOn(buildDeck({ slides: [shapeXml({ paragraphs })] }));
  const looks = () =>
    (workspace.querySlideState(human, 0).elements[0]?.paragraphs ?? []).flatMap(({ runs }) =>
      runs.map(({ text, bold, color }) => [text, bold ?? false, color === "#FF0000"]),
    );
  await agent.call(tool, args("Less for **paper**\n**Now**"));
  expect(looks()).toEqual([
    ["Less for ", false, false],
    ["paper", true, true],
    ["Now", true, true],
  ]);
});

test.each([
  [
    "batch_replace_text",
    (replace: string) => ({ slideIndex: 0, mode: "full_text", replacements: [{ elementId: "e_2", replace }] }),
  ],
  ["replace_text_with_reflow", (replacement: string) => ({ slideIndex: 0, elementId: "e_2", replacement })],
  ["execute_slide_script", (text: string) => ({ slideIndex: 0, code: `setText("e_2", ${JSON.stringify(text)})` })],
])("%s adds a line to a text with soft breaks", async (tool, args) => {
  const paragraphs = '<a:p><a:r><a:rPr b="1"/><a:t>To send</a:t></a:r><a:br/><a:r><a:t>A form</a:t></a:r></a:p>';
  const { agent, workspace, human } = await agentOn(buildDeck({ slides: [shapeXml({ paragraphs })] }));
  await agent.call(tool, args("To send\nA form\nA photo"));
  const written = workspace.querySlideState(human, 0).elements[0]?.paragraphs ?? [];
  const looks = written.map(({ runs }) => runs.map(({ text, bold }) => (bold ? `*${text}` : text)).join(""));
  expect(looks).toEqual(["*To send\nA form\nA photo"]);
});

test("apply_ops inserts and fills a table row in one batch, also when another element has the table's id", async () => {
  const shapes =
    shapeXml({ id: 2, text: "Sales" }) + tableXml([["North", "42"]], { id: 2, box: px(100, 140, 500, 60) });
  const { agent, workspace, human } = await agentOn(buildDeck({ slides: [shapes] }));
  const { elements } = (await agent.call("read_slide", { slideIndex: 0, detail: "state" })).json;
  const target = { slide: 0, el: elements[1].id };
  const cell = (col: number, text: string) => ({
    op: "setTableCell",
    target,
    row: 1,
    col,
    paragraphs: [{ runs: [{ text }] }],
  });
  const ops = [{ op: "tableStructure", target, kind: "insert-row", index: 0 }, cell(0, "South"), cell(1, "17")];
  await agent.call("apply_ops", { ops });
  const { table } = workspace.querySlideState(human, 0).elements[1]!;
  expect(table?.rows.map((row) => row.map(({ text }) => text?.paragraphs[0]?.runs[0]?.text))).toEqual([
    ["North", "42"],
    ["South", "17"],
  ]);
});

test("a table that grows by a row doesn't overlap the note below it", async () => {
  const rows = ["North", "South", "East", "West"].map((name) => [name, "42"]);
  const note = shapeXml({ id: 3, text: "Source: own figures", box: px(100, 460, 500, 30) });
  const table = tableXml(rows, { id: 2, box: px(100, 140, 500, 300) });
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [table + note] }));
  const ops = [{ op: "tableStructure", target: { slide: 0, el: "e_2" }, kind: "insert-row", index: 3 }];
  await agent.call("apply_ops", { ops });
  const [grown, below] = snapshot().slides[0]!.nodes.map(({ box }) => box);
  expect(grown!.h).toBeGreaterThan(300);
  expect(grown!.y + grown!.h).toBeLessThan(below!.y);
});

test("an agent can't overwrite text that the person has changed before it has been told of the change", async () => {
  const { agent, workspace, human, texts } = await agentOn(reportDeck());
  const paragraphs = (text: string) => [{ runs: [{ text }] }];
  const onTitle = (text: string, el = "e_2") => ({
    op: "setText",
    target: { slide: 0, el },
    paragraphs: paragraphs(text),
  });
  const [{ sourceId: el = "" } = {}] = workspace
    .readSearchableTexts(human)
    .map(({ address }) => address)
    .filter(({ slideIndex }) => slideIndex === 0);
  const type = (text: string) =>
    workspace.mutate(human, {
      command: onTitle(text, el),
      expectedRevision: workspace.documentMetrics(human).revision,
    });
  const write = (...ops: object[]) => agent.call("apply_ops", { ops });

  await write(onTitle("Draft"));
  await agent.callAtRevision("undo");
  await agent.callAtRevision("begin_ai_run");
  await write(onTitle("Draft"));
  await agent.callAtRevision("cancel_ai_run");
  await agent.callAtRevision("begin_ai_run", { acknowledgeRollback: true });
  await write(onTitle("Draft"));
  await type("Mine");
  await write(onTitle("Beside it", "e_3"), { op: "setNotes", target: { slide: 0 }, text: "Say it" });
  expect(await agent.refusal("apply_ops", { ops: [onTitle("Final")] })).toMatch(/CHANGED_BY_PERSON.*page 1: .*Mine/);
  expect(texts(0)).toEqual(["Mine", "Beside it"]);
  await write(onTitle("Final"));

  const speak = (text: string) => ({ op: "setNotes", target: { slide: 0 }, text });
  await workspace.mutate(human, {
    command: speak("My notes"),
    expectedRevision: workspace.documentMetrics(human).revision,
  });
  expect(await agent.refusal("apply_ops", { ops: [speak("Say more")] })).toContain("My notes");

  await type("Mine again");
  await agent.call("read_slide", { slideIndex: 0 });
  await write(onTitle("Agreed"));
  await type("Mine at last");
  expect(
    await agent.refusal("delete_slide", {
      slideId: "s_1",
      expectedRevision: workspace.documentMetrics(human).revision,
    }),
  ).toContain("Mine at last");
});

test("apply_ops and append_slide report a failed op as the agent sent it, with its index in the request", async () => {
  const { agent } = await agentOn(reportDeck());
  const sent = moveTo(0, 80, "e_99");
  expect(JSON.parse(await agent.refusal("apply_ops", { ops: [sent] })).failures).toMatchObject([{ op: sent }]);
  const bad = { op: "setFill", target: { el: "e_99" }, fill: "#EEEEEE" };
  const { failures } = JSON.parse(await agent.refusal("append_slide", { ops: [textBox("a"), bad, bad] }));
  expect(failures).toMatchObject([
    { index: 1 },
    { index: 2, error: expect.stringContaining("ops[1] failed the same") },
  ]);
});

test("apply_ops returns the same id for a new element as later reads", async () => {
  const { agent } = await agentOn(reportDeck());
  const paint = { op: "setFill", target: { slide: 0, el: "@box" }, color: "#EEEEEE" };
  const first = (
    await agent.call("apply_ops", { ops: [onFirst({ ...textBox("Astray", 800), clientRef: "box" }), paint] })
  ).json;
  const [{ created, reference }] = first.records;
  expect([reference.id, first.normalizedFields]).toEqual([created[0], ["ops[1].color → ops[1].fill"]]);
  expect(first.layoutAudit).toContain(created[0]);
  const { elements } = (await agent.call("read_slide", { slideIndex: 0, detail: "state" })).json;
  expect(elements.at(-1)).toMatchObject({ id: created[0], transform: { offset: { x: 80, y: 800 } } });
  expect((await agent.call("get_deck_outline")).text).toContain(`\n  ${created[0]} | text | box 80,800,`);
});

test("the audit of an edit repeats issues from the agent's earlier edits until they are mended, but not other people's", async () => {
  const { agent, workspace, human } = await agentOn(reportDeck());
  const command = { ...textBox("Theirs", 800), target: { slide: 0 } };
  await workspace.mutate(human, { command, expectedRevision: workspace.documentMetrics(human).revision });
  const named = async (op: object) => {
    const { layoutAudit } = (await agent.call("apply_ops", { ops: [onFirst(op)], audit: true })).json;
    return ["Theirs", "Astray"].filter((text) => layoutAudit.includes(text));
  };
  const { json } = await agent.call("apply_ops", { ops: [onFirst({ ...textBox("Astray", 900) })], audit: false });
  const speak = { op: "setNotes", text: "Say it" };
  expect(await named(speak)).toEqual(["Astray"]);
  const [el] = json.records[0].created;
  await agent.call("apply_ops", { ops: [{ op: "deleteElement", target: { slide: 0, el } }] });
  expect(await named({ ...speak, text: "Say more" })).toEqual([]);
});

test("apply_ops says how short a title must be that fits at no readable size", async () => {
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box: px(60, 40, 600, 60), text: "Short" });
  const below = shapeXml({ id: 3, box: px(60, 110, 600, 400), text: "What stands below" });
  const { agent } = await agentOn(buildDeck({ slides: [title + below] }));
  const retitle = async (text: string) => {
    const ops = [{ op: "setText", target: { slide: 0, el: "e_2" }, paragraphs: [{ runs: [{ text }] }] }];
    return (await agent.call("apply_ops", { ops, audit: true })).json.tooLong;
  };
  const [{ shortenToAbout }] = await retitle("Words that no title can hold ".repeat(8));
  expect(await retitle("Words that no title can hold ".repeat(8).slice(0, shortenToAbout))).toBeUndefined();
});

test("the layout audit reports a title that had to shrink, and how long it may be to keep its size", async () => {
  const title = shapeXml({
    id: 2,
    placeholder: 'type="title"',
    box: px(60, 40, 600, 60),
    text: "Short",
    bodyPr: "<a:bodyPr><a:normAutofit/></a:bodyPr>",
  });
  const panel = shapeXml({ id: 3, box: px(60, 104, 600, 400), properties: solidFillXml("DDEEFF") });
  const { agent } = await agentOn(buildDeck({ slides: [title + panel] }));
  const retitle = async (replacement: string) =>
    (await agent.call("replace_text_with_reflow", { slideIndex: 0, elementId: "e_2", replacement })).json.layoutAudit;
  const words = "Words that make a title far longer than it was ".repeat(2);
  const [, percent, room] = /now set at (\d+)% .*about (\d+) characters/.exec(await retitle(words)) ?? [];
  expect(Number(percent)).toBeLessThan(90);
  expect(await retitle(words.slice(0, Number(room)))).not.toContain("now set at");
  const ops = [{ op: "setText", target: { slide: 0, el: "e_2" }, paragraphs: [{ runs: [{ text: words }] }] }];
  expect((await agent.call("apply_ops", { ops })).json.layoutAudit).toContain("now set at");
});

test("the audit of a new page doesn't report issues that all pages of the deck share", async () => {
  const number = (at: number) =>
    shapeXml({
      id: 3,
      box: px(1180, 670, 60, 30),
      paragraphs: `<a:p><a:r><a:rPr sz="1200">${solidFillXml("F4F4F4")}</a:rPr><a:t>${at}</a:t></a:r></a:p>`,
    });
  const title = shapeXml({ id: 2, box: px(60, 40, 1100, 60), text: "What we found" });
  const background = `<p:bg><p:bgPr>${solidFillXml("FFFFFF")}<a:effectLst/></p:bgPr></p:bg>`;
  const { agent } = await agentOn(
    buildDeck({ slides: [1, 2, 3, 4].map((at) => title + number(at)), layouts: [{ background }] }),
  );
  expect((await agent.call("check_layout", { slideIndex: 0 })).text).toContain("Low contrast");
  const found = async (call: Promise<{ json: { layoutAudit: string } }>) => (await call).json.layoutAudit;
  expect(await found(agent.call("append_slide", { ops: [textBox("What comes next", 200)] }))).not.toContain("⚠️");
  expect(
    await found(agent.call("apply_ops", { ops: [{ ...textBox("More", 300), target: { slide: 4 } }], audit: true })),
  ).toContain("no new");
  const pale = {
    ...textBox("Pale"),
    target: { slide: 4 },
    paragraphs: [{ runs: [{ text: "Pale", color: "#F4F4F4" }] }],
  };
  expect(await found(agent.call("apply_ops", { ops: [pale], audit: true }))).toContain("Low contrast");
});

test("save_pptx says that a file is write-protected", async () => {
  const { agent, path } = await agentOn(reportDeck());
  await agent.call("apply_ops", { ops: [moveTo(0, 70)] });
  await chmod(path, 0o444);
  expect(await agent.refusal("save_pptx", { expectedRevision: 1 })).toContain("write-protected");
});

test.each<[string, object, string]>([
  ["read_slide", { slideIndex: 3 }, "slideIndex 3 is out of range. The deck has pages 0 to 2."],
  ["read_slide", {}, "Give slideIndex"],
  ["save_pptx", { expectedRevision: 0, path: "copy.pptx" }, 'save_pptx has no argument "path". It takes: expectedR'],
  [
    "add_chart_to_slide",
    {
      slideIndex: 0,
      chartKind: "bar",
      categories: ["a", "b"],
      series: [{ name: "S", values: [1, 2] }],
      region: { x: 0.9, y: 0, w: 0.5, h: 1 },
    },
    '"code":"INVALID_REQUEST"',
  ],
  ["describe_ops", { names: ["addText"] }, "Use addElement instead."],
  ["apply_ops", { ops: [onFirst({ op: "addPicture", assetId: "asset:0" })] }, "Unknown asset reference"],
  ["append_slide", { ops: [textBox("a"), { op: "applyTheme" }] }, `ops[1] uses "applyTheme" outside append_slide's`],
  ["compose_slide", { insertAfterSlideId: "s_9", ops: [textBox("a")] }, 'insertAfterSlideId "s_9" is not in'],
  ["append_slide", { ops: [textBox("a")], expectedRevision: 5 }, "STALE_REVISION"],
  ["delete_slide", { slideIndex: 1 }, 'the stable id of each page, such as "s_2", which is needed at slideId'],
  ["delete_slide", { slideId: "1" }, "its slideIds are: s_1, s_2, s_3."],
  ["move_slide", { slideId: "s_1", toPage: 4 }, "(P1–P3)"],
  ["replace_text", { slideIndex: 0, elementId: "e_3", find: "a", replace: "b", expectedOccurrences: 2 }, "Found 1"],
  ["replace_text", { slideIndex: 0, elementId: "e_4", find: "a", replace: "b" }, "one text element"],
  ["replace_image", { slideIndex: 0, el: "e_4", url: "data:image/png;base64,PHA+" }, "could not decode"],
  ["find_replace_display_text", { find: "absent", replace: "" }, '"absent" was not found'],
  [
    "add_table_to_slide",
    {
      slideIndex: 0,
      headers: ["a", "b", "c"],
      rows: [
        ["1", "2", "3"],
        ["1", "2"],
      ],
    },
    "row 2 has 2",
  ],
  ["light_cleanup_slides", { slideIndexes: [0], styleFrom: "2" }, "is not a stable slideId"],
  ["begin_ai_run", { expectedRevision: 0, force: true }, "force"],
  ["check_native_contract", { slideIds: ["s_1"] }, "stale or belongs to another document"],
  ["snapshot_slide", { slideIndex: 0 }, "snapshot_slide is unavailable"],
  ["execute_slide_script", { slideIndex: 0, code: 'moveBy("e_2", 5, 5); while (true) {}' }, "step limit"],
  [
    "execute_slide_script",
    { slideIndex: 0, code: 'moveBy("e_2", 5, 5); let s = "x"; while (true) s += s' },
    "Script execution error",
  ],
  [
    "execute_slide_script",
    { slideIndex: 0, code: 'els.constructor.constructor("return process")()' },
    "Script execution error",
  ],
])("%s %j is refused and changes nothing", async (tool, args, complaint) => {
  const { agent, snapshot } = await agentOn(reportDeck());
  expect(await agent.refusal(tool, args)).toContain(complaint);
  expect(snapshot().revision).toBe(0);
});

test("batch_replace_text applies all replacements or none, keeps runs, changes chart texts, and lists the texts left", async () => {
  const { agent, texts } = await agentOn(reportDeck());
  // The chart needs no caption for something that is in the title.
  const chart = { chartKind: "bar", categories: ["North", "2025"], series: [{ name: "report", values: [3, 5] }] };
  const { chartId } = (await agent.call("add_chart_to_slide", { slideIndex: 0, ...chart })).json;
  const replacements = [
    { elementId: "e_3", find: "Hello", replace: "Hi" },
    { elementId: chartId, chartText: { field: "seriesName", seriesIndex: 0 }, find: "report", replace: "Costs" },
  ];
  const mismatch = { elementId: "e_2", find: "absent", replace: "" };
  const refusal = await agent.refusal("batch_replace_text", {
    slideIndex: 0,
    replacements: [...replacements, mismatch],
  });
  expect(JSON.parse(refusal).error).toMatchObject({
    code: "TEXT_MATCH_MISMATCH",
    elementId: "e_2",
    actualOccurrences: 0,
  });
  expect(texts(0)).toEqual(["Annual report", "Say Hel|lo to AI"]);

  const { json } = await agent.call("batch_replace_text", { slideIndex: 0, replacements });
  expect(texts(0)[1]).toMatch(/^Say \|?Hi\| to AI$/);
  expect((await agent.call("read_slide", { slideIndex: 0 })).text).toContain("Costs");
  expect(json.textCoverage.uncovered).toMatchObject([
    { elementId: "e_2", text: "Annual report" },
    { elementId: chartId, text: "North", chartText: { field: "category" } },
  ]);
});

test("find_replace_display_text replaces a phrase in the whole deck, and lists where it still stands in any case", async () => {
  const box = px(60, 40, 600, 60);
  const [footer, title] = ["Maple store", "Store managers lead the store"].map((text) =>
    shapeXml({ id: 2, box, text }),
  );
  const deck = buildDeck({ slides: [title!, title!], masters: [{ shapes: footer! }] });
  const { agent, texts } = await agentOn(deck);
  const series = [{ name: "Sales", values: [3, 5] }];
  const chart = { slideIndex: 1, chartKind: "bar", categories: ["Store 1", "Online"], series };
  const { chartId } = (await agent.call("add_chart_to_slide", chart)).json;
  const { json } = await agent.call("find_replace_display_text", { find: "store", replace: "shop" });
  expect(texts(0).map((text) => text.replaceAll("|", ""))).toEqual(["Store managers lead the shop"]);
  for (const place of [
    'the master or layout, target {"part":"ppt/slideMasters/slideMaster1.xml","el":"e_2"} ("Maple store")',
    'shape e_2 ("Store managers lead the shop")',
    `chart ${chartId} ("Store 1")`,
  ])
    expect(json.stillShown).toContain(place);
  const online = { find: "Online", replace: "Web" };
  expect(await agent.refusal("find_replace_display_text", online)).toContain(`chart ${chartId} ("Online")`);
  const lead = await agent.call("find_replace_display_text", { find: "lead", replace: "run" });
  expect(lead.json).not.toHaveProperty("stillShown");
});

test("read_slide names where a footer of several layouts is changed, but not texts that ops can't edit", async () => {
  const footer = (id: number) => shapeXml({ id, box: px(60, 680, 600, 30), text: "Report 2025" });
  const number = '<a:p><a:fld id="{1}" type="slidenum"><a:t>1</a:t></a:fld></a:p>';
  const others = [
    shapeXml({ id: 7, box: px(900, 680, 60, 30), paragraphs: number }),
    groupXml([shapeXml({ id: 9, box: px(60, 20, 300, 30), text: "Logo" })], { id: 8, box: px(60, 20, 300, 30) }),
  ];
  const slides = [0, 1].map((layout) => ({ shapes: [], layout }));
  const deck = buildDeck({ slides, layouts: [{ shapes: [footer(4), ...others] }, { shapes: [footer(5)] }] });
  const { agent, snapshot } = await agentOn(deck);
  const { text } = await agent.call("read_slide", { slideIndex: 0 });
  const named = [...text.matchAll(/^In (\S+): \S+ is el "(\w+)"$/gm)].map(([, part, el]) => ({ part, el }));
  expect(named).toEqual([
    { part: "ppt/slideLayouts/slideLayout1.xml", el: "e_4" },
    { part: "ppt/slideLayouts/slideLayout2.xml", el: "e_5" },
  ]);
  const paragraphs = [{ runs: [{ text: "Report 2026" }] }];
  await agent.call("apply_ops", { ops: named.map((target) => ({ op: "setText", target, paragraphs })) });
  const shown = snapshot().slides.map((slide) => collectNodeInfos(slide).map((info) => info.text));
  expect(shown).toEqual([expect.arrayContaining(["Report 2026", "Logo"]), ["Report 2026"]]);
});

test("setBackground takes a registered photo, which fills the page undistorted", async () => {
  const { agent, snapshot } = await agentOn(reportDeck());
  const photo = encodePng({ width: 40, height: 40, channels: 3, data: new Uint8Array(4800) });
  const source = `data:image/png;base64,${Buffer.from(photo).toString("base64")}`;
  const { assetId } = (await agent.call("register_asset", { kind: "image", source })).json;
  const ground = { op: "setBackground", kind: "image" };
  await agent.call("apply_ops", {
    ops: [
      { ...ground, target: { slide: 0 }, assetId },
      { ...ground, target: { slide: 1 }, source: { assetId } },
    ],
  });
  const cut = expect.closeTo((1 - 9 / 16) / 2, 3);
  for (const { background } of snapshot().slides.slice(0, 2))
    expect(background).toMatchObject({ srcRect: { l: 0, t: cut, r: 0, b: cut } });
});

test("read_slide names the emphasised words of a text, and a translation can keep their formatting", async () => {
  const red = `<a:rPr sz="2000" b="1">${solidFillXml("C00000")}</a:rPr>`;
  const paragraphs = `<a:p><a:r>${red}<a:t>Forty-two gardens</a:t></a:r><a:r><a:rPr sz="2000"/><a:t> are open</a:t></a:r></a:p>`;
  const text = shapeXml({ id: 2, box: px(100, 100, 600, 60), paragraphs });
  const { agent } = await agentOn(buildDeck({ slides: [text] }));
  expect((await agent.call("read_slide", { slideIndex: 0 })).text).toContain('e_2 "Forty-two gardens"');
  const replacements = [{ elementId: "e_2", replace: "**四十二个花园**已经开放" }];
  await agent.call("batch_replace_text", { slideIndex: 0, mode: "full_text", replacements });
  const { elements } = (await agent.call("read_slide", { slideIndex: 0, detail: "state" })).json;
  const [set, plain] = elements[0].paragraphs[0].runs;
  expect(set).toMatchObject({ text: "四十二个花园", bold: true, color: "#C00000" });
  expect([plain.text, plain.bold ?? false]).toEqual(["已经开放", false]);
});

test("replacing text in a nested group is refused, and the error names the group to ungroup first", async () => {
  const label = shapeXml({ id: 5, box: px(100, 100, 200, 60), text: "Label" });
  const inner = groupXml([label], { id: 4, box: px(100, 100, 200, 60) });
  const { agent, texts } = await agentOn(
    buildDeck({ slides: [groupXml([inner], { id: 3, box: px(100, 100, 200, 60) })] }),
  );
  const state = await agent.call("read_slide", { slideIndex: 0, detail: "state" });
  const { id: elementId } = state.json.elements.find(({ paragraphs }: { paragraphs?: object }) => paragraphs);
  const request = { slideIndex: 0, mode: "full_text", replacements: [{ elementId, replace: "Name" }] };
  const [, el] = /first ungroup "(.*?)"/.exec(await agent.refusal("batch_replace_text", request)) ?? [];
  await agent.call("apply_ops", { ops: [{ op: "ungroupElement", target: { slide: 0, el } }] });
  await agent.call("batch_replace_text", request);
  expect(texts(0)).toEqual(["Name"]);
});

test("check_native_contract lists every departure from the contract", async () => {
  const { agent, snapshot } = await agentOn(reportDeck());
  const title = { slideId: "s_1", elementId: "e_2" };
  const { json } = await agent.call("check_native_contract", {
    expectedDocumentId: snapshot().documentId,
    slideIds: ["s_2", "s_1", "s_3"],
    excludedKinds: ["table"],
    roles: [
      { ...title, fontSizePx: 36 },
      { ...title, type: "picture", text: "Other", fontSizePx: 37 },
      { ...title, slideId: "s_9" },
    ],
  });
  const codes = json.issues.map(({ code }: { code: string }) => code);
  expect(codes).toEqual(["page-roster", "excluded-kind", "role-type", "role-text", "role-font-size", "role-missing"]);
});

test("snapshot_slide accepts a picture whose height is rounded, and refuses one of another size", async () => {
  let height = 905;
  const snapshotSlide = async () => ({ width: 1280, height, pngBase64: "AAAA" });
  const { agent } = await agentOn(buildDeck({ size: { cx: 10_692_000, cy: 7_560_000 } }), { snapshotSlide });
  expect((await agent.call("snapshot_slide", { slideIndex: 0 })).text).toBe("P1 revision=0");
  height = 720;
  expect(await agent.refusal("snapshot_slide", { slideIndex: 0 })).toContain("snapshot is 1280x720");
});

test("images are read only from public hosts and from the lease's folders", async () => {
  const large = Buffer.from(TINY_PNG);
  large.writeUInt32BE(4000, 16);
  large.writeUInt32BE(3000, 20);
  const { network } = await pretendInternet(({ url }, response) => {
    if (url === "/inward") response.writeHead(302, { location: "http://10.0.0.5/a.png" }).end();
    else if (url === "/page") response.writeHead(200, { "content-type": "text/html" }).end("<p>");
    else response.end(large);
  });
  const { agent, host, workspaceRoot, put, snapshot } = await agentOn(buildDeck(), { network });
  await symlink(dirname(await host.put("secrets/a.png", TINY_PNG)), join(workspaceRoot, "link"), "junction");
  const refusals = {
    "https://a.example/inward": "refusing to fetch from a private/loopback address",
    "https://a.example/page": "Unsupported image format",
    [join(workspaceRoot, "link", "a.png")]: "outside the authorized filesystem scope",
    [await put("notes.txt", "a")]: "unsupported image extension",
    [await put("cut.png", TINY_PNG.subarray(0, 18))]: "dimensions could not be decoded",
    [PNG_URL.replace("png", "svg+xml")]: "Unsupported image format",
    "link.png": "must be absolute",
  };
  for (const [source, complaint] of Object.entries(refusals)) {
    expect(await agent.refusal("register_asset", { kind: "image", source })).toContain(complaint);
  }
  await agent.call("insert_web_image", { slideIndex: 0, url: "https://a.example/photo.PNG" });
  expect(snapshot().slides[0]?.nodes.at(-1)?.box).toMatchObject({ x: 352, y: 130, w: 576, h: 432 });
});

test("an asset that is registered twice counts once, and a document's assets go when another document registers one", () => {
  const assets = new SessionAssets(10);
  const register = (text: string, documentId = "a") =>
    assets.register({ documentId, kind: "image", ext: "png", bytes: Buffer.from(text) }, "too much");
  const id = register("123456");
  expect(register("123456")).toBe(id);
  expect(() => register("12345")).toThrow("too much");
  register("1234");
  expect([register("123456", "b") === id, assets.get(id)]).toEqual([false, undefined]);
});

test("applyTheme keeps texts readable on the theme's new colours", async () => {
  const properties = '<a:solidFill><a:schemeClr val="accent1"/></a:solidFill>';
  const shape = shapeXml({ id: 2, box: px(60, 40, 600, 100), properties, text: "Dark on blue" });
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [shape] }));
  await agent.call("apply_ops", { ops: [{ op: "applyTheme", name: "Own", colors: { accent1: "#1A1A40" } }] });
  const [{ fill = "", textColor = "" } = {}] = collectNodeInfos(snapshot().slides[0]!);
  expect(contrastRatio(textColor, fill)).toBeGreaterThan(4.5);
});

test("faint words stay as they were made when dark pages become light again", async () => {
  const paragraphs = `<a:p><a:r><a:rPr lang="en">${solidFillXml("FF9900")}</a:rPr><a:t>Faint</a:t></a:r></a:p>`;
  const shape = shapeXml({ id: 2, box: px(60, 40, 600, 100), paragraphs });
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [shape] }));
  for (const colors of [{ lt1: "#0F172A", dk1: "#F8FAFC" }, { lt1: "#FFFFFF" }])
    await agent.call("apply_ops", { ops: [{ op: "applyTheme", name: "Own", colors }] });
  expect(collectNodeInfos(snapshot().slides[0]!)).toMatchObject([{ textColor: "#FF9900" }]);
});

test("applyTheme reports that pages have turned from light to dark, but not a mere change of accents", async () => {
  const { agent } = await agentOn(buildDeck({ slides: [shapeXml({ id: 2, text: "Words" })] }));
  const apply = async (colors: object) =>
    (await agent.call("apply_ops", { ops: [{ op: "applyTheme", name: "Own", colors }] })).json;
  expect(await apply({ lt1: "#0F172A", dk1: "#F8FAFC" })).toHaveProperty("turned");
  expect(await apply({ accent1: "#1A1A40" })).not.toHaveProperty("turned");
});

test("applyTheme lists the pages that are still light because their background is a picture", async () => {
  const data = Uint8Array.from([255, 255, 255, 200, 220, 255]);
  const picture = encodePng({ width: 2, height: 1, channels: 3, data });
  const background = '<p:bg><p:bgPr><a:blipFill><a:blip r:embed="rId2"/><a:stretch/></a:blipFill></p:bgPr></p:bg>';
  const rels = [{ id: "rId2", type: "image", target: "../media/image1.png" }];
  const slides = [{}, { background, rels }];
  const { agent } = await agentOn(buildDeck({ slides, parts: { "ppt/media/image1.png": picture } }));
  const apply = async (lt1: string, dk1: string) =>
    (await agent.call("apply_ops", { ops: [{ op: "applyTheme", name: "Own", colors: { lt1, dk1 } }] })).json;
  expect((await apply("#0F172A", "#F8FAFC")).notTurned).toMatchObject({ pages: [2] });
  expect(await apply("#FFFFFF", "#0F172A")).not.toHaveProperty("notTurned");
});

test("apply_semantic_theme reports the theme as applied even when recolouring the texts fails", async () => {
  const properties = '<a:solidFill><a:schemeClr val="accent1"/></a:solidFill>';
  const shape = shapeXml({ id: 2, box: px(60, 40, 600, 100), properties, text: "Dark on blue" });
  const { agent, workspace } = await agentOn(buildDeck({ slides: [shape] }));
  const { mutateBatch } = workspace;
  const refused: unknown[] = [];
  const refusingFonts: typeof mutateBatch = (token, request) => {
    if (request.isolation !== "per_op") return mutateBatch(token, request);
    refused.push(...request.commands);
    return mutateBatch(token, { ...request, commands: [moveTo(0, 80, "e_99")] });
  };
  Object.assign(workspace, { mutateBatch: refusingFonts });
  const { json } = await agent.call("apply_semantic_theme", { preset: "executive-blue" });
  expect(refused).toMatchObject([{ op: "setFont" }]);
  expect(json).toMatchObject({ applied: true, records: [{ op: "applyTheme" }] });
});

test("apply_semantic_theme lists the pages whose background is a picture", async () => {
  const ground = pictureXml("rId2", { id: 2, box: px(0, 0, 1280, 720) });
  const rels = [{ id: "rId2", type: "image", target: "../media/image1.png" }];
  const slides = [{}, { shapes: ground, rels }];
  const { agent } = await agentOn(buildDeck({ slides, parts: { "ppt/media/image1.png": TINY_PNG } }));
  const { json } = await agent.call("apply_semantic_theme", { preset: "executive-blue" });
  expect(json.pictures).toMatchObject({ pages: [2] });
});

test("duplicate_slide with clearText keeps the texts that all pages share, and counts up the page number", async () => {
  const page = (title: string, number: string) => [
    shapeXml({ id: 2, box: px(60, 40, 900, 70), text: title }),
    groupXml([shapeXml({ id: 4, box: px(60, 200, 300, 200), text: `${title} in a group` })], { id: 3 }),
    shapeXml({ id: 5, box: px(60, 670, 400, 30), text: "Star Schools" }),
    shapeXml({ id: 6, box: px(1180, 670, 60, 30), text: number }),
  ];
  const slides = ["Aims", "Means", "Costs"].map((title, at) => ({ shapes: page(title, `${at + 1}`) }));
  const { agent, texts } = await agentOn(buildDeck({ slides }));
  const { json } = await agent.call("duplicate_slide", { sourceSlideId: "s_3", clearText: true });
  expect(texts(3)).toEqual(["Star Schools", "4"]);
  expect(json.emptied).toEqual([
    { elementId: "e_2", had: "Costs", isTitle: true },
    { elementId: "e_4", group: "e_3", had: "Costs in a group" },
  ]);
});

test("after duplicate_slide with clearText, the agent is told which pictures are left and which element is the title", async () => {
  const { agent } = await agentOn(reportDeck());
  const { json } = await agent.call("duplicate_slide", { sourceSlideId: "s_1", clearText: true });
  expect(json.notices).toEqual([expect.stringContaining("still shows what page 1 does: e_4 (picture).")]);
  const ops = [{ op: "setText", target: { slide: "s_1", el: "@title" }, paragraphs: [{ runs: [{ text: "Plans" }] }] }];
  expect(await agent.refusal("apply_ops", { ops })).toContain('On this page, that is "e_2" ("Annual report").');
});

test("the audit of an edit reports issues from the agent's earlier edits apart from new ones", async () => {
  const { agent } = await agentOn(reportDeck());
  const panels = [300, 450].map((x) => ({
    op: "addElement",
    kind: "rect",
    fill: "#88AAFF",
    offset: { x, y: 300, cx: 300, cy: 300 },
  }));
  const made = (await agent.call("append_slide", { ops: panels })).json;
  expect(made.layoutAudit).toContain("Found 1 issue(s)");
  const { json } = await agent.call("apply_semantic_theme", { preset: "executive-blue" });
  expect(json.layoutAudit).toContain("This change introduced no new layout issues.");
  expect(json.layoutAudit).toContain("1 finding(s) from your earlier changes are still open");
});

test("issues that came with a duplicated page count as pre-existing in the audit of its first edit", async () => {
  const shapes = [
    shapeXml({ id: 2, box: px(60, 40, 300, 20), text: "A title that has never fitted into the frame that it has" }),
    shapeXml({ id: 3, box: px(60, 300, 900, 70), text: "Words" }),
  ];
  const { agent } = await agentOn(buildDeck({ slides: [{ shapes }] }));
  const { json: copy } = await agent.call("duplicate_slide", { sourceSlideId: "s_1" });
  const replacements = [{ elementId: "e_3", replace: "Other words" }];
  const edit = { slideId: copy.slideId, mode: "full_text", replacements };
  const { json } = await agent.call("batch_replace_text", edit);
  expect(json.layoutIssues).toMatchObject({ introduced: [], worsened: [] });
  expect(json.layoutIssues.preExistingCount).toBeGreaterThan(0);
});

test("apply_ops warns of a new font that isn't installed, unless the deck uses it already", async () => {
  const { agent, workspace } = await agentOn(reportDeck());
  const missingFonts = (_: string, families: readonly string[]) => families.filter((font) => font.startsWith("Brand"));
  Object.assign(workspace, { missingFonts });
  const setFont = async (fontFamily: string) => {
    const ops = [{ op: "setFont", target: { slide: 0, el: "e_2" }, font: { fontFamily } }];
    return (await agent.call("apply_ops", { ops, audit: false })).json.fonts;
  };
  expect(await setFont("Arial")).toBeUndefined();
  expect(await setFont("Brand Sans")).toContain('no font "Brand Sans"');
  expect(await setFont("Brand Sans")).toBeUndefined();
});

test("applyTheme with new fonts lists the pages that have texts in other fonts", async () => {
  const run = (text: string, latin: string) =>
    `<a:p><a:r><a:rPr><a:latin typeface="${latin}"/></a:rPr><a:t>${text}</a:t></a:r></a:p>`;
  const words = shapeXml({ id: 2, paragraphs: run("One", "Verdana") + run("Two", "Verdana") });
  const { agent } = await agentOn(
    buildDeck({ slides: [words, words + shapeXml({ id: 3, paragraphs: run("let a", "Consolas") })] }),
  );
  const theme = { op: "applyTheme", name: "x", colors: {} };
  const apply = async (fields: object) => (await agent.call("apply_ops", { ops: [{ ...theme, ...fields }] })).json;
  expect(await apply({ majorFont: "Arial", minorFont: "Arial" })).toMatchObject({
    otherFonts: { pages: { Consolas: [2] } },
  });
  await apply({ typefaces: { Consolas: "Arial" } });
  expect(await apply({ majorFont: "Arial", minorFont: "Arial" })).not.toHaveProperty("otherFonts");
});

test("apply_semantic_theme applies only the colours, in one undo step, when its fonts are too wide for the deck", async () => {
  const text = "Sales in all our regions";
  const shape = shapeXml({ id: 2, box: px(60, 40, 600, 100), properties: solidFillXml("C00000"), text });
  const { agent, workspace, texts } = await agentOn(buildDeck({ slides: [shape] }));
  const { mutateBatch } = workspace;
  const sent: unknown[] = [];
  // Simulates a wider font: with the theme's new fonts, the text is too long for its frame.
  const widening: typeof mutateBatch = (token, request) => {
    const [command] = request.commands;
    sent.push(command);
    if (!command?.majorFont) return mutateBatch(token, request);
    const long = {
      op: "setText",
      target: { slide: 0, el: "e_2" },
      paragraphs: [{ runs: [{ text: text.repeat(40) }] }],
    };
    return mutateBatch(token, { ...request, commands: [command, long] });
  };
  Object.assign(workspace, { mutateBatch: widening });
  const { json } = await agent.call("apply_semantic_theme", { preset: "executive-blue" });
  expect(json).toMatchObject({ applied: true, fonts: expect.stringContaining("keeps its own fonts") });
  expect(sent.slice(0, 2)).toMatchObject([{ majorFont: "Aptos Display" }, { op: "applyTheme" }]);
  expect(sent[1]).not.toHaveProperty("majorFont");
  expect(texts(0)).toEqual([text]);
  await agent.callAtRevision("undo");
  await expect(agent.callAtRevision("undo")).resolves.toMatchObject({
    text: expect.stringContaining("nothing to undo"),
  });
});
