import { expect, test } from "vitest";
import { deckWithEdges, edgesShown, move } from "../../workspace/testing/edits.ts";
import { moveTo, textBox } from "../testing/decks.ts";
import { agentOn, testServer } from "../testing/test-server.ts";

const DECK = deckWithEdges(10, 20, 30);

test("a write that is repeated with its requestId is applied once, and another write with that id is refused", async () => {
  const { agent, snapshot } = await agentOn(DECK);
  const request = { sourceSlideId: "s_1", requestId: "one" };
  const first = await agent.call("duplicate_slide", request);
  await agent.call("apply_ops", { ops: [moveTo(0, 70)] });
  expect(await agent.call("duplicate_slide", request)).toEqual(first);
  expect(await agent.refusal("duplicate_slide", { ...request, clearText: true })).toContain("(duplicate_slide)");
  expect(edgesShown(snapshot())).toEqual([70, 10, 20, 30]);
});

test("a write is refused when the deck has changed since it was read; one bound to a page, only when that page has", async () => {
  const { agent, workspace, human, snapshot } = await agentOn(DECK);
  const { revision, slideRevision } = (await agent.call("read_slide", { slideId: "s_2" })).meta;
  await workspace.mutate(human, { command: move(0, 99), expectedRevision: revision });

  const write = { ops: [moveTo("s_2", 70)], expectedRevision: revision };
  expect(JSON.parse(await agent.refusal("apply_ops", write))).toMatchObject({
    error: { code: "STALE_REVISION" },
    guidance: expect.stringContaining("NEW requestId"),
  });
  const onPage = { ...write, slideId: "s_2", expectedSlideRevision: slideRevision };
  await agent.call("apply_ops", onPage);
  expect(await agent.refusal("apply_ops", onPage)).toContain("STALE_SLIDE_REVISION");
  expect(await agent.refusal("apply_ops", { slideId: "s_2", ops: [moveTo("s_3", 1)] })).toContain("assigned page only");
  expect(await agent.refusal("read_slide", { slideId: "s_2", slideIndex: 0 })).toContain("does not match");
  expect(await agent.refusal("read_slide", { slideId: "s_9" })).toContain("SLIDE_NOT_FOUND");
  expect(edgesShown(snapshot())).toEqual([99, 70, 30]);
});

test("when a tool fails after its write was committed, the error says that the write was applied", async () => {
  const { agent, workspace, snapshot } = await agentOn(DECK);
  const { querySnapshot } = workspace;
  const unreadableOnceEdited: typeof querySnapshot = (token) => {
    if (workspace.documentMetrics(token).revision > 0) throw new Error("cannot render");
    return querySnapshot(token);
  };
  Object.assign(workspace, { querySnapshot: unreadableOnceEdited });
  const failure = await agent.call("apply_ops", { ops: [moveTo(0, 70)] }).catch(({ message }) => message);
  Object.assign(workspace, { querySnapshot });
  expect(JSON.parse(failure.replace("apply_ops failed: ", ""))).toMatchObject({
    applied: true,
    effect: { status: "committed", revisionAfter: 1 },
    diagnosticsError: { message: "cannot render" },
  });
  expect(edgesShown(snapshot())).toEqual([70, 20, 30]);
});

test("compose_slide fills the page that it has added, also when another write moves that page meanwhile", async () => {
  const server = await testServer({ authMode: "none" });
  const { sourceAccessToken } = await server.show(await server.put("deck.pptx", DECK));
  const agent = await server.connect();
  const { mutateBatch } = server.workspace;
  // Another write is applied between the tool's read and its own write.
  const overtaken: typeof mutateBatch = async (...write) => {
    Object.assign(server.workspace, { mutateBatch });
    await mutateBatch(sourceAccessToken, {
      commands: [{ op: "deleteSlide", target: { slide: 0 } }],
      expectedRevision: 0,
    });
    return mutateBatch(...write);
  };
  Object.assign(server.workspace, { mutateBatch: overtaken });
  const { json } = await agent.call("compose_slide", { insertAfterSlideId: "s_2", ops: [textBox("Mine")] });
  expect(json.slideIndex).toBe(1);
  expect((await agent.call("read_slide", { slideId: json.slideId })).text).toContain("Mine");
});
