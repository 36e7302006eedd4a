import { randomUUID } from "node:crypto";
import { mkdir, readdir, rename, rm, utimes, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { FileReplaceGuard, OsDocumentOwnershipGuard } from "../../machine/index.ts";
import { openPptx } from "../file/index.ts";
import { scratchFolder } from "../testing/scratch.ts";
import { ResilientPersistenceFactory, reviewAbandonedWork } from "./index.ts";
import { deckOfVersion, deckVersion, openTestDocument, RECOVERY_ID, versionOnDisk } from "./testing/test-document.ts";

async function open(prepare?: (folder: string) => Promise<unknown>) {
  const folder = scratchFolder();
  const holds = new OsDocumentOwnershipGuard({ lockDirectory: join(folder, "holds") });
  const generations = { rootDirectory: join(folder, "recovery"), holds };
  const losses: unknown[] = [];
  await prepare?.(folder);
  const onProtectionLost = (cause: unknown) => void losses.push(cause);
  const test = await openTestDocument(
    folder,
    {},
    (options) => new ResilientPersistenceFactory({ ...options, holds, onProtectionLost }),
  );
  const review = async (fate: "keep" | "remove") => {
    const found: unknown[] = [];
    await reviewAbandonedWork(generations, {
      async offer({ bytes }) {
        found.push(deckVersion(await openPptx(bytes)));
        return fate;
      },
      onUnreadable(recoveryId) {
        found.push(recoveryId);
        return "keep";
      },
    });
    return found;
  };
  return { ...test, holds, losses, review };
}

it.each(["journal-append", "blob-temp-write", "temp-fsync", "after-replace"])(
  "saves, moves and closes when the store goes away at %s",
  async (moment) => {
    for (const kind of ["save", "save-as"]) {
      const test = await open();
      test.onStep(async (step) => {
        if (step !== moment) return;
        test.onStep();
        await rename(test.recovery, `${test.recovery}-away`);
      });
      if (kind === "save") await test.port.save(test.edit());
      else await test.port.saveAs(await test.target(), test.edit());
      expect(await versionOnDisk(kind === "save" ? test.deck : test.copy)).toBe(1);
      expect(test.losses).not.toEqual([]);

      await rename(`${test.recovery}-away`, test.recovery);
      expect(await test.port.checkpoint(test.edit())).toMatchObject({ kind: "checkpointed" });
      expect(await test.kinds()).toEqual(["checkpoint"]);
      await test.port.discard();
      await test.port.writeCleanClose();
      expect(await readdir(test.recovery)).toEqual([]);
    }
  },
);

it.each(["save", "save-as"])("completes a %s if the recovery store becomes full at any write", async (kind) => {
  for (let fullFrom = 1, writes = 1; fullFrom <= writes; fullFrom++) {
    const test = await open();
    writes = 0;
    test.onStep((step) => {
      if (!/^(blob|journal|manifest)-/.test(step) || ++writes < fullFrom) return;
      // Errors of writes to an open file have no path.
      throw Object.assign(new Error("no space left on device"), { code: "ENOSPC" });
    });
    if (kind === "save") await test.port.save(test.edit());
    else await test.port.saveAs(await test.target(), test.edit());
    expect(await versionOnDisk(kind === "save" ? test.deck : test.copy)).toBe(1);
    test.edit();
    await test.port.discard();
    await test.port.writeCleanClose();
    expect(await readdir(test.recovery)).toEqual([]);
  }
});

it.each(["save", "save-as"])("the deck can still be edited after a %s on a full disk", async (kind) => {
  const test = await open();
  await test.port.checkpoint(test.edit());
  const write = vi.spyOn(FileReplaceGuard.prototype, "prepareStream");
  onTestFinished(() => write.mockRestore());
  write.mockRejectedValue(new Error("no space left on device"));
  test.onStep((step) => {
    if (/^(blob|journal|manifest)-/.test(step)) throw Object.assign(new Error("no space left"), { code: "ENOSPC" });
  });
  const saving = async () =>
    kind === "save" ? test.port.save(test.edit()) : test.port.saveAs(await test.target(), test.edit());
  for (let tries = 0; tries < 2; tries++) {
    await expect(saving()).rejects.toThrow("no space left");
    expect(test.document.persistenceHealth).toBe("healthy");
  }

  write.mockRestore();
  test.onStep();
  expect(await test.port.checkpoint(test.edit())).toMatchObject({ kind: "checkpointed" });
  await saving();
  expect(await versionOnDisk(kind === "save" ? test.deck : test.copy)).toBe(5);
  await test.port.checkpoint(test.edit());
  await test.holds.dispose();
  expect(await test.review("keep")).toEqual([6]);
});

it("a file that another program writes during a save is only replaced if the person has decided so", async () => {
  const test = await open();
  test.onStep((step) => (step === "before-second-check" ? writeFile(test.deck, deckOfVersion(90_000)) : undefined));
  await expect(test.port.save({ ...test.edit(), ifUnchanged: true })).rejects.toMatchObject({
    code: "EXTERNAL_MODIFICATION",
  });
  expect(await versionOnDisk(test.deck)).toBe(90_000);
  await test.port.save(test.edit());
  expect(await versionOnDisk(test.deck)).toBe(2);
});

it("writes checkpoints again after the recovery store was deleted", async () => {
  const test = await open();
  await test.port.checkpoint(test.edit());
  await rm(test.recovery, { recursive: true });
  await expect(test.port.checkpoint(test.edit())).rejects.toThrow();
  await test.port.checkpoint(test.snapshot());
  await test.holds.dispose();
  expect(await test.review("keep")).toEqual([2]);
});

it("opens, saves and discards without a recovery store, and removes the temporary file of an interrupted save", async () => {
  const test = await open(async (folder) => {
    await writeFile(join(folder, "recovery"), "in the way");
    await mkdir(join(folder, "documents"));
    await writeFile(join(folder, "documents", `.deck.pptx.${randomUUID()}.saving`), "");
  });
  await test.port.saveAs(await test.target(), test.edit());
  test.edit();
  await test.port.discard();
  await test.port.writeCleanClose();
  expect([await versionOnDisk(test.copy), deckVersion(test.document.state.opened)]).toEqual([1, 1]);
  expect(await readdir(test.documents)).toEqual(["copy.pptx", "deck.pptx"]);
});

it("keeps only the newest version for recovery, offers it when no process uses the deck, and keeps unreadable data", async () => {
  const test = await open();
  for (let round = 0; round < 3; round++) await test.port.save(test.edit());
  await test.port.checkpoint(test.edit());
  expect(await readdir(join(test.recovery, RECOVERY_ID, "blobs"))).toHaveLength(1);
  expect(await test.review("remove")).toEqual([]);
  await test.holds.dispose();
  expect([await test.review("keep"), await test.review("remove")]).toEqual([[4], [4]]);
  // The oldest comes first, since the person continues with the last one.
  const broken = ["a", "c", "b", "d"];
  for (const [written, name] of broken.entries()) {
    const journal = join(test.recovery, name, "journal.log");
    await mkdir(dirname(journal));
    await writeFile(journal, "torn");
    await utimes(journal, written, written);
  }
  expect([await test.review("remove"), (await readdir(test.recovery)).length]).toEqual([broken, broken.length]);
});
