/** Tasks that use most of the tools. They run both with only a workspace and with the whole program. */
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { expect } from "vitest";
import { TINY_PNG } from "../../testing/index.ts";
import type { Agent } from "./agent.ts";
import { PACK_GEOMETRY, PNG_URL, packManifest, pagePlan, ROLE_BACKGROUNDS, templateDeck, textBox } from "./decks.ts";

const OFFSET = { x: 700, y: 200, cx: 160, cy: 90 };

async function put(folder: string, name: string, content: Uint8Array | string): Promise<string> {
  const path = join(folder, name);
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, content);
  return path;
}

/** Edits and saves a report. The agent has a lease for `folder` and has opened `reportDeck`. */
export async function editReport(agent: Agent, folder: string): Promise<void> {
  await look(agent);
  await agent.callAtRevision("begin_ai_run");
  await reword(agent);
  await restyle(agent);
  await agent.callAtRevision("commit_ai_run");
  await addThings(agent, folder);
  await addMasters(agent, folder);
  await arrangePages(agent);
  await goBackAndForth(agent);
  expect((await agent.callAtRevision("save_pptx")).json).toMatchObject({ status: "saved", dirty: false });
}

const elementsOf = async (agent: Agent, slideIndex: number) =>
  (await agent.call("read_slide", { slideIndex, detail: "state" })).json.elements;

const slideIdsOf = async (agent: Agent): Promise<string[]> => (await agent.call("get_deck_outline")).meta.slideIds;

async function look({ call }: Agent): Promise<void> {
  const { text, meta } = await call("get_deck_outline");
  expect(text).toContain("Three pillars");
  expect((await call("read_slide", { slideIndex: 2 })).text).toMatch(/^P3 slideId s_3[\s\S]*table\.rows/);
  expect((await call("render_slide", { slideIndex: 1 })).text).toContain("|");
  expect((await call("check_layout", { slideId: "s_2" })).meta).toMatchObject({
    slideIndex: 1,
    layoutAudit: { issues: [] },
  });
  expect((await call("snapshot_slide", { slideIndex: 0 })).png?.toString("latin1", 1, 4)).toBe("PNG");
  expect((await call("get_native_capabilities")).json.operations).toContain("setFill");
  expect((await call("describe_ops", { names: ["setFill", "setFill"] })).json.ops).toHaveLength(1);
  const roles = [{ slideId: "s_1", elementId: "e_2", text: "Annual report" }];
  const contract = { expectedDocumentId: meta.documentId, slideIds: meta.slideIds, roles };
  expect((await call("check_native_contract", contract)).json.passed).toBe(true);
}

async function reword(agent: Agent): Promise<void> {
  const { call } = agent;
  await call("replace_text", { slideIndex: 0, elementId: "e_3", find: "Hello", replace: "welcome" });
  await call("batch_replace_text", {
    slideId: "s_2",
    mode: "full_text",
    replacements: [{ elementId: "e_3", replace: "People" }],
  });
  expect((await call("find_replace_display_text", { find: "AI", replace: "agents" })).json.changedPages).toEqual([
    1, 3,
  ]);
  const replacement = "The annual report, which goes on at such length that it needs more than one line";
  const reflow = await call("replace_text_with_reflow", { slideIndex: 0, elementId: "e_2", replacement });
  expect(reflow.json.reflowedFollowerIds).toEqual(["e_3"]);
  const box = { x: 60, y: 40, cx: 300, cy: 90 };
  const advice = (await agent.callAtRevision("suggest_font_size", { slideIndex: 0, elementId: "e_2", box })).json;
  expect(advice.suggestedFontSizePt).toBeLessThan(26);
  expect((await call("apply_ops", { ops: advice.operations })).json.layoutAudit).toContain("Passed");
}

