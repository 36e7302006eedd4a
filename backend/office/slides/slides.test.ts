import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { basename, dirname, join, relative } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { deckText } from "../../../pptx-runtime/deck-text/index.ts";
import { openPptx, relate, savePptx } from "../../../pptx-runtime/file/index.ts";
import { reportDeck, textBox } from "../../../pptx-runtime/mcp/testing/decks.ts";
import { PROCESS_TOKEN, testServer } from "../../../pptx-runtime/mcp/testing/test-server.ts";
import type { OpRecord } from "../../../pptx-runtime/ops/index.ts";
import { TINY_PNG } from "../../../pptx-runtime/testing/index.ts";
import { SlidesWorkspaceError } from "../../../pptx-runtime/workspace/index.ts";
import { DESKTOP_CAPABILITY_HEADER } from "../../../shared/conversation/index.ts";
import { deferred } from "../../../shared/index.ts";
import type { TaskUsageSnapshot } from "../../../shared/surfaces/index.ts";
import { CAPABILITY } from "../../testing/client.ts";
import {
  answered,
  type Call,
  nextAuthorization,
  step,
  temporaryFolder,
  threadWithModel,
  until,
} from "../../testing/rig.ts";

const NEW_DECK: Call = ["open_pptx", { workingPath: "output/新品.pptx", createIfMissing: true }];
const page = (text: string): Call => ["append_slide", { ops: [textBox(text)], unit: "px" }];
const textOf = (path = "") => deckText(readFileSync(path));

/** Runs a backend with the real agent server. Surfaces have the names of their files. */
async function withEditor(beforeSave?: () => Promise<void>) {
  const usages: TaskUsageSnapshot[] = [];
  const server = await testServer({
    adapterOptions: { beforeSave },
    onTaskUsage: (usage) => usages.push(usage),
    snapshotSlide: async ({ slide }) => ({
      width: slide.widthPx,
      height: slide.heightPx,
      pngBase64: Buffer.from(TINY_PNG).toString("base64"),
    }),
    async openPptxCopy(path, { workspaceRoot: workspacePath }) {
      const sourceRole = (["input", "output"] as const).find((folder) => dirname(path) === join(workspacePath, folder));
      if (sourceRole) await server.host.savePolicy.registerSource(path, { workspacePath, sourceRole });
      const copy = server.editors.get(basename(path)) ?? (await server.show(path));
      server.editors.set(basename(path), copy);
      return { ...copy, surface: { surfaceId: basename(path), surfaceEpoch: 1 } };
    },
  });
  const rig = await threadWithModel({ slidesServer: { url: server.url, processToken: PROCESS_TOKEN } });
  const asPerson = (surfaceId: string) => {
    const token = server.editors.get(surfaceId)?.sourceAccessToken ?? "";
    const { workspace } = server;
    return {
      pages: () => workspace.querySnapshot(token).slides.length,
      undo: () => workspace.undo(token, workspace.documentMetrics(token).revision),
      redo: () => workspace.redo(token, workspace.documentMetrics(token).revision),
      edit: (command: OpRecord) =>
        workspace.mutate(token, { command, expectedRevision: workspace.documentMetrics(token).revision }),
    };
  };
  /** Closes the presentation without saving it. */
  const close = async () => {
    const { workspace, editors } = server;
    let status = await workspace.beginCloseAccess(editors.get("新品.pptx")?.sourceAccessToken ?? "");
    if (status.status === "blocked") {
      const operationIds = status.operations.map(({ operationId }) => operationId);
      status = await workspace.continueAccessClose(status.handle, { kind: "cancel-operations", operationIds });
    }
    if (status.status === "decision-required") await workspace.resolveAccessClose(status.handle, "discard");
    editors.delete("新品.pptx");
  };
  const delivered = async () => (await answered(rig.client, rig.id))?.extra?.sendFileReady?.events ?? [];
  return { ...rig, server, usages, asPerson, close, delivered };
}

test("a new deck is built in the editor, saved and delivered once, and one undo takes the run back", async () => {
  const { model, id, projectPath, run, usages, asPerson, delivered } = await withEditor();
  const path = join(projectPath, "output", "新品.pptx");
  await run(
    NEW_DECK,
    page("市场"),
    page("计划"),
    ["snapshot_slide", { slideIndex: 1 }],
    ["send_file_to_user", { paths: [path] }],
  );

  const saved = readdirSync(dirname(path)).map((name) => join(dirname(path), name));
  expect(await delivered()).toMatchObject([{ paths: saved, metadata: { pptxArtifactRole: "generated" } }]);
  expect(await textOf(saved[0])).toMatch(/市场.*计划/s);
  expect(model.requests.map(({ tools }) => tools.includes("append_slide"))).toEqual([false, true]);
  expect(model.requests[1]?.tools).not.toContain("begin_ai_run");
  expect(model.requests[1]?.images).toHaveLength(1);
  expect(usages.flatMap(({ owners }) => owners)).toContainEqual(
    expect.objectContaining({ threadId: id, surface: { surfaceId: "新品.pptx", surfaceEpoch: 1 } }),
  );
  expect(usages.at(-1)?.owners).toEqual([]);
  const person = asPerson("新品.pptx");
  expect(person.pages()).toBe(3);
  await person.undo();
  expect(person.pages()).toBe(1);
});

