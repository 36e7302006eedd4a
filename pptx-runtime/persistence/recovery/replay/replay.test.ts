import { appendFile, readdir } from "node:fs/promises";
import { describe, expect, it } from "vitest";
import { sha256 } from "../../../../machine/index.ts";
import { scratchFolder } from "../../../testing/scratch.ts";
import { generationWith, records } from "../../testing/journal-records.ts";
import { deckVersion, guardIn, OWNER, pathsIn, recoverIn } from "../../testing/test-document.ts";
import type { NewRecoveryRecord } from "../journal/records.ts";
import { analyzeContentRecords } from "./replay.ts";
import { savedState } from "./save-history.ts";

const { checkpoint, txn, discard, intent, saved, began, mutation, willCommit, willCancel, committed, cancelled } =
  records;
const numbered = (journal: NewRecoveryRecord[]) =>
  journal.map((record, index) => ({ ...record, kindVersion: 1, journalSequence: index + 1 }));

describe("the replay", () => {
  it.each([
    [[], 0, false],
    [[checkpoint(2), checkpoint(1)], 2, true],
    [[txn(1), txn(2), saved(2)], 2, false],
    [[checkpoint(2), saved(1)], 2, true],
    [[checkpoint(2), saved(1), saved(2)], 2, false],
    [[saved(1), checkpoint(3)], 3, true],
    [[checkpoint(1), discard(3)], 3, false],
    [[began(0), mutation(1), committed(1)], 1, true],
    [[began(0), committed(0)], 0, false],
    [[began(0), mutation(1), willCancel(1), cancelled(1)], 2, false],
  ])("finds the last revision, and whether it is saved (%#)", (journal, revision, dirty) => {
    expect(analyzeContentRecords(numbered(journal)).state.revision).toBe(revision);
    expect(savedState(numbered(journal)).dirty).toBe(dirty);
  });

  it.each([
    ["record 1 has invalid stateId", [{ ...txn(1), stateId: "" }]],
    ["record 1 has no deterministic checkpoint", [{ ...txn(1), blobs: [] }]],
    ["chain breaks at JournalSequence 1", [txn(2)]],
    ["chain breaks at JournalSequence 1", [{ ...txn(1), revisionAfter: 2 }]],
    ["chain breaks at JournalSequence 2", [checkpoint(2), discard(2)]],
    ["Checkpoint 2 moves the document backwards", [checkpoint(2), { ...checkpoint(1), checkpointMode: undefined }]],
    ["Checkpoint 2 was captured during c", [began(0), checkpoint(1)]],
    ["content record appears inside c", [began(0), txn(1)]],
    ["c begins more than once", [began(0), committed(0), began(0)]],
    ["c begins at a stale revision", [began(1)]],
    ["mutation 1 has no matching begin", [mutation(1)]],
    ["c mutates after its durable terminal decision", [began(0), willCommit(0), mutation(1)]],
    ["c operation sequence is discontinuous", [began(0), mutation(2)]],
    ["c reports the wrong resulting revision", [began(0), { ...mutation(1), resultingRevision: 2 }]],
    ["decision 3 has no unique matching begin", [began(0), willCommit(0), willCommit(0)]],
    ["c terminal decision is invalid", [began(0), { ...willCommit(0), ownerToken: "other" }]],
    ["commit 1 has no unique matching begin", [committed(0)]],
    ["c commit receipt disagrees", [began(0), committed(1)]],
    ["c committed against its durable cancel decision", [began(0), willCancel(0), committed(0)]],
    ["cancel 1 has no unique matching begin", [cancelled(0)]],
    ["c cancel receipt disagrees", [began(0), cancelled(1)]],
    ["c cancelled against its durable commit decision", [began(0), willCommit(0), cancelled(0)]],
    ["c rollback does not restore", [began(0), mutation(1), { ...cancelled(1), blobs: txn(1).blobs }]],
  ])("refuses a journal: %s", (message, journal) => {
    expect(() => analyzeContentRecords(numbered(journal))).toThrow(message);
  });
});

