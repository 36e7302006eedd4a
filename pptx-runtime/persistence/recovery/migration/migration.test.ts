import { appendFile, cp, link, mkdir, readdir, readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it } from "vitest";
import { sha256 } from "../../../../machine/index.ts";
import { scratchFolder } from "../../../testing/scratch.ts";
import { encodeRecoveryJournal } from "../journal/frames.ts";
import { inspectRecoveryGeneration } from "../store/inspection.ts";
import { generationPaths } from "../store/layout.ts";
import { migrateRecoveryNamespaceV3 } from "./migration.ts";

const hash = sha256("deck");
const MANIFEST = { schemaVersion: 1, recoveryId: "id", generation: 4, binding: {}, checkpoint: { hash }, own: "kept" };
const RECORD = { kind: "checkpoint", journalSequence: 1, blobs: [7, null, { hash, size: 4 }] };

async function legacyGeneration({ manifest = {}, record = {} } = {}) {
  const folder = scratchFolder();
  const [rootDirectory, legacyRootDirectory] = [join(folder, "current"), join(folder, "legacy")];
  const legacy = generationPaths(legacyRootDirectory, "id");
  await mkdir(rootDirectory);
  await mkdir(legacy.blobs, { recursive: true });
  await writeFile(legacy.manifest, JSON.stringify({ ...MANIFEST, ...manifest }));
  await writeFile(legacy.journal, encodeRecoveryJournal([{ ...RECORD, ...record }]));
  await writeFile(join(legacy.blobs, hash), "deck");
  return {
    rootDirectory,
    legacy,
    working: generationPaths(rootDirectory, "id.migrating"),
    target: generationPaths(rootDirectory, "id"),
    migrate: (recoveryId = "id") => migrateRecoveryNamespaceV3({ rootDirectory, legacyRootDirectory, recoveryId }),
  };
}

it("carries a generation over without its torn tail, and completes from wherever a crash stopped it", async () => {
  const { rootDirectory, legacy, working, target, migrate } = await legacyGeneration();
  const legacyManifest = await readFile(legacy.manifest);
  await appendFile(legacy.journal, "torn");
  const stops = {
    "before it began": async () => {},
    "after it was done": async () => {},
    "before the last rename": () => rename(target.directory, working.directory),
    "between journal and manifest": async () => {
      await rename(target.directory, working.directory);
      await writeFile(working.manifest, legacyManifest);
    },
  };
  for (const [when, stop] of Object.entries(stops)) {
    await stop();
    await migrate();
    const scan = await inspectRecoveryGeneration(rootDirectory, "id", { verifyBlobs: true });
    expect(scan.manifest, when).toMatchObject({ ...MANIFEST, schemaVersion: 3, writerVersion: 3 });
    expect([scan.records, scan.tailDamage], when).toEqual([
      [{ ...RECORD, kindVersion: 1, payloadVersion: 1 }],
      undefined,
    ]);
    expect(await readdir(rootDirectory), when).toEqual(["id"]);
  }
});

it.each([
  ["Legacy recovery manifest is invalid", { manifest: { schemaVersion: 2 } }],
  ["Legacy recovery journal failed read-only validation", { record: { journalSequence: 2 } }],
  ["Legacy recovery blob reference is invalid", { record: { blobs: [{ hash: hash.toUpperCase() }] } }],
  ["Legacy recovery blob size is invalid", { record: { blobs: [{ hash, size: -1 }] } }],
  ["Legacy recovery blob hash is invalid", { record: { blobs: [{ hash, size: 5 }] } }],
  ["ENOENT", { manifest: { checkpoint: { hash: sha256("missing") } } }],
])("moves nothing after %s", async (message, changes) => {
  const { rootDirectory, migrate } = await legacyGeneration(changes);
  await expect(migrate()).rejects.toThrow(message);
  expect(await readdir(rootDirectory)).toEqual([]);
});

it("refuses unsafe ids, linked files, rival generations and newer manifests", async () => {
  const { legacy, working, target, migrate } = await legacyGeneration();
  await expect(migrate("../x")).rejects.toThrow("Unsafe RecoveryId");
  await link(legacy.journal, join(legacy.directory, "second name"));
  await expect(migrate()).rejects.toThrow("Recovery file is not a safe regular file");
  await cp(legacy.directory, working.directory, { recursive: true });
  await expect(migrate()).rejects.toThrow(/^RECOVERY_GENERATION_CONFLICT$/);
  await rename(legacy.directory, `${legacy.directory}.away`);
  await writeFile(working.manifest, JSON.stringify({ schemaVersion: 3, minimumReaderVersion: 3, writerVersion: 4 }));
  await expect(migrate()).rejects.toMatchObject({ code: "RECOVERY_READER_UNSUPPORTED" });
  await mkdir(target.directory);
  await expect(migrate()).rejects.toThrow("v2 and v3 generations both exist");
});