test("a new deck begins in the chosen style, also when it is made a message later", async () => {
  const { client, model, id, run, begin, outputs, delivered } = await withEditor();
  await begin([["list_files", {}]], {
    content: "[[quick_action:幻灯片]] 新品介绍",
    slides: { style: "jade", guided: true },
  });
  expect((await answered(client, id))?.content).toBe("好了。");
  const say = (role: string, text: string, ...more: string[]) => ({
    role,
    cell: 3,
    blocks: [{ kind: "text", role: "title", text }, ...more.map((said) => ({ kind: "callout", text: said }))],
  });
  const pages = [
    say("cover", "新品介绍"),
    say("content", "四月上市", "价格：599 元"),
    say("closing", "请定下首发渠道"),
  ];
  const offered = () => ["compose_deck", "append_slide"].filter((name) => model.requests.at(-1)?.tools.includes(name));
  const [opened] = await run(NEW_DECK);
  expect([opened, offered()]).toEqual([expect.stringContaining("青玉"), ["compose_deck"]]);
  await begin([["compose_deck", { pages }], page("市场")], {
    pptxSurface: { surfaceId: "新品.pptx", surfaceEpoch: 1 },
  });
  await outputs();
  expect(offered()).toEqual(["append_slide"]);
  const [path = ""] = (await delivered())[0]?.paths ?? [];
  const { deck, archive } = await openPptx(readFileSync(path));
  const layouts = deck.slides.map((slide) =>
    archive.readText(archive.readRels(slide.path).get("rId1")!.target.replace("..", "ppt")),
  );
  expect(layouts.map((xml) => /<p:cSld name="([^"]*)/.exec(xml ?? "")?.[1])).toEqual([
    "封面",
    "标题和内容",
    "封面",
    "标题和内容",
  ]);
  expect(archive.readText("ppt/theme/theme1.xml")).toContain("13866A");
  expect(await textOf(path)).toMatch(/新品介绍.*四月上市.*599 元.*首发渠道.*市场/s);
  await begin([["open_pptx", { workingPath: "output/别的.pptx", createIfMissing: true }]], { slides: {} });
  expect((await outputs())[0]).not.toContain("style");
});

test("a new deck has the design of the person's template, without its texts", async () => {
  const { client, dataRoot, begin, outputs, delivered } = await withEditor();
  const add = (name: string, content: Uint8Array | string) =>
    client.call("addSlideTemplate", { body: { file: new File([content as Uint8Array<ArrayBuffer>], name) } });
  const listed = async () => (await client.call("slideTemplates", {})).templates.map(({ name }) => name);
  const broken = await add("坏的.pptx", "no presentation");
  // The file managers of some systems create such files.
  writeFileSync(join(dataRoot, "slide-templates", ".DS_Store"), "");
  const report = await openPptx(reportDeck());
  report.archive.writeText("docProps/app.xml", "<Properties><TitlesOfParts>Annual report</TitlesOfParts></Properties>");
  relate(report.archive, "", "extended-properties", "docProps/app.xml");
  const { id: style, ...template } = await add("公司模板.pptx", await savePptx(report));
  expect([broken, template]).toMatchObject([{ hasFailed: true }, { name: "公司模板", hasFailed: false }]);
  await client.call("deleteSlideTemplate", { params: { id: broken.id } });
  expect(await listed()).toEqual(["公司模板"]);
  expect(await client.call("slideTemplateCover", { params: { id: style } })).toMatchObject({ widthPx: 480 });

  const line = (role: string, text: string) => ({ kind: "text", role, text });
  const pages = [
    { role: "cover", blocks: [line("title", "新品介绍"), line("subtitle", "四月上市"), line("note", "市场部")] },
    { role: "closing", blocks: [line("title", "谢谢")] },
  ];
  await begin([NEW_DECK, ["compose_deck", { pages }]], { slides: { style } });
  expect((await outputs())[0]).toContain('style "公司模板"');
  const [path = ""] = (await delivered())[0]?.paths ?? [];
  expect(await textOf(path)).toMatch(/新品介绍.*四月上市.*市场部/s);
  const { archive } = await openPptx(readFileSync(path));
  expect([...archive.entries.keys()].filter((part) => archive.readText(part)?.includes("Annual report"))).toEqual([]);

  await client.call("deleteSlideTemplate", { params: { id: style } });
  expect(await listed()).toEqual([]);
});

test("a title that the person types on the blank cover isn't replaced by the agent, and is saved", async () => {
  const { client, id, model, server, outputs, delivered } = await withEditor();
  const say = (role: string, text: string) => ({ role, cell: 3, blocks: [{ kind: "text", role: "title", text }] });
  const compose = (title: string): Call => ["compose_deck", { pages: [say("cover", title), say("closing", "谢谢")] }];
  const calls = (...all: Call[]) => ({ toolCalls: all.map(([name, input]) => ({ name, input })) });
  const typed = deferred<void>();
  model.script(
    calls(NEW_DECK),
    { ...calls(compose("新品介绍"), compose("新品介绍")), hold: typed.promise },
    calls(compose("年度总结")),
    { text: "好了。" },
  );
  await client.send(id, "[[quick_action:幻灯片]] 新品介绍", { slides: { style: "jade", guided: false } });
  await until(() => expect(model.requests).toHaveLength(2));
  const token = server.editors.get("新品.pptx")?.sourceAccessToken ?? "";
  const [{ address } = { address: undefined }] = server.workspace.readSearchableTexts(token);
  const command = {
    op: "setText",
    target: { slide: 0, el: address?.sourceId },
    paragraphs: [{ runs: [{ text: "年度总结" }] }],
  };
  await server.workspace.mutate(token, { command, expectedRevision: 0 });
  typed.resolve();
  await until(async () => expect(await delivered()).toHaveLength(1));
  const [, refused, again, composed] = await outputs();
  expect([refused, again, composed]).toEqual([
    expect.stringContaining('page 1: "年度总结"'),
    expect.stringContaining("read that first"),
    expect.stringContaining('"composed"'),
  ]);
  expect(await textOf((await delivered())[0]?.paths[0])).toContain("年度总结");
});

test("a picture from the web is only requested from its host if the person agrees", async () => {
  const { client, begin, outputs } = await withEditor();
  const url = "https://pictures.example/1.png?words=of-the-thread";
  await begin([NEW_DECK, ["insert_web_image", { slideIndex: 0, url }]]);
  const { requestId, context } = await nextAuthorization(client);
  expect(context).toBe(url);
  await client.call("answerAuthorization", { body: { requestId, granted: false, scope: "once" } });
  expect((await outputs())[1]).toContain("The person refused this");
});

