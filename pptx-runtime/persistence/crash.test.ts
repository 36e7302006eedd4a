import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { cp, readdir, readFile, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { describe, expect, it } from "vitest";
import { StableDocumentSource } from "../../machine/index.ts";
import { scratchFolder, scratchProcess } from "../testing/scratch.ts";
import { inspectRecoveryJournal } from "./recovery/journal/frames.ts";
import { inspectRecoveryGeneration } from "./recovery/store/inspection.ts";
import { OTHER_VERSION, readyToSave, SAVE_KINDS } from "./testing/stepped-save.ts";
import {
  deckVersion,
  guardIn,
  OWNER,
  pathsIn,
  RECOVERY_ID,
  recoverIn,
  versionOnDisk,
} from "./testing/test-document.ts";

const DOOMED_PROCESS = new URL("./testing/doomed-process.ts", import.meta.url);

/** Runs a scenario in a separate process, and kills that once it has sent its report. */
async function runAndKill<Report>(scenario: string, lingerMs = 0) {
  const folder = scratchFolder();
  const doomed = scratchProcess(DOOMED_PROCESS, scenario, folder);
  const report = (await doomed.receive()) as Report;
  await setTimeout(lingerMs);
  await doomed.kill();
  return { folder, report };
}

async function recovered(folder: string) {
  const ownership = guardIn(folder);
  const result = await recoverIn(folder, ownership);
  await ownership.dispose();
  if (result.kind !== "recovered") throw new Error("Nothing was recovered");
  return { ...result, version: deckVersion(result.opened) };
}

/** Opens the recovery data like the next start, with the lock of the dead process still there. */
async function reopen(folder: string, path: string) {
  if (!existsSync(path)) return undefined;
  const ownership = guardIn(folder);
  await ownership.acquire((await new StableDocumentSource().identify(path)).key, OWNER);
  await ownership.dispose();
  return versionOnDisk(path);
}

describe("a killed process", () => {
  it("leaves the old or the new file whole at every step of a save and a Save As, and the edits recoverable", async () => {
    const { report } = await runAndKill<{ kind: string; steps: string[]; folder: string }[]>("halt-at-every-step");
    // These are 5 steps of a blob, 2 of an append, 2 of the manifest, 7 of the file replacement and 9 of the
    // coordinator.
    expect(new Set(report.map(({ steps }) => steps.at(-1))).size).toBe(25);

    const checks = report.map(async ({ kind, steps, folder }) => {
      const where = `${kind} at step ${steps.length}, ${steps.at(-1)}`;
      const { deck, copy } = pathsIn(folder);
      const renamed = steps.includes("after-rename-before-directory-fsync");
      const oldCopy = kind === "save-as-over" ? OTHER_VERSION : undefined;
      expect(await reopen(folder, deck), where).toBe(renamed && kind === "save" ? 2 : 0);
      expect(await reopen(folder, copy), where).toBe(renamed && kind !== "save" ? 2 : oldCopy);

      const begun = steps.includes("journal-fsync");
      const committed =
        steps.includes("after-replace") && steps.lastIndexOf("journal-fsync") > steps.indexOf("after-replace");
      const { version, revision, incompleteSaveIds } = await recovered(folder);
      const newestStored = steps.includes("blob-directory-fsync") ? 2 : 1;
      expect([version, revision], where).toEqual([newestStored, newestStored]);
      expect(incompleteSaveIds, where).toHaveLength(begun && !committed ? 1 : 0);
    });
    await Promise.all(checks);
  });

  it("never leaves a damaged file if it is killed within a step", async () => {
    const { report } = await runAndKill<string[]>("keep-saving", 150);
    for (const folder of report) {
      const onDisk = (await reopen(folder, pathsIn(folder).deck))!;
      const { version, revision } = await recovered(folder);
      expect(onDisk % 2).toBe(0);
      expect(version).toBe(revision);
      expect([0, 1, 2]).toContain(revision - onDisk);
    }
  });
});

describe("a disk that can't be written", () => {
  async function expectNothingLost(folder: string, version: number) {
    const { deck, documents, recovery } = pathsIn(folder);
    expect(await versionOnDisk(deck)).toBe(0);
    expect((await readdir(documents)).filter((name) => name.endsWith(".saving"))).toEqual([]);
    expect((await inspectRecoveryGeneration(recovery, RECOVERY_ID)).tailDamage).toBeUndefined();
    expect(await recovered(folder)).toMatchObject({ version, incompleteSaveIds: [] });
  }

  it.skipIf(process.platform === "win32")("fails every save into a read-only folder safely", async () => {
    const { folder, report } = await runAndKill("read-only-folder");
    const codes = ["PERSISTENCE_FAILED", "PERSISTENCE_FAILED", "EACCES"];
    expect(report).toEqual(["Save", "Save As", "Save As"].map((name) => [`${name} failed safely`, ...codes]));
    for (const kind of SAVE_KINDS) await expectNothingLost(join(folder, kind), 2);
  });

  it.skipIf(spawnSync("prlimit").status !== 0)("removes incomplete files if the disk is full", async () => {
    const { folder, report } = await runAndKill("disk-fills");
    expect(report).toEqual([
      ["Save failed safely", "PERSISTENCE_FAILED", "RECOVERY_BLOB_WRITE_FAILED", "EFBIG"],
      ["Save failed safely", "PERSISTENCE_FAILED", "PERSISTENCE_FAILED", "EFBIG"],
      ["The aborted save could not be closed durably", "PERSISTENCE_QUARANTINED", "RECOVERY_WRITE_FAILED", "EFBIG"],
    ]);
    for (const place of await readdir(folder)) {
      await expectNothingLost(join(folder, place), place === "temp-write" ? 2 : 1);
    }
  });
});

it("a truncated journal is recovered up to its last complete record", async () => {
  const test = await readyToSave(scratchFolder(), "save");
  // A record can only be incomplete while it is being written, when the blobs that it replaces still exist.
  const everyBlob = scratchFolder();
  test.onStep((step) => step === "journal-append" && cp(test.recovery, everyBlob, { recursive: true }));
  await test.save();
  await test.port.checkpoint(test.edit());
  await test.ownership.dispose();
  const journal = await readFile(test.journal);
  const versionAfterRecords = [undefined, 1, 2, 2, 2, 3];

  const frameEnds = [0];
  for (let length = 1; length <= journal.length; length++) {
    const { records, validBytes, tailDamage } = inspectRecoveryJournal(journal.subarray(0, length));
    if (!tailDamage) frameEnds.push(length);
    else expect(tailDamage.kind).toBe(length - validBytes < 52 ? "partial-header" : "partial-payload");
    expect([records.length, validBytes]).toEqual([frameEnds.length - 1, frameEnds.at(-1)]);
  }
  expect(frameEnds).toHaveLength(versionAfterRecords.length);

  const cuts = frameEnds.flatMap((end, records) =>
    [0, 1, 51, 52, 100].map(async (extra) => {
      const folder = scratchFolder();
      const places = pathsIn(folder);
      await cp(everyBlob, places.recovery, { recursive: true });
      await writeFile(places.journal, journal.subarray(0, end + extra));
      const outcome = await recovered(folder).then(
        ({ version }) => version,
        (error) => error.code,
      );
      expect(outcome).toBe(versionAfterRecords[records] ?? "RECOVERY_CHECKPOINT_MISSING");
      expect((await stat(places.journal)).size).toBe(end);
    }),
  );
  await Promise.all(cuts);
});
