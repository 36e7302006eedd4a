import { readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { describe, expect, it } from "vitest";
import { captureDiskStamp, FileReplaceGuard, sha256 } from "../../../machine/index.ts";
import { comparePackages, NO_DIFFERENCE } from "../../testing/index.ts";
import { scratchFolder } from "../../testing/scratch.ts";
import { SaveQueue, scanRecoveryDowngradeCandidates } from "../index.ts";
import { FileRecoveryStore } from "../recovery/store/store.ts";
import { readyToSave, SAVE_KINDS, stepsOf } from "../testing/stepped-save.ts";
import {
  deckOfVersion,
  deckVersion,
  openTestDocument,
  RECOVERY_ID,
  recoverIn,
  type TestDocument,
  versionOnDisk,
} from "../testing/test-document.ts";
import { DocumentPersistenceCoordinator } from "./coordinator.ts";

const open = () => openTestDocument(scratchFolder());
const heldLocks = async ({ locks }: TestDocument) => (await readdir(locks)).filter((name) => name.endsWith(".lock"));

function diskFull(): never {
  throw Object.assign(new Error("no space left on device"), { code: "ENOSPC" });
}

describe("save", () => {
  it("writes the edited slide alone, journals it and publishes the saved state", async () => {
    const test = await open();
    const before = await readFile(test.deck);
    const snapshot = test.edit();
    const deckBefore = structuredClone(snapshot.state.opened.deck);
    await test.port.checkpoint(snapshot);
    const result = await test.port.save(snapshot);

    const bytes = await readFile(test.deck);
    const diskStamp = await captureDiskStamp(test.deck);
    expect(result).toMatchObject({ sourceRevision: 1, outputHash: sha256(bytes), diskStamp, recovered: false });
    expect(comparePackages(before, bytes)).toEqual({ ...NO_DIFFERENCE, changed: ["ppt/slides/slide1.xml"] });
    expect(await test.kinds()).toEqual(["checkpoint", "save-intent", "save-prepared", "save-committed"]);
    expect(test.document).toMatchObject({ diskStamp, revision: 1, journalSequence: 4, state: { dirty: false } });
    expect(snapshot.state.opened.deck).toEqual(deckBefore);
    expect(snapshot.state.opened.archive.readText("ppt/slides/slide1.xml")).toContain('x="0"');
  });

  it("keeps edits that were made meanwhile, unsaved", async () => {
    const test = await open();
    test.onStep((step) => step === "temp-write" && test.edit());
    await test.port.save(test.edit());
    const { state, savedState } = test.document;
    expect([await versionOnDisk(test.deck), deckVersion(savedState.opened), deckVersion(state.opened)]).toEqual([
      1, 1, 2,
    ]);
    expect(state.dirty).toBe(true);
  });

  it("replaces a file that another program rewrote", async () => {
    const test = await open();
    await writeFile(test.deck, deckOfVersion(9));
    await test.port.save(test.edit());
    expect(await versionOnDisk(test.deck)).toBe(1);
  });

  it.each(["after-save-intent", "before-second-check"])("reports a file that vanished at %s", async (moment) => {
    const test = await open();
    test.onStep((step) => step === moment && rm(test.deck));
    await expect(test.port.save(test.edit())).rejects.toMatchObject({
      code: "EXTERNAL_MODIFICATION",
      message: "The source was modified by another program",
    });
    expect((await test.scan()).records.at(-1)).toMatchObject({ reason: "The source disappeared before replacement" });
    expect(test.document).toMatchObject({ persistenceHealth: "healthy", state: { dirty: true } });
    expect(await readdir(test.documents)).toEqual([]);

    test.onStep();
    await test.port.saveAs(await test.target(), test.snapshot());
    expect(await versionOnDisk(test.copy)).toBe(1);
  });

  it("quarantines a document whose replaced file cannot be confirmed, and still checkpoints it", async () => {
    const test = await open();
    test.onStep((step) => step === "after-replace" && writeFile(test.deck, "other").then(diskFull));
    await expect(test.port.save(test.edit())).rejects.toMatchObject({
      code: "PERSISTENCE_COMMIT_UNCERTAIN",
      cause: { message: "The target does not match the prepared output" },
    });
    const { port, snapshot } = test;
    const refusal = { code: "PERSISTENCE_QUARANTINED", message: "Persistence is quarantined" };
    const saveAs = async () => port.saveAs(await test.target(), snapshot());
    for (const refused of [() => port.save(snapshot()), saveAs, port.discard, port.writeCleanClose]) {
      await expect(refused()).rejects.toMatchObject(refusal);
    }
    expect(await heldLocks(test)).toHaveLength(1);
    expect(await port.checkpoint(snapshot())).toEqual({ kind: "checkpointed", journalSequence: 3 });
  });

  it("writes nothing for a foreign or unserialisable snapshot, or beside another save", async () => {
    const test = await open();
    const snapshot = test.edit();
    await expect(test.port.save({ ...snapshot, documentId: "doc:other" })).rejects.toThrow(
      "belongs to another document",
    );
    const broken = test.edit();
    Object.assign(broken.state.opened.deck.slides[0]!.elements[0]!, { anchor: null });
    await expect(test.port.save(broken)).rejects.toMatchObject({ code: "SERIALIZATION_FAILED" });
    expect(await test.kinds()).toEqual([]);

    const recovery = new FileRecoveryStore(test.recovery, RECOVERY_ID);
    await recovery.initialize({ binding: { kind: "untitled" } });
    const services = { recovery, replaceGuard: new FileReplaceGuard(), ownership: test.ownership };
    const coordinator = new DocumentPersistenceCoordinator(services);
    const first = coordinator.save(test.document, snapshot);
    await expect(coordinator.save(test.document, snapshot)).rejects.toThrow("A save operation is active");
    await first;
  });
});

it.each(SAVE_KINDS)("%s fails safely on a disk full before the rename, and succeeds on one after it", async (kind) => {
  const steps = await stepsOf(scratchFolder(), kind);
  const failures = steps.map(async (name, index) => {
    const where = `step ${index}, ${name}`;
    const test = await readyToSave(scratchFolder(), kind);
    let reached = 0;
    test.onStep(() => reached++ === index && diskFull());
    const outcome = await test.save().catch((error) => error);
    const kinds = await test.kinds();

    if (index <= steps.indexOf("before-rename")) {
      expect(outcome.message, where).toBe(kind === "save" ? "Save failed safely" : "Save As failed safely");
      expect(kinds.at(-1), where).toBe("save-aborted");
      expect(test.document, where).toMatchObject({ path: test.deck, state: { dirty: true } });
      expect(await versionOnDisk(test.deck), where).toBe(0);
    } else {
      const recovered = index < steps.indexOf("after-save-committed");
      expect(outcome.recovered, where).toBe(recovered);
      const commit = recovered ? "save-recovered-commit" : "save-committed";
      const ending = kind === "save" ? [commit] : [commit, "path-rekey-committed"];
      expect(kinds.slice(kinds.indexOf("save-prepared") + 1), where).toEqual(ending);
      expect(test.document.path, where).toBe(kind === "save" ? test.deck : test.copy);
      expect(await versionOnDisk(test.document.path), where).toBe(2);
    }
    const { manifest } = await test.scan();
    expect(manifest.pendingRekey, where).toBeUndefined();
    expect(manifest.binding, where).toEqual({ kind: "bound", canonicalPathKey: test.document.canonicalPathKey });
    expect(await heldLocks(test), where).toEqual([`${test.document.ownershipLease.key}.lock`]);
    expect((await readdir(test.documents)).join(), where).not.toContain(".saving");
    expect(test.document.persistenceHealth, where).toBe("healthy");
  });
  await Promise.all(failures);
});

it.each([
  ["save", "temp-write", "PERSISTENCE_QUARANTINED"],
  ["save", "after-replace", "PERSISTENCE_COMMIT_UNCERTAIN"],
  ["save-as-new", "temp-write", "PERSISTENCE_COMMIT_UNCERTAIN"],
  ["save-as-new", "after-manifest-switch", "PERSISTENCE_COMMIT_UNCERTAIN"],
])("%s on a disk that stays full from %s on quarantines the document, and loses nothing", async (kind, from, code) => {
  const test = await readyToSave(scratchFolder(), kind);
  test.onStep((step) => {
    if (step !== from) return;
    test.onStep(diskFull);
    diskFull();
  });
  await expect(test.save()).rejects.toMatchObject({ code });
  expect(test.document).toMatchObject({ persistenceHealth: "quarantined", path: test.deck, state: { dirty: true } });
  expect(await heldLocks(test)).toHaveLength(kind === "save" ? 1 : 2);
  await test.ownership.dispose();
  expect(await recoverIn(test.folder)).toMatchObject({ kind: "recovered", revision: 2 });
});

describe("Save As", () => {
  it("moves the document, and lists its moves", async () => {
    const test = await open();
    const oldKey = test.document.canonicalPathKey;
    const target = await test.target();
    const first = await test.port.saveAs(target, test.edit());
    expect(first.pathBinding).toMatchObject({ recoveryId: RECOVERY_ID, oldKey, newKey: target.targetKey });
    const second = await test.port.saveAs(await test.target(test.deck), test.edit());
    expect(await test.port.listPathBindingCommits()).toEqual([first.pathBinding, second.pathBinding]);
    expect([await versionOnDisk(test.copy), await versionOnDisk(test.deck)]).toEqual([1, 2]);
  });

  it.each(["save-as-new", "save-as-over"])(
    "%s doesn't replace a file that was written after it was chosen",
    async (kind) => {
      const test = await readyToSave(scratchFolder(), kind);
      await writeFile(test.copy, "theirs");
      await expect(test.save()).rejects.toMatchObject({
        message: "Save As failed safely",
        cause: { code: "EXTERNAL_MODIFICATION" },
      });
      expect(await readFile(test.copy, "utf8")).toBe("theirs");
      expect((await test.kinds()).slice(-2)).toEqual(["path-rekey-aborted", "save-aborted"]);
    },
  );

  it("releases the target when the queue refuses it", async () => {
    const saveQueue = new SaveQueue({ maxActiveOperations: 0, maxPendingBytesPerSession: 10 });
    const test = await openTestDocument(scratchFolder(), { saveQueue });
    const refused = test.port.saveAs(await test.target(), test.edit());
    await expect(refused).rejects.toMatchObject({ code: "SAVE_QUEUE_SESSION_BUDGET" });
    expect(await heldLocks(test)).toHaveLength(1);
  });
});

it("stops a checkpoint as soon as there is a newer version of the document", async () => {
  const test = await open();
  const superseded = { kind: "superseded" };
  expect(await test.port.checkpoint(test.snapshot())).toEqual(superseded);
  const serializing = test.port.checkpoint(test.edit());
  test.edit();
  expect(await serializing).toEqual(superseded);
  expect(await readdir(join(test.recovery, RECOVERY_ID, "blobs"))).toEqual([]);

  for (const [moment, kinds] of [
    ["blob-rename", []],
    ["journal-fsync", ["checkpoint"]],
  ]) {
    test.onStep((step) => step === moment && test.edit());
    expect(await test.port.checkpoint(test.snapshot())).toEqual(superseded);
    expect(await test.kinds()).toEqual(kinds);
  }
});

it("discards edits that never reached a checkpoint, and later work is still recoverable", async () => {
  const test = await open();
  test.edit();
  test.edit();
  expect(await test.port.discard()).toEqual({ revisionBefore: 2, revisionAfter: 3, stateId: test.document.stateId });
  expect(test.document).toMatchObject({ revision: 3, undoStack: [], state: { dirty: false } });
  expect(deckVersion(test.document.state.opened)).toBe(0);
  expect(await scanRecoveryDowngradeCandidates(test.recovery)).toMatchObject([{ classification: "clean-compatible" }]);

  await test.port.checkpoint(test.edit());
  await test.ownership.dispose();
  expect(await recoverIn(test.folder)).toMatchObject({ kind: "recovered", revision: 4 });
});

it("marks only a document without unsaved changes as closed cleanly", async () => {
  const test = await open();
  const snapshot = test.edit();
  await expect(test.port.writeCleanClose()).rejects.toThrow("Dirty recovery cannot be marked clean");
  await test.port.save(snapshot);
  await test.port.writeCleanClose();
  expect(await test.kinds()).toEqual(["save-intent", "save-prepared", "save-committed", "clean-close"]);
  expect(await recoverIn(test.folder)).toEqual({ kind: "clean" });
});

it.each(["checkpoint", "save"] as const)(
  "a document that was marked as closed can be recovered after another %s",
  async (operation) => {
    const test = await open();
    await test.port.writeCleanClose();
    test.onStep((step) => step === "temp-write" && diskFull());
    await test.port[operation](test.edit()).catch(() => {});
    await test.ownership.dispose();
    expect(await recoverIn(test.folder)).toMatchObject({ kind: "recovered", revision: 1 });
  },
);