test("an attached picture is inserted by the path that the model knows", async () => {
  const { run, projectPath, delivered } = await withEditor();
  writeFileSync(join(projectPath, "input", "公司标志.png"), TINY_PNG);
  const insert = (url: string): Call => ["insert_web_image", { slideIndex: 0, url }];
  const [, missing, inserted] = await run(NEW_DECK, insert("input/公司标志.jpg"), insert("input/公司标志.png"));
  expect(missing).toContain("input/公司标志.jpg does not exist, but there is input/公司标志.png");
  expect(inserted).toContain('"applied": true');
  const { archive } = await openPptx(readFileSync((await delivered())[0]?.paths[0] ?? ""));
  expect([...archive.entries.keys()].filter((part) => part.startsWith("ppt/media/"))).toHaveLength(1);
});

test("a poster is one page of the shape that was asked for", async () => {
  const { begin, model, outputs, delivered } = await withEditor();
  const shape: Call = ["apply_ops", { ops: [{ op: "setSlideSize", cx: 720, cy: 1280 }], unit: "px" }];
  await begin([NEW_DECK, shape], { content: "[[quick_action:创意海报]] 年会\n比例：9:16" });
  expect((await outputs())[1]).toContain('"applied": true');
  expect(model.requests[0]?.userTexts[0]).toMatch(/比例：9:16.*setSlideSize/s);
  const { deck } = await openPptx(readFileSync((await delivered())[0]?.paths[0] ?? ""));
  expect([deck.slides.length, deck.size]).toEqual([1, { cx: 720 * 9525, cy: 1280 * 9525 }]);
});

test("when a deck can't be opened, the agent learns that the one before is still open", async () => {
  const { run } = await withEditor();
  const missing: Call = ["open_pptx", { workingPath: "output/没有.pptx" }];
  const [alone] = await run(missing);
  expect(alone).not.toContain("still open");
  const [, refused] = await run(NEW_DECK, missing);
  expect(refused).toMatch(/没有.pptx does not exist.*output\/新品.pptx is still open/s);
});

test("an attached deck isn't changed, and the saved copy is delivered", async () => {
  const { client, projectPath, begin, delivered } = await withEditor();
  const deck = reportDeck();
  const attachments = [await client.upload("年报.pptx", deck)];
  await begin([["open_pptx", { workingPath: "input/年报.pptx" }], page("展望"), NEW_DECK, page("另一份")], {
    attachments,
  });

  const [edited, second] = (await delivered()).map(({ paths }) => paths[0] ?? "");
  expect(edited).toMatch(/output.年报_\d+_\d+\.pptx$/);
  expect(await textOf(edited)).toMatch(/Annual report.*展望/s);
  expect(await textOf(second)).toContain("另一份");
  expect(readFileSync(join(projectPath, "input", "年报.pptx")).equals(deck)).toBe(true);
});

test("all changes of an attached deck are made in the same copy, unless another version is requested", async () => {
  const { client, begin, outputs, projectPath, server } = await withEditor();
  const open = (more = {}): Call => ["open_pptx", { workingPath: "input/年报.pptx", ...more }];
  await begin([open(), page("展望")], { attachments: [await client.upload("年报.pptx", reportDeck())] });
  await outputs();
  server.editors.clear();
  await begin([open(), page("风险")]);
  expect((await outputs())[0]).toContain("with all changes up to now");
  const folder = join(projectPath, "output");
  const [copy = "", ...others] = readdirSync(folder);
  expect(others).toEqual([]);
  expect(await textOf(join(folder, copy))).toMatch(/展望.*风险/s);

  await begin([open({ startOver: true }), page("给客户")]);
  await outputs();
  const texts = await Promise.all(readdirSync(folder).map((name) => textOf(join(folder, name))));
  // The files are in the order of their names, which doesn't matter here.
  expect(texts.map((text) => /展望/.test(text)).toSorted()).toEqual([false, true]);
});

test.each([true, false])(
  "all changes of a deck in the person's folder are in the deck itself or in a single copy (permission given: %s)",
  async (granted) => {
    const { client, begin, outputs, server } = await withEditor();
    const folder = temporaryFolder();
    const [path, original] = [join(folder, "方案.pptx"), reportDeck()];
    writeFileSync(path, original);
    const headers = { [DESKTOP_CAPABILITY_HEADER]: CAPABILITY };
    const { id: workspaceId } = await client.call("addWorkspace", { body: { path: folder } }, headers);
    for (const text of ["展望", "风险"]) {
      const { id } = await client.call("createThread", { body: { workspaceId } });
      await begin([["open_pptx", { workingPath: "方案.pptx" }], page(text)], {}, id);
      const { requestId } = await nextAuthorization(client);
      await client.call("answerAuthorization", { body: { requestId, granted, scope: "once" } });
      expect((await outputs(id))[0]).toContain("is open");
      server.editors.clear();
    }
    const decks = readdirSync(folder, { recursive: true, encoding: "utf8" }).filter((name) => /pptx/.test(name));
    const said = await Promise.all(decks.sort().map((name) => textOf(join(folder, name))));
    const [kept, changed] = [/^(?!.*(展望|风险))/s, /展望.*风险/s].map((text) => expect.stringMatching(text));
    expect(decks).toEqual(["input/方案.pptx", ...(granted ? [] : [expect.stringMatching(/^output/)]), "方案.pptx"]);
    expect(said).toEqual(granted ? [kept, changed] : [kept, changed, kept]);
  },
);

test("a request from an editor uses its deck from the start, and gets no other tools", async () => {
  const { model, run, begin, outputs, delivered, asPerson } = await withEditor();
  await run(NEW_DECK, ["get_deck_outline", {}]);
  expect(await delivered()).toEqual([]);

  const pptxTranslation = { scope: "deck" as const, targetLanguage: "英语", slideIds: ["s_1"] };
  const from = (surfaceId: string) => ({
    pptxSurface: { surfaceId, surfaceEpoch: 1 },
    toolVisibilityProfile: "pptx_translation" as const,
    pptxTranslation,
  });
  await begin([page("Market"), ["write_file", { path: "a.txt", content: "" }]], from("新品.pptx"));
  expect((await outputs())[1]).toContain("No tool named write_file");
  expect(model.requests.at(-1)?.userTexts.at(-1)).toContain("英语");
  expect(await textOf((await delivered())[0]?.paths[0])).toContain("Market");

  await begin([page("Lost")], from("closed.pptx"));
  expect((await outputs())[0]).toContain("No tool named append_slide");
  expect(model.requests.at(-1)?.userTexts.at(-1)).toContain("has been closed");
  expect(asPerson("新品.pptx").pages()).toBe(2);
});

