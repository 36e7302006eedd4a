import { appendFile, mkdir, rename, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it } from "vitest";
import { sha256 } from "../../../machine/index.ts";
import { scratchFolder } from "../../testing/scratch.ts";
import { readRecoveryDowngradeCheckpoint, scanRecoveryDowngradeCandidates } from "../index.ts";
import { generationWith, records } from "../testing/journal-records.ts";
import { pathsIn } from "../testing/test-document.ts";
import type { NewRecoveryRecord } from "./journal/records.ts";

const { checkpoint, txn, intent, saved, began } = records;

async function generation(journal: NewRecoveryRecord[]) {
  const folder = scratchFolder();
  const places = pathsIn(folder);
  const candidate = async () => (await scanRecoveryDowngradeCandidates(places.recovery))[0]!;
  return { ...places, store: await generationWith(folder, journal), candidate };
}

it.each([
  [[], {}, "clean-compatible", undefined],
  [[checkpoint(1), intent(1), saved(1)], {}, "clean-compatible", undefined],
  [[checkpoint(1)], { clean: true }, "clean-compatible", undefined],
  [[saved(1), checkpoint(2)], {}, "dirty-export-required", undefined],
  [[checkpoint(2), intent(1), saved(1)], {}, "dirty-export-required", undefined],
  [[intent(1)], { pendingRekey: { newKey: "b", saveId: "save:1" } }, "uncertain-blocked", "pending-rekey"],
  [[intent(1), began(0)], {}, "uncertain-blocked", "active-compound"],
  [[intent(1)], {}, "uncertain-blocked", "incomplete-save"],
  [[txn(2)], {}, "uncertain-blocked", "Content revision chain breaks at JournalSequence 1"],
])("classifies a generation (%#)", async (journal, marks, classification, reason) => {
  const { store, candidate } = await generation(journal);
  await store.updateManifest((manifest) => ({ ...manifest, ...marks }));
  const { fingerprint, ...found } = await candidate();
  expect([found.classification, found.reason]).toEqual([classification, reason]);
  expect(fingerprint).toBe(sha256(JSON.stringify(found)));
});

it("blocks on whatever else lies in the root, and repairs nothing", async () => {
  const { recovery, journal } = await generation([checkpoint(1)]);
  expect(await scanRecoveryDowngradeCandidates(join(recovery, "missing"))).toEqual([]);
  await appendFile(journal, "torn");
  await writeFile(join(recovery, "a-file"), "");
  for (const name of ["b blank", "c.migrating", "d-empty"]) await mkdir(join(recovery, name));
  const candidates = await scanRecoveryDowngradeCandidates(recovery);
  expect(candidates.map(({ reason }) => reason)).toEqual([
    "unsafe-root-entry",
    "unsafe-root-entry",
    "migration-in-progress",
    "The recovery generation cannot be inspected safely",
    "journal-partial-header",
  ]);
  expect(await scanRecoveryDowngradeCandidates(recovery)).toEqual(candidates);
});

it("exports a checkpoint only while its generation is what the scan saw", async () => {
  const { recovery, store, candidate } = await generation([checkpoint(1)]);
  const seen = await candidate();
  expect(sha256(await readRecoveryDowngradeCheckpoint(recovery, seen))).toBe(seen.checkpointHash);
  await store.appendRecord(checkpoint(2));
  await expect(readRecoveryDowngradeCheckpoint(recovery, seen)).rejects.toThrow("changed before export");
  await store.appendRecord(saved(2));
  await expect(readRecoveryDowngradeCheckpoint(recovery, await candidate())).rejects.toThrow("exportable checkpoint");
});

it.skipIf(process.platform === "win32")("does not export through a symbolic link", async () => {
  const { recovery, store, candidate } = await generation([checkpoint(1)]);
  const seen = await candidate();
  const blob = join(store.directory, "blobs", seen.checkpointHash!);
  await rename(blob, `${blob}.away`);
  await symlink(`${blob}.away`, blob);
  await expect(readRecoveryDowngradeCheckpoint(recovery, seen)).rejects.toThrow("Recovery checkpoint path is unsafe");
});
