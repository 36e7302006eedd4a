import { expect, test } from "vitest";
import { move } from "../../workspace/testing/edits.ts";
import { PACK_GEOMETRY, packManifest, pagePlan, ROLE_BACKGROUNDS, templateDeck } from "../testing/decks.ts";
import { agentOn } from "../testing/test-server.ts";

const ROLES = ["cover", "toc", "content", "closing"];
const ENDS = { includeCover: true, includeEnding: true };
const LOOK = {
  ground: "#FFFFFF",
  text: "#222222",
  strong: "#111111",
  soft: "#EEEEEE",
  marks: ["#1F6FEB"],
  cards: "filled",
  steps: "line",
  callout: "band",
  corners: "square",
};
const LONG = { kind: "callout", text: "Word ".repeat(70) };
const saying = (text: string, role = "content") => ({ role, blocks: [{ kind: "text", text }] });

async function onTemplate(roles: string[], files: Record<string, string> = {}) {
  const server = await agentOn(templateDeck(...roles));
  for (const [name, content] of Object.entries(files)) await server.put(`output/${name}`, content);
  return { ...server, pages: () => server.snapshot().slides.map((_, index) => server.texts(index).join("+")) };
}

const onRolePages = (files: Record<string, string>) =>
  onTemplate(ROLES, {
    "template.json": packManifest({ rolePages: { cover: 0, toc: 1, content: 2, closing: 3 } }),
    ...files,
  });

test("prepare_slide_shell adds pages before the ending of its shell, and refuses once the deck has been edited", async () => {
  const { agent, pages } = await onTemplate(["body"]);
  const first = (await agent.call("prepare_slide_shell", { ...ENDS, bodyCount: 2 })).json.slides;
  expect(pages()).toEqual(["AI生成", "body", "body", ""]);
  const { json } = await agent.call("prepare_slide_shell", { ...ENDS, bodyCount: 110 });
  expect([json.batches, json.slides.slice(0, 3), json.slides[111].slideId]).toEqual([
    2,
    first.slice(0, 3),
    first[3].slideId,
  ]);

  expect(await agent.refusal("prepare_slide_shell", { ...ENDS, bodyCount: 2 })).toContain("choices changed");
  await agent.call("move_slide", { slideId: first[1].slideId, toPage: 3 });
  expect(await agent.refusal("prepare_slide_shell", { ...ENDS, bodyCount: 111 })).toContain("choices changed");
  await agent.callAtRevision("begin_ai_run");
  expect(await agent.refusal("prepare_slide_shell", { ...ENDS, bodyCount: 111 })).toContain("before beginning");
});

test("prepare_slide_shell copies each page from the template page of its role, also when it adds pages later", async () => {
  const { agent, pages, put } = await onRolePages({});
  expect(await agent.refusal("prepare_slide_shell", { ...ENDS, bodyCount: 2 })).toContain("缺少 page-plan.json");
  await put("output/page-plan.json", pagePlan("cover", "toc", "content", "content", "closing"));
  const { json } = await agent.call("prepare_slide_shell", { ...ENDS, bodyCount: 2 });
  expect(json).toMatchObject({ bodyRoles: ["toc", "content"], pagePlanCells: { 1: 3, 2: 4, 3: 5, 4: 7 } });
  await agent.call("prepare_slide_shell", { ...ENDS, bodyCount: 3 });
  expect(pages()).toEqual(["cover+AI生成", "toc", "content", "content", "closing"]);
});

test("compose_deck lists the blocks and background pictures that it left out", async () => {
  const { agent, pages } = await onTemplate(["chrome"]);
  const blocks = Array.from({ length: 12 }, (_, at) => ({ kind: "callout", text: `Point ${at}.` }));
  const { json } = await agent.call("compose_deck", {
    ...PACK_GEOMETRY,
    contentRegion: { x: 60, y: 60, cx: 600, cy: 150 },
    pages: [saying("Hello", "cover"), { role: "content", blocks }],
    roleBackgrounds: ROLE_BACKGROUNDS,
  });
  expect(json.skippedBackgroundLayers).toEqual([{ slideIndex: 0, role: "cover", assetPath: "assets/cover.png" }]);
  const absent = blocks.flatMap(({ text }, blockIndex) =>
    pages()[1]?.includes(text) ? [] : { slideIndex: 1, blockIndex },
  );
  expect(absent).not.toEqual([]);
  expect(json.droppedBlocks).toMatchObject(absent);
});

