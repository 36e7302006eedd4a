import { readFile } from "node:fs/promises";
import { expect, test } from "vitest";
import { openPptx } from "../../file/index.ts";
import { corpusDecks, newPackageProblems, packageProblems, TINY_PNG } from "../../testing/index.ts";
import { reportDeck, textBox } from "../testing/decks.ts";
import { agentOn, testServer } from "../testing/test-server.ts";
import { buildFromTemplate, editReport } from "../testing/tool-tour.ts";
import { TOOLS } from "./build-server.ts";

test("every tool can be called, and the decks that are saved are valid packages", async () => {
  const pngBase64 = Buffer.from(TINY_PNG).toString("base64");
  const server = await testServer({ snapshotSlide: async () => ({ width: 1280, height: 720, pngBase64 }) });
  const agent = await server.connect(await server.lease());
  const report = await server.put("output/report.pptx", reportDeck());
  await agent.call("open_pptx", { workingPath: report, requestId: "open" });
  await editReport(agent, server.workspaceRoot);

  const builders = [await server.connect(await server.lease()), await server.connect(await server.lease())] as const;
  const built = await buildFromTemplate(builders, server.workspaceRoot);
  const { documentId } = (await agent.call("ping")).meta;
  const next = { workingPath: await server.put("output/next.pptx", reportDeck()), copyRequestId: "copy" };
  await agent.callAtRevision("switch_file", { ...next, requestId: "switch", expectedDocumentId: documentId });

  const offered = (await agent.tools()).map(({ name }) => name);
  expect(offered).toEqual(TOOLS.map(({ name }) => name));
  expect(offered.filter((name) => ![agent, ...builders].some(({ succeeded }) => succeeded.has(name)))).toEqual([]);
  for (const path of [report, ...built]) expect(await packageProblems(await readFile(path))).toEqual([]);
});

const SAMPLE_STEP = 12;

test.each(corpusDecks().filter((_, index) => index % SAMPLE_STEP === 0))(
  "the real deck $name can be read, audited and edited, and is saved without new faults in its package",
  async ({ bytes }) => {
    const opened = await openPptx(bytes).catch(() => undefined);
    if (!opened?.deck.slides.length) return;
    const { agent, saved } = await agentOn(bytes);
    const { slideIds } = (await agent.call("get_deck_outline")).meta;
    for (const slideIndex of slideIds.slice(0, 4).keys()) {
      for (const tool of ["read_slide", "render_slide", "check_layout"]) await agent.call(tool, { slideIndex });
      await agent.call("read_slide", { slideIndex, detail: "state" });
    }
    const { slideIndex } = (await agent.call("append_slide", { ops: [textBox("Added words")] })).json;
    await agent.call("add_table_to_slide", {
      slideIndex,
      headers: ["a", "b"],
      rows: [["1", "2"]],
      region: { x: 0.1, y: 0.5, w: 0.5, h: 0.2 },
    });
    await agent.call("find_replace_display_text", { find: "e", replace: "E" });
    await agent.call("duplicate_slide", { sourceSlideId: slideIds[0] });
    await agent.call("batch_add_label", { slideIndexes: [0], label: "Draft" });
    await agent.call("apply_semantic_theme", { preset: "executive-blue" });
    expect(await newPackageProblems(bytes, await saved())).toEqual([]);
  },
);