async function restyle(agent: Agent): Promise<void> {
  const { call } = agent;
  await call("normalize_title_style", { referenceSlideIndex: 2, targetSlideIndexes: [1] });
  await call("reflow_cards", { slideIndex: 1 });
  const [title, , second, third] = await elementsOf(agent, 1);
  expect(second.transform.offset.y).toBe(third.transform.offset.y);
  const [example] = await elementsOf(agent, 2);
  const lookOf = ({ paragraphs }: typeof title) => {
    const { fontSize, bold = false } = paragraphs[0].runs[0];
    return { fontSize, bold };
  };
  expect(lookOf(title)).toEqual(lookOf(example));
  await call("light_cleanup_slides", { slideIndexes: [1, 2], styleFrom: "s_3" });
  await call("refresh_executive_style", { slideIndexes: [1, 2] });
  await call("apply_semantic_theme", { preset: "technology-blue" });
  await call("organize_deck_sections", { sections: [{ name: "All", fromPage: 1, toPage: 3 }] });
  await call("batch_add_label", { slideIndexes: [1, 2], label: "Draft" });
}

async function addThings(agent: Agent, folder: string): Promise<void> {
  const { call } = agent;
  const { assetId } = (await call("register_asset", { kind: "image", source: await put(folder, "a.png", TINY_PNG) }))
    .json;
  const { mediaId } = (await call("register_media", { kind: "audio", source: await put(folder, "a.mp3", "ID3") })).json;
  const target = { slide: "s_1" };
  const ops = [
    { op: "addPicture", target, assetId, offset: OFFSET },
    { op: "addMedia", target, kind: "audio", mediaId, offset: { ...OFFSET, y: 320 } },
  ];
  await call("apply_ops", { ops });
  const [picture] = (await call("insert_web_image", { slideIndex: 0, url: PNG_URL })).json.created;
  await call("replace_image", { slideIndex: 0, el: picture, url: join(folder, "a.png") });
  const chart = { chartKind: "pie", categories: ["North", "South"], series: [{ name: "Sales", values: [3, 5] }] };
  const { chartId } = (await call("add_chart_to_slide", { slideIndex: 2, ...chart })).json;
  expect((await elementsOf(agent, 2)).at(-1)).toMatchObject({ id: chartId, type: "chart" });
  await call("add_table_to_slide", { slideIndex: 1, headers: ["Year", "Sum"], rows: [["2025", "8"]] });
}

async function addMasters({ call }: Agent, folder: string): Promise<void> {
  const slots = [
    { name: "Title", type: "title", idx: "0", offset: OFFSET, paragraphs: [{ runs: [{ text: "T", fontSize: 32 }] }] },
  ];
  const elements = [{ kind: "rect", offset: OFFSET, fillColor: "#112233", stroke: { color: "#445566", width: 2 } }];
  const theme = { name: "House", colors: { accent1: "#AA3300" } };
  const family = { name: "House", theme, elements, layouts: [{ name: "Opening", slots }] };
  const [{ path }] = (await call("create_template_family", { family })).json.family.layouts;
  const { bindings } = (await call("install_template", { source: await put(folder, "t.pptx", templateDeck("a", "b")) }))
    .json;
  const layouts = (await call("read_template_structure")).json.layouts.map((layout: { path: string }) => layout.path);
  expect(layouts).toEqual(expect.arrayContaining([path, bindings[1].layoutPath]));
}

async function arrangePages(agent: Agent): Promise<void> {
  const { call } = agent;
  const last = (await call("append_slide", { ops: [textBox("Thank you")] })).json.slideId;
  const second = (await call("compose_slide", { insertAfterSlideId: "s_1", ops: [textBox("Agenda")] })).json.slideId;
  const copy = (await call("duplicate_slide", { sourceSlideId: "s_2", clearText: true })).json.slideId;
  await call("move_slide", { slideId: copy, toPage: 5 });
  await call("delete_slide", { slideId: "s_2" });
  expect(await slideIdsOf(agent)).toEqual(["s_1", second, "s_3", copy, last]);
}