test("compose_deck lists texts that can hardly be read for lack of contrast", async () => {
  const { agent } = await onTemplate(["chrome"]);
  const layers = [{ kind: "solid", z_index: 0, fill: { color: "#050505" } }];
  const { json } = await agent.call("compose_deck", {
    ...PACK_GEOMETRY,
    pages: [saying("Hello", "cover"), saying("Costs fell")],
    roleBackgrounds: { variants: [{ page_role: "cover", layers }] },
  });
  expect(json.faintTexts).toEqual([expect.stringMatching(/^P1 .*Low contrast: .*Hello/)]);
  expect(json.guidance).toContain("hardly be read");
});

test.each([
  ["data labels where these fit", 120, true],
  ["left to the axis where data labels would overlap", 1204500, false],
])("the values in a chart by compose_deck are %s", async (_, least, isWritten) => {
  const { agent, snapshot } = await onTemplate(["a"]);
  const series = [0, 1, 2, 3].map((year) => ({ name: `${2023 + year}`, values: [0, 1, 2, 3].map((at) => least + at) }));
  const chart = { kind: "chart", chartKind: "bar", categories: ["Q1", "Q2", "Q3", "Q4"], series };
  const pages = [{ role: "content", cell: 3, blocks: [{ kind: "text", text: "Sales" }, chart] }];
  await agent.call("compose_deck", { ...PACK_GEOMETRY, pages, rolePages: { content: 0 }, look: LOOK });
  const node = snapshot().slides[0]!.nodes.find(({ type }) => type === "chart");
  const labels = node?.type === "chart" ? node.labels.map(({ text }) => text) : [];
  expect([labels.includes("Q1"), labels.includes(`${least + 1}`)]).toEqual([true, isWritten]);
});

test.each<[string, string[], object]>([
  ["this deck has 2 pages", ["a", "b"], { pages: [saying("a")] }],
  ["缺少 roleBackgrounds：cover", ["a"], { pages: [saying("a", "cover")] }],
  [
    "1 个 cards / kpi 块",
    ["a"],
    { pages: [{ role: "content", blocks: [{ kind: "kpi", items: [{ label: "a", value: "1" }] }] }] },
  ],
  [
    "only with the look of a pack",
    ["a"],
    { pages: [{ role: "content", blocks: [{ kind: "table", headers: ["a", "b"], rows: [["1", "2"]] }] }] },
  ],
  [
    "page 1 has no title",
    ["a"],
    { pages: [{ role: "content", cell: 3, blocks: [] }], rolePages: { content: 0 }, look: LOOK },
  ],
  [
    "page 1 says more than",
    ["a"],
    {
      pages: [{ role: "content", cell: 3, blocks: [{ kind: "text", text: "a" }, ...Array(9).fill(LONG)] }],
      rolePages: { content: 0 },
      look: LOOK,
    },
  ],
  [
    "Nothing was built. Mend the pages, and call compose_deck again:\n- 正文页只用了 1 种格（3）",
    ["a"],
    { pages: [saying("a"), saying("b")], rolePages: { content: 0 }, look: LOOK },
  ],
  ["需要与之一致的 page-plan.json", ["a"], { pages: [saying("a")], rolePages: { content: 0 } }],
  [
    "compose_deck failed: ",
    ["a"],
    {
      pages: [saying("a", "cover")],
      roleBackgrounds: ROLE_BACKGROUNDS,
      backgroundAssets: { "assets/cover.png": "asset:0" },
    },
  ],
])("compose_deck refuses a request before it writes anything: %s", async (complaint, roles, args) => {
  const { agent, snapshot } = await onTemplate(roles);
  expect(await agent.refusal("compose_deck", { ...PACK_GEOMETRY, ...args })).toContain(complaint);
  expect(snapshot().revision).toBe(0);
});

test("compose_deck reports how many batches it has written when another write interrupts it", async () => {
  const { agent, workspace, human } = await onTemplate(["chrome"]);
  const { mutateBatch } = workspace;
  const interrupted: typeof mutateBatch = async (token, batch) => {
    if (batch.expectedRevision === 1) await mutateBatch(human, { commands: [move(0, 5)], expectedRevision: 1 });
    return mutateBatch(token, batch);
  };
  Object.assign(workspace, { mutateBatch: interrupted });
  const pages = Array.from({ length: 60 }, (_, at) => saying(`Page ${at}`));
  const answer = JSON.parse(await agent.refusal("compose_deck", { ...PACK_GEOMETRY, pages }));
  expect(answer).toMatchObject({ status: "incomplete", batches: 1, error: { code: "STALE_REVISION" } });
  expect(answer.slides).toHaveLength(60);
});
