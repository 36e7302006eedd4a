import { link, readFile, symlink } from "node:fs/promises";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { deferred } from "../../../shared/index.ts";
import { deckWithEdges, edgesInFile } from "../../workspace/testing/edits.ts";
import type { SwitchHooks } from "../index.ts";
import { moveTo } from "../testing/decks.ts";
import { AS_BACKEND, agentOn, testServer } from "../testing/test-server.ts";

const DECK = deckWithEdges(10);

test("open_pptx opens only prepared copies inside the lease's folders", async () => {
  const { put, host, workspaceRoot, connect, lease } = await testServer();
  const agent = await connect(await lease());
  const outside = await host.put("elsewhere/deck.pptx", DECK);
  const inOutput = (name: string) => join(workspaceRoot, "output", name);
  await symlink(dirname(outside), inOutput("link.pptx"), "junction");
  await symlink(join(outside, ".."), inOutput("folder"), "junction");
  await link(await host.put("elsewhere/twin.pptx", DECK), inOutput("twin.pptx"));
  const withReceipt = async (name: string, fields: object = {}) => {
    const workingPath = await put(name, DECK);
    const receipt = { schemaVersion: 1, workingPath, sourcePath: outside, requestId: "copy", ...fields };
    await put(`${name}.copy.json`, JSON.stringify(receipt));
    return workingPath;
  };

  const refusals: [string, string, object?][] = [
    ["output/deck.pptx", "must be an absolute PPTX"],
    [outside, "outside the authorized filesystem scope"],
    [inOutput("folder/deck.pptx"), "outside the authorized filesystem scope"],
    [inOutput("folder/new.pptx"), "outside the authorized filesystem scope", { createIfMissing: true }],
    [inOutput("link.pptx"), "independent regular file"],
    [inOutput("twin.pptx"), "independent regular file"],
    [inOutput("missing.pptx"), "ENOENT"],
    [await put("loose.pptx", DECK), "Missing prepare-pptx-copy receipt"],
    [await withReceipt("moved.pptx", { workingPath: outside }), "receipt workingPath is"],
    [await withReceipt("other.pptx", { requestId: "another" }), "requestId 为 `another`"],
  ];
  for (const [workingPath, complaint, more] of refusals) {
    expect(await agent.refusal("open_pptx", { workingPath, requestId: "copy", ...more })).toContain(complaint);
  }
  const { json } = await agent.call("open_pptx", { workingPath: await withReceipt("good.pptx"), requestId: "copy" });
  expect(json).toMatchObject({ status: "ready", revision: 0, reused: false });
});

test("a lease's path policy decides instead of its workspace root where a deck may be", async () => {
  const { host, workspaceRoot, connect, lease } = await testServer();
  const create = (folder: string) => ({ workingPath: join(folder, "new.pptx"), requestId: "r", createIfMissing: true });
  const denying = await connect(await lease({ pathPolicy: { mode: "deny", roots: [workspaceRoot] } }));
  expect(await denying.refusal("open_pptx", create(workspaceRoot))).toContain("(excluding ");
  await denying.call("open_pptx", create(host.folder));
  const allowing = await connect(await lease({ pathPolicy: { mode: "allow", roots: [join(workspaceRoot, "out")] } }));
  expect(await allowing.refusal("open_pptx", create(join(workspaceRoot, "output")))).toContain("outside");
});

test("open_pptx creates a missing deck once, and opens another on the same lease only after that is closed", async () => {
  const { workspaceRoot, connect, lease, workspace, editors, put } = await testServer();
  const agent = await connect(await lease());
  const request = {
    workingPath: join(workspaceRoot, "new.pptx"),
    requestId: "a",
    createIfMissing: true,
    slideCount: 3,
  };
  await agent.call("open_pptx", request);
  expect((await agent.call("get_deck_outline")).meta.slideIds).toHaveLength(3);
  expect((await agent.call("open_pptx", request)).json.reused).toBe(true);
  const another = { workingPath: await put("output/b.pptx", DECK), requestId: "a" };
  expect(await agent.refusal("open_pptx", another)).toContain("already opened another copy");

  await workspace.beginCloseAccess(editors.get(request.workingPath)?.sourceAccessToken ?? "");
  expect(await agent.refusal("ping")).toContain("PPTX_DOCUMENT_CLOSED");
  await agent.call("open_pptx", another);
});

