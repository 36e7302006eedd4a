/** Opens a presentation like the workspace, with all files in a single folder. */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { OsDocumentOwnershipGuard, type SaveAsTarget, StableDocumentSource } from "../../../machine/index.ts";
import { compact } from "../../../shared/index.ts";
import { type OpenedPptx, openPptx } from "../../file/index.ts";
import { buildDeck, shapeXml } from "../../testing/index.ts";
import {
  FileWorkspacePersistenceFactory,
  newStateId,
  type PersistenceFactoryOptions,
  type PersistentDocument,
  RecoveryCoordinator,
  type SaveSnapshot,
  type WorkspacePersistenceFactory,
} from "../index.ts";
import { inspectRecoveryGeneration } from "../recovery/store/inspection.ts";

export const RECOVERY_ID = "recovery-test";
export const OWNER = { processId: process.pid, surface: "test" };

export function pathsIn(folder: string) {
  const documents = join(folder, "documents");
  return {
    documents,
    deck: join(documents, "deck.pptx"),
    copy: join(documents, "copy.pptx"),
    locks: join(folder, "locks"),
    recovery: join(folder, "recovery"),
    journal: join(folder, "recovery", RECOVERY_ID, "journal.log"),
  };
}

/** A deck for tests. Its version is the left edge of its shape, which each edit sets to the new revision. */
export function deckOfVersion(version: number): Uint8Array {
  return buildDeck({ slides: [shapeXml({ box: [version, 0, 100, 100], text: "Hello" }), ""] });
}

export function deckVersion({ deck }: OpenedPptx): number | undefined {
  return deck.slides[0]?.elements[0]?.transform.offset.x;
}

export async function versionOnDisk(path: string): Promise<number | undefined> {
  return deckVersion(await openPptx(await readFile(path)));
}

export function recoverIn(folder: string, ownership = guardIn(folder)) {
  const rootDirectory = pathsIn(folder).recovery;
  return new RecoveryCoordinator({ rootDirectory, ownership, owner: OWNER }).recover(RECOVERY_ID);
}

export function guardIn(folder: string): OsDocumentOwnershipGuard {
  return new OsDocumentOwnershipGuard({ lockDirectory: pathsIn(folder).locks });
}

export type TestDocument = Awaited<ReturnType<typeof openTestDocument>>;

export async function openTestDocument(
  folder: string,
  options: Partial<PersistenceFactoryOptions> = {},
  factoryFor = (all: PersistenceFactoryOptions): WorkspacePersistenceFactory =>
    new FileWorkspacePersistenceFactory(all),
) {
  const places = pathsIn(folder);
  await mkdir(places.documents, { recursive: true });
  await writeFile(places.deck, deckOfVersion(0));
  const source = new StableDocumentSource();
  const ownership = guardIn(folder);
  const identity = await source.identify(places.deck);
  const ownershipLease = await ownership.acquire(identity.key, OWNER);
  const { bytes, diskStamp } = await source.readVerified(places.deck, identity);
  const state = { opened: await openPptx(bytes), parsedParts: new Map(), dirty: false };
  const document: PersistentDocument = {
    documentId: "doc:test",
    recoveryId: RECOVERY_ID,
    path: identity.canonicalPath,
    canonicalPathKey: identity.key,
    diskStamp,
    ownershipLease,
    state,
    savedState: state,
    revision: 0,
    stateId: newStateId(0),
    journalSequence: 0,
    persistenceHealth: "healthy",
    undoStack: [],
    redoStack: [],
  };
  let listener: ((step: string) => unknown) | undefined;
  const hooks = { before: async (step: string) => void (await listener?.(step)) };
  const port = await factoryFor({
    rootDirectory: places.recovery,
    legacyRootDirectory: join(folder, "legacy"),
    ownership,
    recoveryHooks: hooks,
    replaceHooks: hooks,
    coordinatorHooks: hooks,
    ...options,
  }).create(document);
  const scan = () => inspectRecoveryGeneration(places.recovery, RECOVERY_ID, { verifyBlobs: true });

  return {
    ...places,
    folder,
    document,
    port,
    ownership,
    scan,
    kinds: async () => (await scan()).records.map(({ kind }) => kind),
    edit: () => edit(document),
    snapshot: () => snapshotOf(document),
    /** Listens to the steps of the store, the file replace and the coordinator alike. */
    onStep(next?: (step: string) => unknown): void {
      listener = next;
    },
    async target(path = places.copy): Promise<SaveAsTarget> {
      const { identity, expectedStamp } = await source.identifySaveTarget(path);
      const targetLease = await ownership.acquire(identity.key, OWNER);
      return compact({ targetPath: identity.canonicalPath, targetKey: identity.key, targetLease, expectedStamp });
    },
  };
}

function snapshotOf({ documentId, revision, stateId, state }: PersistentDocument): SaveSnapshot {
  return { documentId, revision, stateId, state };
}

function edit(document: PersistentDocument): SaveSnapshot {
  const { opened } = document.state;
  const deck = structuredClone(opened.deck);
  const shape = deck.slides[0]?.elements[0];
  if (!shape) throw new Error("The test deck has lost its shape");
  document.revision++;
  shape.transform.offset.x = document.revision;
  shape.dirtyTransform = true;
  document.undoStack.push(document.state);
  document.state = { ...document.state, opened: { ...opened, deck, archive: opened.archive.clone() }, dirty: true };
  document.stateId = newStateId(document.revision);
  return snapshotOf(document);
}