test("a deck of the person's own is edited in the editor, and left to them to save", async () => {
  const { model, projectPath, run, begin, outputs, delivered, asPerson } = await withEditor();
  await run(NEW_DECK, page("市场"));
  const path = join(projectPath, "output", "新品.pptx");
  const before = readFileSync(path);
  const pptxSurface = { surfaceId: "新品.pptx", surfaceEpoch: 1 };
  await begin([page("展望"), ["save_pptx", {}]], { pptxSurface, pptxIsOwnFile: true });
  expect((await outputs()).at(-1)).toContain("they save it");
  expect([asPerson("新品.pptx").pages(), readFileSync(path).equals(before)]).toEqual([3, true]);
  expect(await delivered()).toEqual([]);

  await begin([["list_files", {}]], { pptxOwnPath: join(dirname(projectPath), "终稿.pptx") });
  await outputs();
  expect(model.requests.at(-1)?.userTexts.at(-1)).toMatch(/终稿\.pptx.* ask them to open it/);
});

test.each([
  ["the project", "output"],
  ["a folder of their own", ".."],
])("an agent hears that the person has saved its deck under another name, in %s", async (_, folder) => {
  const { client, id, model, projectPath, server, delivered } = await withEditor();
  const final = join(projectPath, folder, "终稿.pptx");
  const saved = deferred<void>();
  const calls = (...all: Call[]) => ({ toolCalls: all.map(([name, input]) => ({ name, input })) });
  const old: Call = ["open_pptx", { workingPath: "output/新品.pptx" }];
  model.script(
    calls(NEW_DECK, page("市场")),
    { ...calls(page("计划"), old, page("客户")), hold: saved.promise },
    { text: "好了。" },
  );
  await client.send(id, "做三页");
  await until(() => expect(model.requests).toHaveLength(2));
  const token = server.editors.get("新品.pptx")?.sourceAccessToken ?? "";
  const target = await server.host.target(relative(server.host.folder, final));
  await server.workspace.saveAs(token, target, { besideRun: true });
  saved.resolve();
  await until(async () => expect(await delivered()).toMatchObject([{ paths: [final] }]));
  const [heard, asked, last] = model.requests.at(-1)?.toolOutputs.slice(-3) ?? [];
  expect(heard).toMatch(/\[System\] 新品\.pptx has been saved under another name.*终稿\.pptx/);
  expect(asked).toMatch(/Nothing was opened.*终稿\.pptx.*open for you/);
  expect(last).toContain('"applied": true');
  // An agent's edits are only saved automatically in the project.
  expect(`${await textOf(final)}`.includes("客户")).toBe(folder === "output");
  expect(existsSync(join(projectPath, "output", "新品.pptx"))).toBe(false);
});

test("a model can undo its last edit, and a previous answer only at the beginning of the next one", async () => {
  const { run, runInSteps, asPerson } = await withEditor();
  const person = asPerson.bind(undefined, "新品.pptx");
  const edits = await run(NEW_DECK, page("市场"), page("计划"), ["undo", {}], ["undo", {}], ["undo", {}], page("客户"));
  expect(edits.slice(3, 6).map((said) => /(nothing to )?undo( ok)?/.exec(said)?.[0])).toEqual([
    "undo ok",
    "undo ok",
    "nothing to undo",
  ]);
  expect(person().pages()).toBe(2);

  const snapshots = ["list_ai_snapshots", "restore_ai_snapshot"];
  const [, , saved, refused, , listed] = await runInSteps([
    NEW_DECK,
    page("展望"),
    ["save_pptx", {}],
    ["undo", {}],
    ["show_more_deck_tools", { names: snapshots }],
    ["list_ai_snapshots", {}],
  ]);
  expect([saved, refused]).toEqual([
    expect.anything(),
    expect.stringMatching(/Nothing was undone.*restore_ai_snapshot/),
  ]);
  expect([listed, person().pages()]).toEqual([expect.stringContaining("snapshots: 1, 2\n"), 3]);
  await run(NEW_DECK, ["undo", {}]);
  expect(person().pages()).toBe(2);
  await run(NEW_DECK, ["redo", {}]);
  await runInSteps([NEW_DECK, ["show_more_deck_tools", { names: snapshots }], ["restore_ai_snapshot", { id: 2 }]]);
  expect(person().pages()).toBe(2);
});

test("undo and redo tell a model whose edits they reach, and at the start of an answer it has to read that first", async () => {
  const { run, runInSteps, asPerson } = await withEditor();
  const undo: Call = ["undo", {}];
  const redo: Call = ["redo", {}];
  const note = (slide: number): Call => [
    "apply_ops",
    { ops: [{ op: "setNotes", target: { slide }, text: "先讲结论" }] },
  ];
  const inSteps = async (...calls: Call[]) =>
    (await runInSteps([NEW_DECK, ["get_deck_outline", {}], ...calls])).slice(2).map((said) => said.split("\n")[0]);
  await run(NEW_DECK, page("市场"), page("计划"));
  await asPerson("新品.pptx").edit({ op: "setNotes", target: { slide: 0 }, text: "欢迎" });
  expect((await inSteps(note(1), note(2), undo, redo)).slice(2)).toEqual([
    "undo ok: took back your edit (changed page 3). The next undo would take back your edit (changed page 2).",
    "redo ok: made again your edit (changed page 3). There is nothing more to redo.",
  ]);

  expect((await inSteps(note(1), undo, undo)).slice(1)).toEqual([
    "undo ok: took back your edit (changed page 2). No other edit of yours can be undone.",
    expect.stringMatching(/^nothing to undo of yours.*restore_ai_snapshot/),
  ]);

  const [, took, refused] = await run(NEW_DECK, undo, undo);
  expect(took).toContain(
    "took back an agent's 2 edits (changed pages 2 and 3). The next undo would take back the person's edit (changed page 1).",
  );
  expect(refused).toContain("read that first");
  expect(await inSteps(undo, undo, redo, redo, redo)).toEqual([
    "undo ok: took back the person's edit (changed page 1). Redo it unless they asked for that. The next undo would take back an agent's 2 edits (added pages 2 and 3).",
    "undo ok: took back an agent's 2 edits (added pages 2 and 3). There is nothing more to undo.",
    "redo ok: made again an agent's 2 edits (added pages 2 and 3). The next redo would make again the person's edit (changed page 1).",
    "redo ok: made again the person's edit (changed page 1). The next redo would make again an agent's 2 edits (changed pages 2 and 3).",
    "redo ok: made again an agent's 2 edits (changed pages 2 and 3). There is nothing more to redo.",
  ]);
});

