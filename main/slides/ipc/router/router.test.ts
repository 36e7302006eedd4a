import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { frameAt, testView } from "../../../../bridges/slides/testing/test-view.ts";
import {
  SLIDES_CONTROL_CHANNELS as CONTROL,
  channelOf,
  type SlidesIpcResult,
  type SlidesMethod,
} from "../../../../pptx-runtime/contract/index.ts";
import { buildDeck, shapeXml } from "../../../../pptx-runtime/testing/index.ts";
import { person } from "../../../../pptx-runtime/workspace/testing/edits.ts";
import { MIB } from "../../../../shared/index.ts";
import { newPathGrant } from "../index.ts";

/** Sends messages to the router like a bridge script, or like one that was manipulated. */
async function rawView(options?: Parameters<typeof testView>[0]) {
  const view = await testView(options);
  const { documentId, bindingGeneration, stateId } = view.binding();
  const identity = { documentId, bindingGeneration };
  const { contractHash, viewEpoch } = view.stamp;
  const send = (channel: string, payload: unknown, sender = view.sender) =>
    view.router.invoke(channel, sender, payload);
  const call = (method: SlidesMethod, args: unknown[], fields?: object) =>
    send(channelOf(method), {
      contractHash,
      viewEpoch,
      requestId: `request:${randomUUID()}`,
      ...identity,
      args,
      ...fields,
    });
  const precondition = { kind: "revision", revision: 0, stateId };
  const meta = () => ({ clientMutationId: `mutation:${randomUUID()}`, clientSequence: 1, ...identity, precondition });
  return { ...view, identity, send, call, meta };
}

function codeOf(result: SlidesIpcResult): unknown {
  return result.ok ? Object(result.value).code : result.error.code;
}

const nested = (depth: number): unknown => (depth === 0 ? 1 : [nested(depth - 1)]);

test("malformed, oversized, outdated and foreign requests fail with their codes and change nothing", async () => {
  const { send, call, identity, sender, binding, meta } = await rawView();
  const status = { kind: "document-status", ...identity };
  const mutation = { expectedRevision: 0 };
  const cases: [string, Promise<SlidesIpcResult>][] = [
    ["IPC_CHANNEL_REJECTED", send("slides:native:format-disk", {})],
    ["IPC_PAYLOAD_INVALID", send(CONTROL.query, undefined)],
    ["IPC_PAYLOAD_INVALID", send(CONTROL.query, { ...status, extra: 1 })],
    ["IPC_PAYLOAD_INVALID", send(CONTROL.updateView, { ...identity, zoom: 17 })],
    ["IPC_PAYLOAD_INVALID", call("getNotes", ["x".repeat(1_000_001)])],
    ["IPC_PAYLOAD_INVALID", call("getNotes", [Number.NaN])],
    ["IPC_PAYLOAD_INVALID", call("getNotes", [nested(15)])],
    ["IPC_SCHEMA_INVALID", call("getNotes", [nested(14)])],
    ["PAYLOAD_REQUIRES_STREAMING", call("addImageBytes", ["x".repeat(16 * MIB)], mutation)],
    ["IPC_PAYLOAD_INVALID", call("aiStream", [{}])],
    [
      "IPC_SCHEMA_INVALID",
      call("aiStream", Array(3).fill("x".repeat(7 * MIB)), { resourceRevisions: { aiSettings: 0 } }),
    ],
    ["IPC_SENDER_REJECTED", send(CONTROL.query, status, { ...sender, webContentsId: 8 })],
    ["IPC_SENDER_REJECTED", send(CONTROL.query, status, { ...sender, frameUrl: "https://example.com/" })],
    ["IPC_PATH_GRANT_REJECTED", send(CONTROL.open, { pathGrant: "grant:again", fitWidthPx: 960 })],
    ["STALE_REVISION", send(CONTROL.query, { ...status, bindingGeneration: 2 })],
    ["STALE_REVISION", call("deleteSlide", [0], { ...mutation, documentId: "doc:other" })],
    ["STALE_REVISION", send(channelOf("undo"), { op: {}, meta: { ...meta(), bindingGeneration: 2 } })],
    ["SLIDE_NOT_FOUND", send(CONTROL.query, { ...identity, kind: "slide", slideIndex: 3 })],
    ["IPC_CONTRACT_MISMATCH", call("deleteSlide", [0], { ...mutation, viewEpoch: `view-epoch:${"a".repeat(32)}` })],
    ["IPC_SCHEMA_INVALID", call("deleteSlide", [0])],
    ["IPC_SCHEMA_INVALID", call("isDirty", [], mutation)],
    ["IPC_SCHEMA_INVALID", call("setAutoSavePref", [true])],
    ["REVISION_CONFLICT", call("deleteSlide", [0], { expectedRevision: 1 })],
  ];
  expect(await Promise.all(cases.map(([, answer]) => answer.then(codeOf)))).toEqual(cases.map(([code]) => code));
  expect(binding().revision).toBe(0);
});

