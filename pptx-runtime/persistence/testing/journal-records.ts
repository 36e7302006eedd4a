/** Creates journal records, in particular of kinds that are no longer written. */
import { sha256 } from "../../../machine/index.ts";
import type { NewRecoveryRecord } from "../recovery/journal/records.ts";
import { FileRecoveryStore } from "../recovery/store/store.ts";
import { deckOfVersion, pathsIn, RECOVERY_ID } from "./test-document.ts";

const BOUND_KEY = "dev:1:/a.pptx";

const DECKS = [0, 1, 2, 3].map(deckOfVersion).map((bytes) => ({ hash: sha256(bytes), chunks: [bytes] }));
const COMPOUND = { compoundId: "c", documentId: "doc:test", ownerToken: "owner", baseRevision: 0 };

/** The state at a revision. The deck has the same version. */
function content(revision: number) {
  return { stateId: `s${revision}`, blobs: [{ hash: DECKS[revision]?.hash, role: "checkpoint" }] };
}

function step(revisionAfter: number) {
  return { revisionBefore: revisionAfter - 1, revisionAfter, ...content(revisionAfter) };
}

function save(revision: number) {
  const source = { sourceRevision: revision, sourceStateId: `s${revision}` };
  return { saveId: `save:${revision}`, ...source, outputHash: DECKS[revision]?.hash };
}

export const records = {
  checkpoint: (revision) => ({ kind: "checkpoint", checkpointMode: "background", revision, ...content(revision) }),
  txn: (revision) => ({ kind: "txn", ...step(revision) }),
  discard: (revision) => ({ kind: "reset", reason: "discard", ...step(revision) }),
  intent: (revision) => ({ kind: "save-intent", ...save(revision) }),
  saved: (revision) => ({ kind: "save-committed", ...save(revision), ...content(revision) }),
  began: (revision) => ({
    kind: "compound-began",
    ...COMPOUND,
    baseRevision: revision,
    baseStateId: "base",
    ...content(revision),
  }),
  mutation: (count) => ({
    kind: "compound-mutation",
    ...COMPOUND,
    ...step(count),
    operationSequence: count,
    resultingRevision: count,
  }),
  willCommit: (count) => decision(count, "commit"),
  willCancel: (count) => decision(count, "cancel"),
  committed: (count) => ({
    kind: "compound-committed",
    ...COMPOUND,
    finalRevision: count,
    operationCount: count,
    changed: count > 0,
  }),
  cancelled: (count) => ({
    kind: "compound-cancelled",
    ...COMPOUND,
    ...content(0),
    operationCount: count,
    revisionBefore: count,
    revisionAfter: count && count + 1,
    changed: count > 0,
  }),
} satisfies Record<string, (n: number) => NewRecoveryRecord>;

function decision(count: number, decision: string): NewRecoveryRecord {
  const progress = { currentRevision: count, operationCount: count, effectChainHash: sha256("") };
  return { kind: "compound-terminal-decision", ...COMPOUND, ...progress, decision };
}

export function generationWith(folder: string, journal: readonly NewRecoveryRecord[]): Promise<FileRecoveryStore> {
  return writeGeneration(pathsIn(folder).recovery, RECOVERY_ID, journal);
}

export async function writeGeneration(
  rootDirectory: string,
  recoveryId: string,
  journal: readonly NewRecoveryRecord[],
): Promise<FileRecoveryStore> {
  const store = new FileRecoveryStore(rootDirectory, recoveryId);
  await store.initialize({ binding: { kind: "bound", canonicalPathKey: BOUND_KEY } });
  await store.persistBlobs(DECKS);
  for (const record of journal) await store.appendRecord(record);
  return store;
}
