/**
 * Tests the whole way of a file: it is opened, edited by a person and an agent, saved, and recovered after a crash.
 * Then the recovered deck is closed.
 */
import { readFile } from "node:fs/promises";
import { expect, test } from "vitest";
import { openPptx, savePptx } from "../file/index.ts";
import { NodeSlidesRenderResources } from "../host-services/index.ts";
import type { OpRecord } from "../ops/index.ts";
import {
  buildDeck,
  comparePackages,
  corpusDecks,
  groupXml,
  NO_DIFFERENCE,
  newPackageProblems,
  shapeXml,
} from "../testing/index.ts";
import type { NativeSlidesWorkspace } from "./index.ts";
import { agent, FIT_WIDTH, person, retype } from "./testing/edits.ts";
import { editing, handleOf, testHost } from "./testing/test-workspace.ts";

const BOX = { x: 914400, y: 914400, cx: 2743200, cy: 914400 };
const renderResources = new NodeSlidesRenderResources();

const built = buildDeck({
  slides: [
    { shapes: [shapeXml({ id: 2, text: "First" }), groupXml([shapeXml({ id: 4 })], { id: 3 })] },
    shapeXml({ text: "Second" }),
  ],
});

test("a built deck can be opened, edited, saved and recovered", () => editSaveAndRecover(built));

test.for(corpusDecks())("$name can be opened, edited, saved and recovered", async ({ bytes }, { skip }) => {
  const opened = await openPptx(bytes).catch(() => undefined);
  if (!opened?.deck.slides.length) skip("damaged on purpose, or without slides");
  await editSaveAndRecover(bytes);
});

/** The visible content, without the ids that change at every opening. */
function contentOf(workspace: NativeSlidesWorkspace, token: string) {
  return workspace.querySnapshot(token).outlineSlides.map(({ elements }, index) => ({
    notes: workspace.querySlideState(token, index).notes,
    elements: elements.map(({ type, box, text }) => ({
      type: type === "text" ? "shape" : type,
      box,
      text: text?.paragraphs.map(({ runs }) => runs.map((run) => run.text).join("")),
    })),
  }));
}

async function editSaveAndRecover(original: Uint8Array): Promise<void> {
  const { workspace, token, path, folder, edit, undo, redo, revision, heard, snapshot, recoverAll } = await editing({
    deck: original,
    renderResources,
  });
  const content = () => contentOf(workspace, token);
  const steps = [content()];
  const commit = async (step: Promise<unknown>) => {
    expect(await step).toMatchObject({ kind: "committed" });
    expect(content()).not.toEqual(steps.at(-1));
    steps.push(content());
  };

  // These edits are made by a person and an agent in turn.
  const paragraphs = [{ runs: [{ text: "By hand" }] }];
  await commit(edit({ op: "addElement", target: { slide: 0 }, kind: "textbox", offset: BOX, paragraphs }));
  const [backmost] = snapshot().outlineSlides[0]!.elements;
  const added = snapshot().slides[0]!.nodes.at(-1)!.durableId!;
  const { accessToken: bot } = await workspace.attachActorToAccess(token, agent());
  const inRun = (command: OpRecord) =>
    workspace.mutateBatch(bot, { runId: "run", expectedRevision: revision, commands: [command] });
  await workspace.beginExclusiveRun(bot, { runId: "run", expectedRevision: revision() });
  await inRun(retype(0, "By the agent", added));
  await commit(
    inRun({ op: "setTransform", target: { slide: 0, el: backmost!.id }, box: { ...backmost!.box, x: 12345 } }),
  );
  await workspace.commitExclusiveRun(bot, "run");
  await commit(edit(retype(0, "By hand again", added)));

  // All steps are undone, and then redone.
  for (const expected of steps.toReversed().slice(1)) expect(await undo().then(content)).toEqual(expected);
  expect(snapshot().dirty).toBe(false);
  for (const expected of steps.slice(1)) expect(await redo().then(content)).toEqual(expected);

  // The save changes the one slide that was edited.
  expect(await workspace.save(bot)).toMatchObject({ dirty: false });
  const saved = await readFile(path);
  const firstSlide = (await openPptx(original)).deck.slides[0]!.path;
  expect(comparePackages(original, saved)).toEqual({ ...NO_DIFFERENCE, changed: [firstSlide] });

  // More work, a checkpoint, and a crash.
  await commit(
    edit({ op: "duplicateSlide", target: { slide: 0 } }, { op: "setNotes", target: { slide: 1 }, text: "Unsaved" }),
  );
  expect(await workspace.checkpointRecovery(token)).toMatchObject({ kind: "checkpointed" });
  const events = await heard();
  expect(events.map(({ eventSequence }) => eventSequence)).toEqual(events.map((_, index) => index + 2));
  expect(events.at(-1)?.revision).toBe(revision());
  const [recovered] = await recoverAll();
  if (recovered?.kind !== "recovered") throw new Error(`Nothing was recovered: ${JSON.stringify(recovered)}`);
  expect([recovered.revision, saved.equals(await readFile(path))]).toEqual([revision(), true]);

  // The next start opens what was recovered, edits it and closes.
  const next = testHost({ renderResources }, folder);
  const recoveredPath = await next.put("recovered.pptx", await savePptx(recovered.opened));
  const { accessToken } = await next.workspace.open(person(), { path: recoveredPath, fitWidthPx: FIT_WIDTH });
  expect(contentOf(next.workspace, accessToken)).toEqual(steps.at(-1));
  await next.workspace.mutate(accessToken, { expectedRevision: 0, command: retype(0, "After the crash", added) });
  await next.workspace.resolveAccessClose(handleOf(await next.workspace.beginCloseAccess(accessToken)), "save");
  expect(next.workspace.inspect()).toEqual({ documents: 0, actors: 0, views: 0, pending: 0 });
  expect(await newPackageProblems(original, await readFile(recoveredPath))).toEqual([]);
  expect(await next.recoverAll()).toContainEqual({ kind: "clean" });
}