test("a page that starts gets the present document", async () => {
  const { call, platform } = await rawView();
  await call("deleteSlide", [0], { expectedRevision: 0 });
  platform.invoke.mockResolvedValue({ handled: true, value: null });
  const answers = [await call("consumePendingOpen", [960], { expectedRevision: 0 })];
  answers.push(await call("newBlank", [960], { expectedRevision: 0 }));
  expect(answers.map(codeOf)).toEqual([undefined, "REVISION_CONFLICT"]);
});

test("an audience can read fonts and media, but can't edit", async () => {
  const { send, call, identity, platform } = await rawView({ role: "audience", resume: true });
  platform.invoke.mockResolvedValue({ handled: true, value: [] });
  const answers = await Promise.all([
    call("privateFontFaces", []),
    call("getMediaData", [0, "e_2"]),
    call("getNotes", [0]),
    call("deleteSlide", [0], { expectedRevision: 1 }),
    send(CONTROL.beginClose, { ...identity, reason: "window-closed" }),
  ]);
  expect(answers.map(codeOf)).toEqual([undefined, undefined, ...Array(3).fill("IPC_PERMISSION_DENIED")]);
});

test("an actor without the permission to write or save can't do either", async () => {
  const { send, call, entry, meta } = await rawView();
  Object.assign(entry, { actor: person("ada", "read") });
  const answers = [call("save", []), call("deleteSlide", [0], { expectedRevision: 0 })];
  answers.push(send(channelOf("editTransform"), { op: frameAt(0, 41), meta: meta() }));
  expect((await Promise.all(answers)).map(codeOf)).toEqual(Array(3).fill("IPC_PERMISSION_DENIED"));
});

describe("a repeat", () => {
  test("of a public mutation gets the first answer, and a different one with the same id is refused", async () => {
    const { call, inDocument } = await rawView();
    const fields = { requestId: `request:${randomUUID()}`, expectedRevision: 0 };
    const [first, second] = await Promise.all([call("deleteSlide", [0], fields), call("deleteSlide", [0], fields)]);
    expect(first).toMatchObject({ value: { mutationReceipt: `receipt:${fields.requestId.slice(8)}:1:1` } });
    expect(second).toEqual(first);
    expect(codeOf(await call("deleteSlide", [1], fields))).toBe("REQUEST_ID_REUSE_MISMATCH");
    expect(inDocument()).toEqual([20, 30]);
  });

  test("of a mutation with a large answer is only told that it was committed", async () => {
    const { call } = await rawView({ deck: buildDeck({ slides: [shapeXml({ text: "word\n".repeat(900) })] }) });
    const fields = { requestId: `request:${randomUUID()}`, expectedRevision: 0 };
    const hide = [{ slideIndex: 0, hidden: true }];
    expect(await call("setSlideHidden", hide, fields)).toMatchObject({ value: { kind: "ok" } });
    expect(await call("setSlideHidden", hide, fields)).toMatchObject({
      value: { code: "MUTATION_COMMITTED_RESPONSE_UNAVAILABLE", revision: 1, committedReceipt: expect.any(String) },
    });
  });

  test("of a direct edit or a one-way message isn't applied", async () => {
    const { send, call, meta, binding, platform } = await rawView();
    const request = { op: frameAt(0, 41), meta: meta() };
    const edit = (changes?: object) => send(channelOf("editTransform"), { ...request, ...changes });
    expect(await edit()).toEqual(await edit());
    expect(codeOf(await edit({ op: frameAt(0, 42) }))).toBe("MUTATION_ID_REUSE_MISMATCH");
    expect(codeOf(await edit({ meta: meta() }))).toBe("CLIENT_SEQUENCE_STALE");
    expect(binding().revision).toBe(1);

    for (const clientSequence of [2, 2, 1]) await call("setAutoSavePref", [true], { clientSequence });
    expect(platform.invoke).toHaveBeenCalledTimes(1);
  });
});

