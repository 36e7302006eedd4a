/**
 * People and agents edit two files at the same time, at random. After every round, each document, its history, its file
 * and the events of its views are compared with a model that only knows the receipts. `QUORVEL_RANDOM_SEED` changes the
 * random choices (the order also depends on the disk), and `QUORVEL_RANDOM_SECONDS` sets the duration.
 */
import { readFile } from "node:fs/promises";
import { setImmediate as nextTask } from "node:timers/promises";
import { expect, test } from "vitest";
import type { NativeSlidesWorkspace } from "./index.ts";
import type { Edges } from "./testing/document-model.ts";
import { deckWithEdges, edgesInFile, edgesShown } from "./testing/edits.ts";
import { RandomActor, randomNumbers, type Seat, type World } from "./testing/random-actor.ts";
import { testHost } from "./testing/test-workspace.ts";

const SEED = Number(process.env.QUORVEL_RANDOM_SEED ?? 20240);
const SECONDS = Number(process.env.QUORVEL_RANDOM_SECONDS ?? 60);
const NAMES = ["ada", "bob", "cleo", "dan", "agent-1", "agent-2", "agent-3"];
const START: Edges = [10, 20, 30];

test(`many actors at random, from seed ${SEED}`, { timeout: (SECONDS + 60) * 1000 }, async () => {
  console.log(`QUORVEL_RANDOM_SEED=${SEED}`);
  const random = randomNumbers(SEED);
  const { workspace, put } = testHost();
  const paths = await Promise.all(["a.pptx", "b.pptx"].map((name) => put(name, deckWithEdges(...START))));
  const world: World = { workspace, paths, actors: [], openings: new Map(), tally: new Map() };
  world.actors.push(...NAMES.map((name) => new RandomActor(world, name, random(2 ** 32))));
  const contentAtOpen = new Map(paths.map((path) => [path, START]));

  for (const end = Date.now() + SECONDS * 1000; Date.now() < end; ) {
    await Promise.all([...world.actors.map((actor) => actor.act()), random(20) === 0 && almostQuit(workspace)]);
    await nextTask();
    for (const path of paths) await checkFile(world, path, contentAtOpen);
    for (const actor of world.actors) actor.forgetSeatIfGone();
    const seats = world.actors.flatMap(({ seat }) => seat ?? []);
    for (const seat of seats) checkDocument(workspace, seat);
    for (const seat of seats) checkView(workspace, seat);
    const documents = new Set(seats.map(({ documentId }) => documentId)).size;
    const views = seats.filter(({ view }) => view).length;
    expect(workspace.inspect()).toEqual({ documents, actors: seats.length, views, pending: 0 });
  }
  console.log(Object.fromEntries(world.tally));
  expect(world.tally.get("edit")).toBeGreaterThan(0);
  expect(await workspace.beginQuiesce()).not.toMatchObject({ status: "blocked" });
});

async function almostQuit(workspace: NativeSlidesWorkspace): Promise<void> {
  await nextTask();
  const { handle } = await workspace.beginQuiesce();
  await workspace.continueQuiesce(handle, { kind: "wait", timeoutMs: 1 });
  await workspace.cancelQuiesce(handle);
}

/** At each opening, the document has the content that was saved last. */
async function checkFile(
  { workspace, openings }: World,
  path: string,
  contentAtOpen: Map<string, Edges>,
): Promise<void> {
  let expected = contentAtOpen.get(path)!;
  for (const [documentId, model] of openings.get(path) ?? []) {
    model.catchUp(expected);
    expected = model.onDisk;
    if (workspace.documentPath(documentId)) continue;
    if (!model.decision) expect(model.onDisk, "closed without asking").toBe(model.current);
    contentAtOpen.set(path, expected);
    openings.get(path)!.delete(documentId);
  }
  expect(await edgesInFile(await readFile(path))).toEqual(expected);
}

function checkDocument(workspace: NativeSlidesWorkspace, { token, documentId, model }: Seat): void {
  const snapshot = workspace.querySnapshot(token);
  expect(edgesShown(snapshot)).toEqual(model.current);
  expect(snapshot).toMatchObject({ revision: model.revision, dirty: model.current !== model.onDisk });
  const memory = workspace.inspectMemory().find((each) => each.documentId === documentId);
  expect(memory).toMatchObject({ undoCount: model.undoStack.length, redoCount: model.redoStack.length });
}

/** The view's last event is kept, since the next round continues its numbering. */
function checkView(workspace: NativeSlidesWorkspace, { token, view, model }: Seat): void {
  const [first, last] = [view?.events[0], view?.events.at(-1)];
  if (!view || !first || !last) return;
  const { events } = view;
  expect(events.map(({ eventSequence }) => eventSequence)).toEqual(
    events.map((_, index) => first.eventSequence + index),
  );
  for (const [index, event] of events.slice(1).entries()) {
    const advance = event.revision - events[index]!.revision;
    if (event.kind === "document-changed") expect(advance).toBe(1);
    else expect(advance).toBeGreaterThanOrEqual(0);
  }
  const { revision, stateId } = workspace.documentMetrics(token);
  expect(last).toMatchObject({ revision, stateId });
  const history = events.findLast((event) => event.kind === "history-changed")?.payload;
  if (history) expect(history).toEqual({ canUndo: model.undoStack.length > 0, canRedo: model.redoStack.length > 0 });
  events.splice(0, events.length - 1);
}
