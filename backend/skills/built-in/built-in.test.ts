import { join } from "node:path";
import { expect, test } from "vitest";
import { testServer } from "../../../pptx-runtime/mcp/testing/test-server.ts";
import { person } from "../../../pptx-runtime/workspace/testing/edits.ts";
import { xlsxReadToolSchemas } from "../../../shared/workbook/index.ts";
import { BUILT_IN_SKILLS } from "./index.ts";

/** The JSON examples in a file of a skill, which agents are told to use. */
async function samples(name: string, path: string): Promise<unknown[]> {
  const skill = BUILT_IN_SKILLS.find((one) => one.name === name);
  const text = String(await skill?.files.read(path));
  return Array.from(text.matchAll(/```json\n(.*?)```/gs), ([, json = ""]) => JSON.parse(json));
}

/** An agent with a new deck of the usual size. */
async function withNewDeck() {
  const server = await testServer({
    async openPptxCopy(path) {
      const { accessToken, documentId } = await server.workspace.open(person(), { path, fitWidthPx: 960 });
      return { sourceAccessToken: accessToken, documentId, workingPath: path, surface: { surfaceId: path } };
    },
  });
  const agent = await server.connect(await server.lease());
  const workingPath = join(server.workspaceRoot, "output", "new.pptx");
  await agent.call("open_pptx", { workingPath, requestId: "open", createIfMissing: true });
  return agent;
}

test("each page recipe makes a page on which the audit finds nothing", async () => {
  const agent = await withNewDeck();
  const [cover, ...pages] = await samples("pptx-craft", "references/page-recipes.md");
  const answers = [await agent.call("apply_ops", { ops: cover })];
  for (const ops of pages) answers.push(await agent.call("append_slide", { ops }));
  expect(answers.map(({ json }) => json.layoutAudit)).toEqual(answers.map(() => expect.stringContaining("Passed")));
  expect(answers.length).toBeGreaterThan(5);
});

test("the poster fills a page of the size that agents are told to give it", async () => {
  const agent = await withNewDeck();
  await agent.call("apply_ops", { ops: [{ op: "setSlideSize", cx: 960, cy: 1280 }] });
  expect((await agent.call("get_deck_outline", {})).text).toContain("canvas 960×1280px");
  const [ops] = await samples("pptx-craft", "references/posters.md");
  expect((await agent.call("apply_ops", { ops })).json.layoutAudit).toContain("Passed");
});

test("each sheet pattern is a plan that the workbook editor takes", async () => {
  const patterns = await samples("xlsx-craft", "references/sheet-patterns.md");
  expect(patterns.length).toBeGreaterThan(3);
  for (const operations of patterns) {
    const plan = xlsxReadToolSchemas.propose_operations.safeParse({ operations, summary: "Sample" });
    expect(plan.error?.issues).toBeUndefined();
  }
});
