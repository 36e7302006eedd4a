/**
 * Stores what agents have written to a workbook since it was opened, with the state on which it can be replayed. Each
 * write makes a new file with all writes so far, and the caller then deletes the one before.
 */
import { createHash, randomBytes } from "node:crypto";
import { readFile, rm } from "node:fs/promises";
import { isAbsolute, join } from "node:path";
import { z } from "zod";
import { writeBytesAtomically } from "../../../../machine/index.ts";
import { errorCode } from "../../../../shared/index.ts";

const digest = z.string().regex(/^[0-9a-f]{64}$/);
const filled = z.string().min(1);

const recoveryWrite = z.looseObject({
  /** The id of the agent's request. */
  operationId: z.string().optional(),
  /** The request failed after a part of it was applied. */
  partiallyApplied: z.boolean().optional(),
  operations: z.array(z.unknown()).min(1),
  summary: z.string(),
});

const savedTarget = z.strictObject({
  kind: z.literal("legacy-accepted-observation"),
  path: z.string().refine(isAbsolute),
  expectedDigest: digest,
  candidateSidecarSessionId: filled,
});

const journalFields = {
  workbookSessionId: filled,
  snapshotSha: digest,
  liveSha: digest.or(z.literal("")),
  rendererEpoch: z.int().min(0),
  sidecarSessionId: filled,
  writes: z.array(recoveryWrite).min(1),
};
const recoveryJournal = z.object(journalFields);

const bundle = z
  .object({
    ...journalFields,
    handle: z.string(),
    version: z.literal(2),
    baseline: z.strictObject({ kind: z.literal("old-snapshot"), sha256: digest, sidecarSessionId: filled }),
    /** The file in which the workbook was saved with these writes, if it was. */
    targetState: savedTarget.nullable(),
  })
  .refine(({ baseline, ...it }) => baseline.sha256 === it.snapshotSha)
  .refine(({ baseline, ...it }) => baseline.sidecarSessionId === it.sidecarSessionId)
  .refine(({ baseline, targetState }) => targetState?.candidateSidecarSessionId !== baseline.sidecarSessionId);

export type RecoveryJournal = z.infer<typeof recoveryJournal>;
export type RecoveryWrite = RecoveryJournal["writes"][number];
export type SavedTargetObservation = z.infer<typeof savedTarget>;
export type SaveRecoveryBundle = z.infer<typeof bundle>;

/** Writes a record, and returns the new file's handle. */
export async function persistSaveRecoveryBundle(root: string, journal: RecoveryJournal): Promise<string> {
  if (!recoveryJournal.safeParse(journal).success) throw new Error("XLSX_RECOVERY_STATE_UNSAFE");
  const { snapshotSha, sidecarSessionId } = journal;
  const handle = `xlsx-recovery:${randomBytes(18).toString("base64url")}`;
  const baseline = { kind: "old-snapshot", sha256: snapshotSha, sidecarSessionId } as const;
  await replaceDurably(root, { ...journal, handle, version: 2, baseline, targetState: null });
  return handle;
}

export async function readSaveRecoveryBundle(root: string, handle: string): Promise<SaveRecoveryBundle> {
  const text = await readFile(bundlePath(root, handle), "utf8").catch((error) => {
    throw errorCode(error) === "ENOENT" ? new Error("XLSX_RECOVERY_ARTIFACT_MISSING") : error;
  });
  const stored = z.looseObject({ integrity: z.string() }).safeParse(JSON.parse(text));
  if (!stored.success) throw new Error("XLSX_RECOVERY_ARTIFACT_INVALID");
  const { integrity, ...content } = stored.data;
  const { data } = bundle.safeParse(content);
  if (!data) throw new Error("XLSX_RECOVERY_ARTIFACT_INVALID");
  if (integrity !== integrityOf(content) || data.handle !== handle) throw new Error("XLSX_RECOVERY_ARTIFACT_CHANGED");
  return data;
}

export async function recordSavedTargetObservation(
  root: string,
  handle: string,
  observation: SavedTargetObservation,
): Promise<void> {
  const stored = await readSaveRecoveryBundle(root, handle);
  const changed = bundle.safeParse({ ...stored, targetState: observation });
  if (!changed.success) throw new Error("XLSX_RECOVERY_TARGET_INVALID");
  await replaceDurably(root, changed.data);
}

export async function removeSaveRecoveryBundle(root: string, handle: string): Promise<void> {
  await rm(bundlePath(root, handle));
}

function bundlePath(root: string, handle: string): string {
  if (!isAbsolute(root) || !/^xlsx-recovery:[\w-]{24}$/.test(handle)) throw new Error("XLSX_RECOVERY_HANDLE_INVALID");
  return join(root, `${createHash("sha256").update(handle).digest("hex")}.json`);
}

/** A checksum against damage, but not against forgery. */
function integrityOf(content: object): string {
  return createHash("sha256").update(JSON.stringify(content)).digest("hex");
}

function replaceDurably(root: string, content: SaveRecoveryBundle): Promise<void> {
  const path = bundlePath(root, content.handle);
  return writeBytesAtomically(path, JSON.stringify({ ...content, integrity: integrityOf(content) }));
}
