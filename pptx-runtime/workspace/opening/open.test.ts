import { symlink } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { CodedError } from "../../../shared/index.ts";
import { NodeSlidesRenderResources } from "../../host-services/index.ts";
import { buildDeck, shapeXml } from "../../testing/index.ts";
import { ReadOnlySlidesWorkspace } from "../index.ts";
import { agent, deckWithEdges, edgesShown, FIT_WIDTH, move, person } from "../testing/edits.ts";
import { editing, handleOf, refusal, testHost } from "../testing/test-workspace.ts";

async function closedDeck() {
  const host = testHost();
  const path = await host.put("deck.pptx", deckWithEdges(10));
  const open = (spelling = path) => host.workspace.open(person(), { path: spelling, fitWidthPx: FIT_WIDTH });
  return { ...host, path, open, reads: vi.spyOn(host.source, "readVerified") };
}

test("a file that is opened by two paths at once is read once, and is one document", async () => {
  const { workspace, folder, open, reads } = await closedDeck();
  await symlink(folder, join(folder, "link"), "junction");
  const [first, second] = await Promise.all([open(), open(join(folder, "link", "deck.pptx"))]);
  expect(second.documentId).toBe(first.documentId);
  expect(reads).toHaveBeenCalledOnce();
  expect(workspace.inspect()).toEqual({ documents: 1, actors: 2, views: 0, pending: 0 });
});

test("a file that changes while it is read is read up to three times, for all who open it", async () => {
  const { workspace, open, reads } = await closedDeck();
  const changed = new CodedError("SOURCE_CHANGED", "changed");
  reads.mockRejectedValue(changed);
  await expect(open()).rejects.toThrow("The source kept changing while it was being opened");
  expect(reads).toHaveBeenCalledTimes(3);

  reads.mockReset().mockRejectedValueOnce(changed).mockRejectedValueOnce(changed);
  await Promise.all([open(), open()]);
  expect(workspace.inspect()).toMatchObject({ documents: 1, actors: 2, pending: 0 });
});

test("a file that was parsed in advance is parsed again if it has changed, and for each further open", async () => {
  const { workspace, put, open, path } = await closedDeck();
  await workspace.prepareOpen(path);
  await put("deck.pptx", deckWithEdges(10, 20));
  const { accessToken, slideCount } = await open();
  expect(slideCount).toBe(2);
  await workspace.prepareOpen(path);
  await workspace.mutate(accessToken, { expectedRevision: 0, command: move(0, 11) });
  await workspace.resolveAccessClose(handleOf(await workspace.beginCloseAccess(accessToken)), "discard");

  await workspace.prepareOpen(path);
  const reopened = await open();
  await workspace.mutate(reopened.accessToken, { expectedRevision: 0, command: move(0, 12) });
  await workspace.resolveAccessClose(handleOf(await workspace.beginCloseAccess(reopened.accessToken)), "discard");
  expect(edgesShown(workspace.querySnapshot((await open()).accessToken))).toEqual([10, 20]);
});

test.each([
  { code: "SOURCE_ENCRYPTED", isLasting: true },
  { code: "SOURCE_CHANGED", isLasting: false },
])("parsing ahead reports $code: $isLasting", async ({ code, isLasting }) => {
  const { workspace, path, reads } = await closedDeck();
  reads.mockRejectedValue(new CodedError(code, "refused"));
  const failure = await workspace.prepareOpen(path).catch((error) => error.code);
  expect(failure).toBe(isLasting ? code : undefined);
});

test("parsing a file in advance also reads the fonts of its first slides", async () => {
  const renderResources = new NodeSlidesRenderResources();
  const families: string[] = [];
  vi.spyOn(renderResources, "readFonts").mockImplementation(async (styles) => {
    for (const { fontFamily } of styles) families.push(fontFamily);
  });
  const { workspace, put } = testHost({ renderResources });
  const slideIn = (font: string) =>
    shapeXml({ id: 2, text: "Title" }).replace("<a:r>", `<a:r><a:rPr><a:latin typeface="${font}"/></a:rPr>`);
  await workspace.prepareOpen(await put("deck.pptx", buildDeck({ slides: [slideIn("One"), slideIn("Two")] })));
  await expect.poll(() => families).toEqual(["One", "Two"]);
});

