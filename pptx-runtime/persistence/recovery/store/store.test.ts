import { appendFile, readdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it } from "vitest";
import { sha256 } from "../../../../machine/index.ts";
import { scratchFolder } from "../../../testing/scratch.ts";
import { inspectRecoveryGeneration } from "./inspection.ts";
import { generationPaths } from "./layout.ts";
import { FileRecoveryStore, type RecoveryStoreHooks } from "./store.ts";

const binding = { kind: "bound", canonicalPathKey: "dev:1:/deck.pptx" } as const;
const blob = (text: string) => ({ hash: sha256(text), chunks: [Buffer.from(text)] });
const closed = { kind: "clean-close" } as const;

async function newStore(hooks?: RecoveryStoreHooks) {
  const root = scratchFolder();
  const store = new FileRecoveryStore(root, "id", hooks);
  const created = await store.initialize({ binding });
  const reopen = () => store.initialize({ binding: { kind: "untitled" } });
  return { root, store, created, reopen, paths: generationPaths(root, "id") };
}

it.each(["a/b", "x".repeat(129), "", "..", "."])("refuses the recovery id %j", async (id) => {
  expect(() => new FileRecoveryStore("root", id)).toThrow("recoveryId contains unsafe path characters");
  await expect(inspectRecoveryGeneration("root", id)).rejects.toThrow("Unsafe RecoveryId");
});

it("does nothing before it is initialised, and says when it cannot be", async () => {
  const file = join(scratchFolder(), "file");
  await writeFile(file, "");
  const store = new FileRecoveryStore(file, "id");
  await expect(store.initialize({ binding })).rejects.toThrow("The recovery store could not be initialized");
  for (const call of [() => store.scan(), () => store.appendRecord(closed), () => store.persistBlobs([])]) {
    await expect(call()).rejects.toMatchObject({ code: "RECOVERY_STORE_UNAVAILABLE" });
  }
});

it.skipIf(process.platform === "win32")("keeps everything private to the user", async () => {
  const { store, paths } = await newStore();
  await store.persistBlobs([blob("a")]);
  const entries = [paths.directory, paths.blobs, paths.manifest, paths.journal, join(paths.blobs, sha256("a"))];
  const modes = await Promise.all(entries.map(async (path) => (await stat(path)).mode & 0o777));
  expect(modes).toEqual([0o700, 0o700, 0o600, 0o600, 0o600]);
});

it("keeps a manifest that exists, updates it by one generation and refuses an invalid one", async () => {
  const { store, created, reopen, paths } = await newStore();
  expect(await reopen()).toEqual(created);
  await store.updateManifest((manifest) => ({ ...manifest, generation: 9, unknown: "kept" }));
  const updated = await store.updateManifest((manifest) => ({ ...manifest, clean: true }));
  expect(updated).toMatchObject({ generation: 3, createdAt: created.createdAt, unknown: "kept", clean: true });
  await expect(store.updateManifest((manifest) => ({ ...manifest, recoveryId: "other" }))).rejects.toThrow("fields");
  expect(await reopen()).toEqual(updated);

  for (const change of [{ schemaVersion: 2 }, { generation: 0 }, { binding: null }]) {
    await writeFile(paths.manifest, JSON.stringify({ ...created, ...change }));
    await expect(reopen()).rejects.toThrow("Invalid recovery manifest fields");
  }
  await writeFile(paths.manifest, "{");
  await expect(reopen()).rejects.toThrow("The recovery manifest is invalid");
});

it("appends in call order, and gives a failed append's sequence to the next", async () => {
  let flushes = 0;
  const { store } = await newStore({
    async before(step) {
      if (step === "journal-fsync" && ++flushes === 2) throw new Error("EIO");
    },
  });
  const records = [closed, closed, { ...closed, journalSequence: 3 }, JSON.parse('{"kind":"snapshot"}'), closed];
  expect(
    await Promise.all(records.map((record) => store.appendRecord(record).catch((error) => error.message))),
  ).toEqual([
    1,
    "Recovery record 2 could not be made durable",
    "Expected JournalSequence 2, received 3",
    "Unsupported recovery record kind snapshot",
    2,
  ]);
  expect((await store.scan()).records).toHaveLength(2);
});

it("finishes a rollback that failed before it appends again", async () => {
  let failing = true;
  const { store, paths } = await newStore({
    async before(step) {
      if (step !== "journal-fsync" || !failing) return;
      await rename(paths.journal, `${paths.journal}.away`);
      throw new Error("EIO");
    },
  });
  await expect(store.appendRecord(closed)).rejects.toThrow("could not be rolled back safely");
  failing = false;
  await rename(`${paths.journal}.away`, paths.journal);
  expect(await store.appendRecord({ kind: "txn" })).toBe(1);
  expect((await store.scan()).records).toMatchObject([{ kind: "txn" }]);
});

it("an incomplete last record must be repaired before others are appended, and other damage is refused", async () => {
  const { store, reopen, paths } = await newStore();
  await store.appendRecord(closed);
  await appendFile(paths.journal, "stray");
  await reopen();
  await expect(store.appendRecord(closed)).rejects.toThrow("Recovery journal tail must be repaired before appending");
  await store.repairTail(await store.scan());
  expect(await store.appendRecord(closed)).toBe(2);

  await writeFile(paths.journal, (await readFile(paths.journal)).fill(0, 60, 61));
  await expect(reopen()).rejects.toThrow("Recovery journal contains non-repairable checksum damage");
});

it("checks blobs as they are stored and as they are scanned", async () => {
  const { root, store, paths } = await newStore();
  const { hash, chunks } = blob("a");
  for (const claim of [hash.toUpperCase(), sha256("b"), "../x"]) {
    await expect(store.persistBlobs([{ hash: claim, chunks }])).rejects.toMatchObject({
      code: "RECOVERY_BLOB_WRITE_FAILED",
    });
  }
  await expect(store.readBlob("ABC")).rejects.toThrow("Invalid recovery blob hash");
  await store.persistBlobs([blob("a"), blob("a")]);
  await store.appendRecord({ kind: "checkpoint", blobs: [{ hash, size: 1 }] });
  await store.scan({ verifyBlobs: true });

  const corrupt = `Recovery record references missing or corrupt blob ${hash}`;
  await store.appendRecord({ kind: "checkpoint", blobs: [{ hash, size: 2 }] });
  await expect(inspectRecoveryGeneration(root, "id", { verifyBlobs: true })).rejects.toThrow(corrupt);
  await writeFile(join(paths.blobs, hash), "b");
  await expect(store.persistBlobs([blob("a")])).rejects.toThrow(`Existing recovery blob ${hash} is corrupt`);
  await rm(join(paths.blobs, hash));
  await expect(store.scan({ verifyBlobs: true })).rejects.toThrow(corrupt);
  await expect(inspectRecoveryGeneration(root, "id", { verifyBlobs: true })).rejects.toThrow(
    "cannot be inspected safely",
  );
});

it("deletes only the blobs to which nothing refers", async () => {
  const { store, paths } = await newStore();
  await store.persistBlobs(["recorded", "carried over", "orphan"].map(blob));
  await store.appendRecord({ kind: "checkpoint", blobs: [{ hash: sha256("recorded") }] });
  await store.updateManifest((manifest) => ({ ...manifest, checkpoint: { hash: sha256("carried over") } }));
  await writeFile(join(paths.blobs, ".being-written.tmp"), "");
  expect(await store.collectOrphanBlobs()).toEqual({ deleted: [sha256("orphan")] });
  expect(await readdir(paths.blobs)).toHaveLength(3);
});