test("if all edits of an agent were refused, saving tells it so, and no changed deck is reported to the person", async () => {
  const { run, delivered } = await withEditor();
  await run(NEW_DECK, page("市场"));
  const refused: Call = ["append_slide", { ops: [{ op: "add" }] }];
  const outputs = await run(["open_pptx", { workingPath: "output/新品.pptx" }], refused, ["save_pptx", {}]);
  expect(outputs.at(-1)).toContain("no edit of yours has succeeded");
  expect((await delivered()).map(({ metadata }) => metadata)).toEqual([{ pptxOpenMode: "editor" }]);
});

test("the instructions for members of a team don't mention the tools for decks, which only the leader has", async () => {
  const { client, id, model } = await withEditor();
  const { teamId } = await client.call("createTeam", {
    body: { displayName: "筹备组", members: ["ombrelvarn", "opus"] },
  });
  const task = { id: "1", title: "画", assignee: "办公智能体", instructions: "画一页" };
  const call = (name: string, input: object) => ({ toolCalls: [{ name, input: { ...input } }] });
  model.fallback = ({ userTexts, toolOutputs }) => {
    if (userTexts.at(-1)?.includes("画一页"))
      return toolOutputs.length > 0 ? { text: `${toolOutputs[0]}` } : call("render_slide", { slideIndex: 0 });
    if (toolOutputs.length === 0) return call(...NEW_DECK);
    return toolOutputs.length === 1 ? call("assign_tasks", { tasks: [task] }) : { text: `${toolOutputs.at(-1)}` };
  };
  await client.send(id, "开始", { targetAgentId: teamId });
  expect((await answered(client, id))?.content).toContain("Only your team's leader can use it.");
});

test("special tools are provided on request, and edits of the person aren't overwritten before the model has read them", async () => {
  const { client, id, model, run, outputs, asPerson } = await withEditor();
  await run(NEW_DECK, page("市场"));
  expect(model.requests.at(-1)?.tools).not.toContain("execute_slide_script");
  await run(NEW_DECK, ["show_more_deck_tools", { names: ["execute_slide_script"] }], page("客户"));
  expect(model.requests.at(-1)?.tools).toContain("execute_slide_script");
  expect(model.requests.at(-1)?.tools).not.toContain("render_slide");
  const render: Call = ["render_slide", { slideIndex: 0 }];
  expect(await run(render, NEW_DECK, render)).toEqual([
    expect.stringContaining("Call open_pptx first"),
    expect.stringContaining("is open"),
    expect.stringContaining("Ask for it with show_more_deck_tools"),
  ]);

  const calls = (...all: Call[]) => ({ toolCalls: all.map(([name, input]) => ({ name, input })) });
  const edited = deferred<void>();
  model.script(
    calls(NEW_DECK, ["get_deck_outline", {}]),
    { ...calls(page("计划")), hold: edited.promise },
    calls(page("计划")),
    { text: "好了。" },
  );
  const count = model.requests.length;
  await client.send(id, "再加一页");
  await until(() => expect(model.requests).toHaveLength(count + 2));
  const person = asPerson("新品.pptx");
  await person.undo();
  const pages = person.pages();
  edited.resolve();
  const [refused, added] = (await outputs()).slice(-2);
  expect([refused, added]).toEqual([
    expect.stringContaining("has edited the deck"),
    expect.stringContaining("session-meta"),
  ]);
  expect(person.pages()).toBe(pages + 1);
});

test("an agent is told if its previous edits no longer exist", async () => {
  const { client, id, model, run, runInSteps, asPerson, restart } = await withEditor();
  await run(NEW_DECK, page("市场"), page("计划"));
  const person = asPerson("新品.pptx");
  await person.undo();
  const pptxSurface = { surfaceId: "新品.pptx", surfaceEpoch: 1 };
  const said = await runInSteps([page("客户"), page("客户")], { pptxSurface });
  expect(said).toEqual([expect.stringContaining("has edited the deck"), expect.stringContaining('"applied": true')]);

  model.script({ toolCalls: [{ name: "list_files", input: {} }] }, { hold: true });
  const count = model.requests.length;
  await client.send(id, "再加一页");
  await until(() => expect(model.requests).toHaveLength(count + 2));
  await restart();
  model.script({ text: "好。" });
  await client.send(id, "继续");
  await answered(client, id);
  expect(model.requests.at(-1)?.assistantTexts.at(-1)).toContain("read what is really there");
  expect(model.requests.at(-1)?.userTexts.at(-1)).toContain("first check in the files");
});