test("when the editor fails after open_pptx has created a deck, repeating the request opens that deck", async () => {
  let isFailing = true;
  const server = await testServer({
    async openPptxCopy(path) {
      if (isFailing) throw new Error("the editor failed");
      return server.show(path);
    },
  });
  const agent = await server.connect(await server.lease());
  const request = { workingPath: join(server.workspaceRoot, "new.pptx"), requestId: "a", createIfMissing: true };
  expect(await agent.refusal("open_pptx", request)).toContain("the editor failed");
  isFailing = false;
  expect(await agent.refusal("open_pptx", { ...request, requestId: "b" })).toContain("Missing prepare-pptx-copy");
  await agent.call("open_pptx", request);
});

test("a tool call is refused while another session of the same lease runs one", async () => {
  const [reached, released] = [deferred(), deferred()];
  const beforeSave = () => {
    reached.resolve();
    return released.promise;
  };
  const { agent, connect, token } = await agentOn(DECK, { adapterOptions: { beforeSave } });
  const saving = agent.callAtRevision("save_pptx");
  await reached.promise;
  expect(await (await connect(token)).refusal("ping")).toContain("INVOCATION_BUSY");
  released.resolve();
  await saving;
});

test.each([
  { whose: "a conversation's agent", fields: { threadId: "t" }, edges: [70] },
  { whose: "another agent", fields: {}, edges: [10] },
])("after a backend restart, the unfinished run of $whose leaves the shape at $edges", async ({ fields, edges }) => {
  const { connect, lease, post, path, human, workspace } = await agentOn(DECK, { onTaskUsage: () => {} });
  const report = (generation: string) =>
    post("/task-usage", AS_BACKEND, { generation, revision: 1, ready: true, owners: [] });
  await report("first");
  const agent = await connect(await lease(fields));
  await agent.call("open_pptx", { workingPath: path, requestId: "again" });
  await agent.callAtRevision("begin_ai_run");
  await agent.call("apply_ops", { ops: [moveTo(0, 70)] });
  await report("second");
  await workspace.save(human);
  expect(await edgesInFile(await readFile(path))).toEqual(edges);
});

test("switch_file saves the old deck, and later calls must name the new document", async () => {
  const { agent, put, path } = await agentOn(DECK);
  const { meta } = await agent.call("apply_ops", { ops: [moveTo(0, 70)] });
  const request = {
    workingPath: await put("output/next.pptx", DECK),
    copyRequestId: "copy",
    requestId: "switch",
    expectedDocumentId: meta.documentId,
    expectedRevision: meta.revision,
  };
  expect(await agent.refusal("switch_file", { ...request, expectedRevision: 0 })).toContain("revision changed");
  expect(await edgesInFile(await readFile(path))).toEqual([10]);

  const { json } = await agent.call("switch_file", request);
  expect(await edgesInFile(await readFile(path))).toEqual([70]);
  expect((await agent.call("switch_file", request)).json).toEqual({ ...json, reused: true });
  expect(await agent.refusal("switch_file", { ...request, workingPath: path })).toContain("different target");
  expect(await agent.refusal("get_deck_outline")).toContain("DOCUMENT_BINDING_REQUIRED");
  expect(await agent.refusal("get_deck_outline", { expectedDocumentId: meta.documentId })).toContain("BINDING_CHANGED");
  await agent.call("get_deck_outline", { expectedDocumentId: json.documentId });
});

test("a switch_file that fails before its commit keeps the old deck; after one that fails later, it must be repeated", async () => {
  let failing: (hooks: SwitchHooks) => void = () => {};
  const server = await agentOn(DECK, {
    async switchPptxCopy(_, { resume }, hooks) {
      if (resume) return next;
      await hooks.prepare(next);
      failing(hooks);
      throw new Error("the editor failed");
    },
  });
  const { agent } = server;
  const next = await server.show(await server.put("output/next.pptx", DECK));
  const { documentId } = (await agent.call("apply_ops", { ops: [moveTo(0, 70)] })).meta;
  const request = {
    workingPath: next.workingPath,
    copyRequestId: "copy",
    requestId: "switch",
    expectedDocumentId: documentId,
    expectedRevision: 1,
  };
  expect(await agent.refusal("switch_file", request)).toContain("the editor failed");
  expect((await agent.call("ping")).meta.documentId).toBe(documentId);

  failing = (hooks) => {
    hooks.enterCommit();
    hooks.commit();
  };
  expect((await agent.call("switch_file", request)).json.status).toBe("bound");
  const onNext = { expectedDocumentId: next.documentId };
  expect(await agent.refusal("get_deck_outline", onNext)).toContain("PPT_SWITCH_PENDING");
  expect((await agent.call("switch_file", request)).json).not.toHaveProperty("displayError");
  await agent.call("get_deck_outline", onNext);
});