async function goBackAndForth(agent: Agent): Promise<void> {
  const pages = await slideIdsOf(agent);
  await agent.callAtRevision("begin_ai_run");
  await agent.call("delete_slide", { slideId: "s_1" });
  await agent.callAtRevision("cancel_ai_run");
  expect((await agent.call("list_ai_snapshots")).text).toBe("snapshots: 1");
  await agent.callAtRevision("restore_ai_snapshot", { id: 1 });
  await agent.callAtRevision("undo");
  await agent.callAtRevision("redo");
  expect((await agent.call("read_slide", { slideIndex: 0 })).text).toContain("Say Hello to AI");
  await agent.callAtRevision("undo");
  expect(await slideIdsOf(agent)).toEqual(pages);
}

/**
 * Builds a deck with two agents that have leases for `folder` and no open document. Returns the paths of the saved
 * files.
 */
export async function buildFromTemplate(
  [composer, preparer]: readonly [Agent, Agent],
  folder: string,
): Promise<string[]> {
  const pack = join(folder, "output/composed");
  await put(pack, "template.json", packManifest({ pageCount: 2, rolePages: { cover: 0, content: 1 } }));
  await put(pack, "page-plan.json", pagePlan("cover", "content", "content"));
  const workingPath = await put(pack, "template.pptx", templateDeck("cover", "content"));
  await composer.call("open_pptx", { workingPath, requestId: "open" });
  await composeAndMend(composer);

  const blank = { workingPath: join(folder, "output/blank.pptx"), requestId: "open", createIfMissing: true };
  await preparer.call("open_pptx", blank);
  const shell = await preparer.call("prepare_slide_shell", { includeCover: true, bodyCount: 2, includeEnding: true });
  expect(shell.json.slides).toHaveLength(4);
  const saves = await Promise.all([composer, preparer].map((agent) => agent.callAtRevision("save_pptx")));
  return saves.map(({ json }) => json.workingPath);
}

async function composeAndMend({ call }: Agent): Promise<void> {
  const { assetId } = (await call("register_asset", { kind: "image", source: PNG_URL })).json;
  const title = (text: string) => ({ kind: "text", role: "title", text });
  const cards = ["Plan", "Build", "Ship"].map((step) => ({ title: step, body: `How we ${step.toLowerCase()}` }));
  const pages = [
    { role: "cover", blocks: [title("The year ahead")] },
    { role: "content", blocks: [title("Steps"), { kind: "cards", items: cards }] },
    { role: "content", blocks: [title("Figures"), { kind: "kpi", items: [{ label: "Growth", value: "12%" }] }] },
  ];
  const backgrounds = { roleBackgrounds: ROLE_BACKGROUNDS, backgroundAssets: { "assets/cover.png": assetId } };
  const { json } = await call("compose_deck", { pages, ...PACK_GEOMETRY, ...backgrounds });
  expect(json.pages.map(({ placement }: { placement: string }) => placement)).toEqual(["bookend", "chrome", "chrome"]);

  const issues = async () => (await call("check_layout", { slideIndex: 1 })).meta.layoutAudit.issues;
  const composed = await issues();
  // The position is low enough for the text to fit above the title with any font.
  const paragraphs = [{ runs: [{ text: "Stray words", fontSize: 12 }] }];
  const stray = { ...textBox("Stray words", 760), paragraphs, target: { slide: 1 } };
  expect((await call("apply_ops", { ops: [stray] })).json).toMatchObject({
    pagePlanCheck: [{ page: 2, plannedBlocks: 2, actualBlocks: 3, ok: true }],
    contentRegionCheck: [{ page: 2, regionBottom: 640 }],
  });
  expect((await issues()).join()).toContain("Stray words");
  const code = "for (const el of els) if (el.y > canvas.h) setBox(el.id, { y: 0, h: 30 })";
  await call("execute_slide_script", { slideIndex: 1, code });
  expect(await issues()).toEqual(composed);
}