test("corrections of the person are reported and not overwritten, also after a restart", async () => {
  const { runInSteps, run, server, asPerson, delivered, restart, projectPath } = await withEditor();
  await run(NEW_DECK, page("市场"), page("计划"));
  const [path = ""] = (await delivered())[0]?.paths ?? [];
  const surfaceId = basename(path);
  const textsAt = (id: string) => server.workspace.readSearchableTexts(server.editors.get(id)?.sourceAccessToken ?? "");
  const correct = async (id: string, from: string, text: string) => {
    const place = textsAt(id).find(({ paragraphs }) => paragraphs.flat().join("") === from)?.address;
    const target = { slide: place?.slideIndex, el: place?.sourceId };
    await asPerson(id).edit({ op: "setText", target, paragraphs: [{ runs: [{ text }] }] });
  };
  const says = (id: string) => textsAt(id).map(({ paragraphs }) => paragraphs.flat().join(""));
  const open: Call = ["open_pptx", { workingPath: path.slice(projectPath.length + 1) }];
  const rewrite = (slide: number): Call => [
    "apply_ops",
    { ops: [{ op: "setText", target: { slide, el: "e_2" }, paragraphs: [{ runs: [{ text: "模型的" }] }] }] },
  ];

  await correct(surfaceId, "市场", "华东市场");
  const { sourceAccessToken: token } = server.editors.get(surfaceId)!;
  await server.workspace.save(token);
  await server.workspace.beginCloseAccess(token);
  server.editors.clear();
  await restart();
  const [, first, second] = await runInSteps([open, rewrite(2), rewrite(1)]);
  expect(first).toMatch(/has edited the deck.* page 2: "华东市场"\. Keep/);
  expect(second).toContain('"applied": true');

  await correct(surfaceId, "计划", "下半年计划");
  expect((await runInSteps([open, rewrite(1)]))[1]).toContain('page 3: "下半年计划"');
  expect(says(surfaceId)).toContain("下半年计划");
});

test("several writes in one step don't replace texts of the person that the model hasn't read yet", async () => {
  const { run, asPerson, delivered, projectPath } = await withEditor();
  await run(NEW_DECK, page("市场"), page("计划"));
  const [path = ""] = (await delivered())[0]?.paths ?? [];
  const open: Call = ["open_pptx", { workingPath: path.slice(projectPath.length + 1) }];
  const person = asPerson("新品.pptx");
  const pages = person.pages();
  await person.edit({ op: "setNotes", target: { slide: 1 }, text: "先讲结论" });
  const remove: Call = ["apply_ops", { ops: [{ op: "deleteSlide", target: { slide: 1 } }] }];
  const [, first, second] = await run(open, remove, remove);
  expect([first, second]).toEqual([expect.stringContaining("先讲结论"), expect.stringContaining("read that first")]);

  await person.edit({ op: "setNotes", target: { slide: 1 }, text: "再讲背景" });
  const read: Call = ["read_slide", { slideIndex: 1, detail: "state" }];
  const [, told, third] = await run(open, read, remove);
  expect([told, third]).toEqual([expect.stringContaining("再讲背景"), expect.stringContaining("read that first")]);
  expect(person.pages()).toBe(pages);
});

test("continuous typing of the person doesn't stop an agent, which is notified once", async () => {
  const { runInSteps, run, server, asPerson, delivered, projectPath } = await withEditor();
  await run(NEW_DECK, page("市场"));
  const [path = ""] = (await delivered())[0]?.paths ?? [];
  const open: Call = ["open_pptx", { workingPath: path.slice(projectPath.length + 1) }];
  let typed = "周四";
  vi.spyOn(server.adapter, "takeOverTyping").mockImplementation(async () => {
    typed += "下午";
    await asPerson("新品.pptx").edit({ op: "setNotes", target: { slide: 0 }, text: typed });
  });
  const [, refused, added] = await runInSteps([open, page("计划"), page("计划")]);
  expect(refused).toContain("Nothing was done. The person has edited the deck");
  expect(added).toContain('"applied": true');
});

test.each([
  ["stays", true],
  ["is taken back", false],
])(
  "a run that was interrupted by the program's end and that %s doesn't count as an edit of the person",
  async (_, isKept) => {
    const { runInSteps, client, id, model, run, server, asPerson, delivered, restart, projectPath } =
      await withEditor();
    await run(NEW_DECK, page("市场"));
    const [path = ""] = (await delivered())[0]?.paths ?? [];
    const open: Call = ["open_pptx", { workingPath: path.slice(projectPath.length + 1) }];
    const remove: Call = ["apply_ops", { ops: [{ op: "deleteSlide", target: { slide: 0 } }] }];
    model.script({ toolCalls: [open, page("计划"), remove].map(([name, input]) => ({ name, input })) }, { hold: true });
    const count = model.requests.length;
    await client.send(id, "再加一页");
    await until(() => expect(model.requests).toHaveLength(count + 2));

    if (isKept) {
      vi.spyOn(server.adapter, "rememberTexts").mockImplementationOnce(() => {
        throw new Error("The editor has gone first");
      });
    } else await server.adapter.dispose();
    await restart();
    expect(asPerson(basename(path)).pages()).toBe(2);
    await asPerson(basename(path)).edit({ op: "setNotes", target: { slide: 0 }, text: "先讲结论" });
    const [, refused, added] = await runInSteps([open, page("客户"), page("客户")]);
    const news = "The person has edited the deck since you last looked at it.";
    expect(refused).toMatch(new RegExp(`${news} It now says on page 1: "[^"]*先讲结论"\\. Keep`));
    expect(added).toContain('"applied": true');
  },
);

test("pages that the person has added, moved or deleted are reported once, with number and title, by any next tool", async () => {
  const { run, asPerson, delivered, projectPath } = await withEditor();
  await run(NEW_DECK, page("市场"), page("计划"), page("客户"));
  const [path = ""] = (await delivered())[0]?.paths ?? [];
  const open: Call = ["open_pptx", { workingPath: path.slice(projectPath.length + 1) }];
  const outline: Call = ["get_deck_outline", {}];
  const person = asPerson("新品.pptx");
  await person.edit({ op: "deleteSlide", target: { slide: 1 } });
  await person.edit({ op: "moveSlide", target: { slide: 2 }, to: 1 });
  await person.edit({ op: "addBlankSlide", target: { slide: 0 } });
  const [, first, second] = await run(open, outline, outline);
  expect(first).toContain(
    'They have removed page 2 "市场", added page 2 (no text), moved page 3 "计划" to page 4. The deck has 4 pages now.',
  );
  expect(second).not.toContain("They have");

  await person.edit({ op: "deleteSlide", target: { slide: 2 } });
  expect((await run(open, ["read_slide", { slideIndex: 3 }]))[1]).toMatch(/out of range.* removed page 3 "客户"/s);
  await person.edit({ op: "deleteSlide", target: { slide: 1 } });
  expect((await run(open, page("预算")))[1]).toMatch(/has edited the deck.* removed page 2 \(no text\)/);
});