describe("a recovery", () => {
  it.each([
    [[began(0)], 0, { revision: 0, stateId: "base" }, { kind: "compound-cancelled", blobs: [] }],
    [[began(0), mutation(1), mutation(2)], 0, { revision: 3, stateId: "state:3" }, { reason: "recovery-incomplete" }],
    [[began(0), mutation(1), willCancel(1)], 0, { revision: 2 }, { reason: "recovery-terminal-decision" }],
    [[began(0), mutation(1), willCommit(1)], 1, { revision: 1, stateId: "s1" }, { recoveredFromDecisionSequence: 3 }],
    [[began(0), willCommit(0)], 0, { revision: 0 }, { kind: "compound-committed", changed: false }],
  ])(
    "ends an interrupted compound operation after repairing the end of the journal (%#)",
    async (journal, version, state, closing) => {
      const folder = scratchFolder();
      const store = await generationWith(folder, journal);
      await appendFile(pathsIn(folder).journal, "torn");
      const result = await recoverIn(folder);
      const journalSequence = journal.length + 1;
      expect(result).toMatchObject({ ...state, journalSequence, recoveredCompoundTerminals: [{ journalSequence }] });
      expect(result.kind === "recovered" && deckVersion(result.opened)).toBe(version);
      const { records } = await store.scan();
      expect(records.at(-1)).toMatchObject(closing);
      expect(analyzeContentRecords(records).activeCompound).toBeUndefined();
    },
  );

  it.each([
    ["with no checkpoint before it", [intent(1)], 1],
    ["that failed", [checkpoint(1), intent(2), { kind: "save-aborted", saveId: "save:2" } as const], 2],
    ["before one that stored nothing", [intent(1), intent(2), { ...intent(3), outputHash: sha256("") }], 2],
    ["unless a checkpoint overtook it", [checkpoint(2), intent(1)], 2],
    ["unless it was discarded", [intent(1), { ...discard(2), blobs: checkpoint(0).blobs }], 0],
  ])("takes the content of an unfinished save %s", async (_, journal, version) => {
    const folder = scratchFolder();
    await (await generationWith(folder, journal)).collectOrphanBlobs();
    const result = await recoverIn(folder);
    expect(result.kind === "recovered" && deckVersion(result.opened)).toBe(version);
  });

  it("locks both files of an interrupted Save As, or neither", async () => {
    const folder = scratchFolder();
    const store = await generationWith(folder, [intent(1), saved(1), intent(2)]);
    const pendingRekey = { oldKey: "dev:1:/a.pptx", newKey: "dev:1:/b.pptx", saveId: "save:2" };
    await store.updateManifest((manifest) => ({ ...manifest, pendingRekey }));
    const rival = guardIn(folder);
    await rival.acquire(pendingRekey.newKey, OWNER);
    await expect(recoverIn(folder)).rejects.toMatchObject({ code: "RECOVERY_OWNERSHIP_CONFLICT" });
    await rival.dispose();
    expect(await recoverIn(folder)).toMatchObject({
      ownershipLeases: [{ key: sha256(pendingRekey.oldKey) }, { key: sha256(pendingRekey.newKey) }],
      incompleteSaveIds: ["save:2"],
    });
  });

  it("holds no lock if the checkpoint is missing or damaged", async () => {
    const folder = scratchFolder();
    const store = await generationWith(folder, []);
    await expect(recoverIn(folder)).rejects.toThrow("No recoverable document checkpoint exists");
    const hash = sha256("junk");
    await store.appendRecord({ ...checkpoint(1), blobs: [{ hash, role: "checkpoint" }] });
    await expect(recoverIn(folder)).rejects.toThrow(`missing or corrupt blob ${hash}`);
    await store.persistBlobs([{ hash, chunks: [Buffer.from("junk")] }]);
    await expect(recoverIn(folder)).rejects.toThrow("Recovery could not establish a deterministic state");
    expect(await readdir(pathsIn(folder).locks)).toEqual([]);
  });
});