test("an edit that depends on another one is applied right after it, before other people's edits", async () => {
  const { send, meta, editElsewhere, inDocument } = await rawView();
  const first = meta();
  const precondition = { kind: "after", clientMutationId: first.clientMutationId };
  const edit = (x: number, meta: object) => send(channelOf("editTransform"), { op: frameAt(0, x), meta });
  const answers = [edit(41, first), edit(42, { ...meta(), clientSequence: 2, precondition })];
  await editElsewhere(1, 52);
  expect(await Promise.all(answers)).toMatchObject([{ value: { revisionAfter: 1 } }, { value: { revisionAfter: 2 } }]);
  expect(inDocument()).toEqual([42, 52, 30]);
});

test("the cause of an unexpected failure is only in the log, and a successful commit is never reported as a failure", async () => {
  const { api, platform, diagnostics, editElsewhere } = await rawView();
  platform.invoke.mockRejectedValueOnce(new Error("/home/ada/secret"));
  await expect(api.getTheme()).rejects.toMatchObject({ message: "The Slides public API request failed" });
  expect(diagnostics).toEqual([expect.stringMatching(/^\[slides-router\] .*secret/)]);

  platform.invoke.mockImplementationOnce(() => editElsewhere(0, 41).then(() => Promise.reject(new Error("late"))));
  await expect(api.newBlank(960)).rejects.toMatchObject({
    code: "MUTATION_COMMITTED_RESPONSE_UNAVAILABLE",
    committedReceipt: expect.stringMatching(/:1:1$/),
  });
});

test("a view that has closed its access can send nothing further", async () => {
  const { api } = await rawView();
  await api.editTransform(frameAt(0, 41));
  const asked = await api.beginCloseAccess("window-closed");
  if (!asked.ok || asked.value.status !== "decision-required") throw new Error("No decision was asked for");
  expect(await api.resolveCloseAccess(asked.value.handle, "discard")).toMatchObject({ value: { status: "closed" } });
  await expect(api.isDirty()).rejects.toMatchObject({ code: "IPC_SENDER_REJECTED" });
});

test("a view that is closed while its file is being read has no access, and an expired grant is refused", async () => {
  const { send, registry, entry, sender, workspace, token, folder } = await rawView();
  const open = (webContentsId: number, expiresAt: number) => {
    const pathGrant = { ...newPathGrant(join(folder, "deck.pptx")), expiresAt };
    const { viewEpoch, locationPolicy } = entry;
    registry.register({ webContentsId, viewEpoch, locationPolicy, actor: person("bob"), pathGrant });
    return send(CONTROL.open, { pathGrant: pathGrant.token, fitWidthPx: 960 }, { ...sender, webContentsId });
  };
  const opening = open(8, Number.POSITIVE_INFINITY);
  registry.revoke(8);
  expect(codeOf(await opening)).toBe("IPC_INTERNAL_CONTRACT");
  expect(codeOf(await open(9, Date.now() - 1))).toBe("IPC_PATH_GRANT_REJECTED");
  expect(await workspace.query(token(), { kind: "document-status" })).toMatchObject({ actorCount: 1, viewCount: 1 });
});