test("an agent's pages don't count as the person's after undo and redo", async () => {
  const { run, asPerson, delivered, projectPath } = await withEditor();
  await run(NEW_DECK, page("市场"));
  const [path = ""] = (await delivered())[0]?.paths ?? [];
  const open: Call = ["open_pptx", { workingPath: path.slice(projectPath.length + 1) }];
  const person = asPerson("新品.pptx");
  await run(open, page("计划"), page("客户"));
  await person.undo();
  expect((await run(open, ["get_deck_outline", {}]))[1]).toContain('removed page 3 "计划", removed page 4 "客户"');
  await person.redo();
  await person.edit({ op: "setNotes", target: { slide: 3 }, text: "先讲结论" });
  const [, told] = await run(open, page("预算"));
  expect(told).toContain('brought back page 3 "计划", which an agent had made, brought back page 4 "客户"');
  expect(told).toContain('It now says on page 4: "先讲结论". Keep');

  // The person adds a page that gets the position and the id of an undone one.
  await person.undo();
  await person.undo();
  await run(open, ["get_deck_outline", {}]);
  await person.edit({ op: "addBlankSlide", target: { slide: 1 } });
  expect((await run(open, ["get_deck_outline", {}]))[1]).toContain("They have added page 3 (no text).");
});

test("if the person edits during a run, the model is notified and can continue", async () => {
  const { client, id, model, outputs, asPerson } = await withEditor();
  const edited = deferred<void>();
  const calls = (...all: Call[]) => ({ toolCalls: all.map(([name, input]) => ({ name, input })) });
  model.script(
    calls(NEW_DECK, page("市场")),
    { ...calls(["undo", {}], page("计划")), hold: edited.promise },
    { text: "好了。" },
  );
  await client.send(id, "做两页");
  await until(() => expect(model.requests).toHaveLength(2));
  const person = asPerson("新品.pptx");
  await person.edit({ op: "setNotes", target: { slide: 0 }, text: "先讲结论" });
  await person.edit({ op: "deleteSlide", target: { slide: 1 } });
  edited.resolve();
  await until(() => expect(model.requests).toHaveLength(3));
  expect((await outputs()).slice(-2)).toEqual([
    expect.stringMatching(/earlier edits stand.* removed page 2 "市场"\./s),
    expect.stringContaining("The person is editing the deck too"),
  ]);
  expect(person.pages()).toBe(2);
});

test("page numbers refer to the order that the model knows, until it was told of a change", async () => {
  const { client, id, model, outputs, asPerson } = await withEditor();
  const calls = (...all: Call[]) => ({ toolCalls: all.map(([name, input]) => ({ name, input })) });
  const note = (slide: number | string): Call => [
    "apply_ops",
    { ops: [{ op: "setNotes", target: { slide }, text: "" }] },
  ];
  const edited = deferred<void>();
  model.script(
    calls(NEW_DECK, page("市场"), page("计划"), page("客户")),
    {
      ...calls(["read_slide", { slideIndex: 2 }], note(2), ["check_layout", { slideIndex: 1 }], note("s_3")),
      hold: edited.promise,
    },
    calls(note(1)),
    { text: "好了。" },
  );
  await client.send(id, "做三页");
  await until(() => expect(model.requests).toHaveLength(2));
  await asPerson("新品.pptx").edit({ op: "deleteSlide", target: { slide: 1 } });
  edited.resolve();
  const refused = expect.stringMatching(/Nothing was done.* removed page 2 "市场"/);
  const applied = expect.stringContaining('"applied": true');
  expect((await outputs()).slice(4)).toEqual([refused, refused, refused, applied, applied]);
});

test.each(["a stop", "a question"])("after %s in mid-edit the pages stay, and the person can edit", async (event) => {
  const { client, model, id, params, asPerson } = await withEditor();
  const ask = { name: "ask_user_question", input: { questions: [{ header: "", question: "继续吗？", options: [] }] } };
  model.script(
    { toolCalls: [NEW_DECK, page("市场")].map(([name, input]) => ({ name, input })) },
    event === "a question" ? { toolCalls: [ask] } : { hold: true },
  );
  await client.send(id, "做一份演示");
  await until(() => expect(model.requests).toHaveLength(2));
  const person = asPerson("新品.pptx");
  if (event === "a question") {
    await until(async () => expect((await client.call("pendingQuestions", {})).pending).toHaveLength(1));
  } else {
    await expect(person.undo()).rejects.toThrow();
    await client.call("stopTurn", { params });
  }
  expect(person.pages()).toBe(2);
  await person.undo();
  expect(person.pages()).toBe(1);
});

test("a deck that the person closes during the answer can be opened again, and nobody hears of a save that failed", async () => {
  const { client, id, model, close, delivered } = await withEditor();
  const [closed, closedAgain] = [deferred<void>(), deferred<void>()];
  model.script(
    step(NEW_DECK, page("市场")),
    { ...step(page("计划")), hold: closed.promise },
    step(NEW_DECK, page("客户")),
    { text: "好了。" },
  );
  await client.send(id, "做一份演示");
  await until(() => expect(model.requests).toHaveLength(2));
  await close();
  closed.resolve();
  const notices = async () => (await answered(client, id))?.extra?.notices;
  expect(await notices()).toBeUndefined();
  const [told, opened, applied] = model.requests.at(-1)?.toolOutputs.slice(-3) ?? [];
  expect(told).toContain("The person has closed the presentation");
  expect([opened, applied]).toEqual([expect.stringContaining("is open"), expect.stringContaining('"applied": true')]);
  const [event] = await delivered();
  expect(await textOf(event?.paths[0])).toMatch(/客户/);

  model.script(step(["open_pptx", { workingPath: event?.paths[0] ?? "" }], page("计划")), {
    text: "好了。",
    hold: closedAgain.promise,
  });
  await client.send(id, "再加一页");
  await until(() => expect(model.requests).toHaveLength(6));
  await close();
  closedAgain.resolve();
  expect(await notices()).toMatchObject([{ content: expect.stringContaining("在保存前已被关闭") }]);
});