test("a failed open reports its cause, and the file can be opened later", async () => {
  const { workspace, put, open, target, ownership } = await closedDeck();
  const { targetLease } = await target("deck.pptx");
  await expect(open()).rejects.toThrow(/^The presentation could not be opened \(DOCUMENT_OWNED_BY_OTHER_PROCESS: /);
  await ownership.release(targetLease);
  await put("deck.pptx", new Uint8Array([1, 2, 3]));
  await expect(open()).rejects.toMatchObject(refusal("DOCUMENT_OPEN_FAILED"));
  expect(workspace.inspect()).toMatchObject({ documents: 0, pending: 0 });
  await put("deck.pptx", deckWithEdges(10));
  expect(await open()).toMatchObject({ slideCount: 1 });
});

test("an open that is interrupted by a quit releases the file, even if the drive never responds", async () => {
  const { workspace, open, reads } = await closedDeck();
  reads.mockClear().mockReturnValueOnce(new Promise(() => {}));
  const overtaken = open();
  await expect.poll(() => reads).toHaveBeenCalled();
  const status = await workspace.beginQuiesce();
  expect(status).toMatchObject({ status: "blocked", operations: [{ cancellable: false }] });
  await expect(open()).rejects.toThrow("The workspace is quiescing");
  await workspace.cancelQuiesce(status.handle);
  await expect(overtaken).rejects.toThrow("The workspace stopped accepting documents before open completed");
  await open();
});

test("an unfinished close blocks the document for others only for five minutes", async () => {
  const { workspace, token, path, edit } = await editing();
  await edit(move(0, 11));
  const handle = handleOf(await workspace.beginCloseAccess(token));
  await expect(workspace.attachActorToAccess(token, agent())).rejects.toThrow("not accepting another actor");
  const openAfter = (minutes: number) => {
    const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() + minutes * 60_000);
    return workspace.open(person("bob"), { path, fitWidthPx: FIT_WIDTH }).finally(() => clock.mockRestore());
  };
  await expect(openAfter(4)).rejects.toThrow("The document is not accepting new access");
  const { accessToken } = await openAfter(5.1);
  await workspace.mutate(accessToken, { expectedRevision: 1, command: move(0, 12) });
  await expect(workspace.resolveAccessClose(handle, "discard")).rejects.toThrow("Unknown close handle");
});

test("a workspace can't be created with invalid options", () => {
  expect(() => testHost({ maxAiSnapshots: 0 })).toThrow("Invalid PPT memory budget");
  expect(() => testHost({ persistenceFactory: undefined })).toThrow("requires durability or a persistenceFactory");
});

test("the read-only workspace only accepts readers, and one at a time", async () => {
  const { ownership, path } = await closedDeck();
  const workspace = new ReadOnlySlidesWorkspace({ ownership });
  const open = (actor = person("eve", "read")) => workspace.open(actor, { path, fitWidthPx: FIT_WIDTH });
  await expect(open(person())).rejects.toMatchObject(refusal("FEATURE_NOT_AVAILABLE_IN_PHASE1"));
  const { accessToken, documentId } = await open();
  await expect(open()).rejects.toMatchObject(refusal("DOCUMENT_OWNED_BY_OTHER_PROCESS"));
  const answer = await workspace.query(accessToken, { kind: "slide", slideIndex: 0 });
  expect(answer).toMatchObject({ revision: 0, stateId: "read-only", slide: { widthPx: FIT_WIDTH } });
  await expect(workspace.query(accessToken, { kind: "slide", slideIndex: 1 })).rejects.toThrow("does not exist");
  await workspace.beginCloseAccess(accessToken);
  await expect(workspace.beginCloseAccess(accessToken)).rejects.toThrow("no longer active");
  expect(await open()).toMatchObject({ documentId });
});