test("a deck that the person has saved and closed is delivered, even if the agent has read it since", async () => {
  const { client, id, model, close, delivered, projectPath } = await withEditor();
  const path = join(projectPath, "output", "新品.pptx");
  const [saved, closed] = [deferred<void>(), deferred<void>()];
  model.script(
    step(NEW_DECK, page("市场")),
    { ...step(["get_deck_outline", {}]), hold: saved.promise },
    { text: "好了。", hold: closed.promise },
  );
  await client.send(id, "做一份演示");
  await until(() => expect(model.requests).toHaveLength(2));
  writeFileSync(path, "as the person has saved it");
  await sleep(50);
  saved.resolve();
  await until(() => expect(model.requests).toHaveLength(3));
  await close();
  closed.resolve();
  expect(await delivered()).toMatchObject([{ paths: [path], metadata: { isQuiet: true } }]);
  expect((await answered(client, id))?.extra?.notices).toBeUndefined();
});

test.each(["waits for", "fails with"])(
  "a deck that is closed while its save %s the editor is reported as closed",
  async (moment) => {
    let attempts = 0;
    const { client, id, run, close, delivered } = await withEditor(async () => {
      if (++attempts === 1) throw new SlidesWorkspaceError("WORKSPACE_QUIESCING", "The person is being asked");
      await close();
      if (moment === "fails with") throw new Error("The page has gone");
    });
    await run(NEW_DECK, page("市场"));
    expect((await answered(client, id))?.extra?.notices).toMatchObject([
      { content: expect.stringContaining("在保存前已被关闭") },
    ]);
    expect(await delivered()).toEqual([]);
  },
);

test("an answer that ends while the person is asked about closing its deck waits for their decision", async () => {
  const { client, id, model, server, delivered } = await withEditor();
  const closing = deferred<void>();
  model.script(step(NEW_DECK, page("市场")), { ...step(page("计划")), hold: closing.promise }, { text: "好了。" });
  await client.send(id, "做一份演示");
  await until(() => expect(model.requests).toHaveLength(2));
  const { workspace } = server;
  const { handle } = await workspace.beginQuiesce();
  closing.resolve();
  const status = await workspace.continueQuiesce(handle, { kind: "wait", timeoutMs: 60_000 });
  expect(status).toMatchObject({ status: "decision-required" });
  await until(() => expect(model.requests).toHaveLength(3));
  setTimeout(() => workspace.cancelQuiesce(handle), 500);
  const [event] = await delivered();
  expect(await textOf(event?.paths[0])).toMatch(/市场.*计划/s);
  expect(event?.metadata).toMatchObject({ isQuiet: true });
  expect((await answered(client, id))?.extra?.notices).toBeUndefined();
});

test.each(["save", "discard"] as const)(
  "if the deck is closed by a quit, the answer mentions the %s",
  async (decision) => {
    const [closing, saving] = [deferred<void>(), deferred<void>()];
    const { client, id, model, server, delivered } = await withEditor(async () => saving.resolve());
    model.script(step(NEW_DECK, page("市场")), { text: "好了。", hold: closing.promise });
    await client.send(id, "做一份演示");
    await until(() => expect(model.requests).toHaveLength(2));
    const { workspace } = server;
    const { handle } = await workspace.beginQuiesce();
    closing.resolve();
    const status = await workspace.continueQuiesce(handle, { kind: "wait", timeoutMs: 60_000 });
    if (status.status !== "decision-required") throw new Error(`The quit is ${status.status}`);
    // The answer ends while the person reads the question, and the save meets the close.
    await saving.promise;
    await workspace.resolveQuiesce(
      handle,
      status.dirtyDocumentIds.map((documentId) => ({ documentId, decision })),
    );
    await server.close();

    const events = await delivered();
    expect(events).toMatchObject(decision === "save" ? [{ metadata: { isQuiet: true } }] : []);
    expect((await answered(client, id))?.extra?.notices ?? []).toHaveLength(decision === "save" ? 0 : 1);
    model.script({ text: "好。" });
    await client.send(id, "再改一下");
    await answered(client, id);
    expect(JSON.stringify(model.requests.at(-1)).includes("edits of this answer in it are gone")).toBe(
      decision === "discard",
    );
  },
);

test.each([1, 99])("a save that fails %i times is repeated, and a final failure is reported", async (failures) => {
  let left = failures;
  const { client, id, run, delivered, asPerson } = await withEditor(async () => {
    if (left-- > 0) throw new Error("The editor is busy");
  });
  await run(NEW_DECK, page("市场"));
  const notices = (await answered(client, id))?.extra?.notices ?? [];
  expect([(await delivered()).length, notices.length]).toEqual(failures === 1 ? [1, 0] : [0, 1]);
  expect(asPerson("新品.pptx").pages()).toBe(2);
});

test("a deck is saved even if the person types in it without a pause", async () => {
  let type = async () => {};
  const { run, delivered, asPerson } = await withEditor(() => type());
  let typedAt = 0;
  type = async () => {
    if (Date.now() - typedAt < 240) return;
    await asPerson("新品.pptx").edit({ op: "setNotes", target: { slide: 0 }, text: `${Date.now()}` });
    typedAt = Date.now();
  };
  await run(NEW_DECK, page("市场"));
  expect(await delivered()).toHaveLength(1);
});

test("without the editor a turn goes on, and the model hears why it can't open a deck", async () => {
  const { server, run } = await withEditor();
  await server.close();
  expect(await run(NEW_DECK)).toEqual([expect.stringContaining("The slides editor cannot be reached")]);
});
