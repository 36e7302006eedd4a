import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../../base/testing/folder-with.ts";
import { persistSaveRecoveryBundle, readSaveRecoveryBundle, recordSavedTargetObservation } from "./bundles.ts";

const JOURNAL = {
  workbookSessionId: "xlsx-workbook:w",
  snapshotSha: "a".repeat(64),
  liveSha: "",
  rendererEpoch: 3,
  sidecarSessionId: "s",
  writes: [{ operationId: "r", operations: [{ type: "set_cells", value: "甲" }], summary: "改" }],
};
const SAVED = {
  kind: "legacy-accepted-observation",
  path: "/tmp/a.xlsx",
  expectedDigest: "b".repeat(64),
  candidateSidecarSessionId: "t",
} as const;

test("a bundle reads back as it was written, with the save that was seen since", async () => {
  const root = folderWith();
  const handle = await persistSaveRecoveryBundle(root, JOURNAL);
  expect(await readSaveRecoveryBundle(root, handle)).toMatchObject({ ...JOURNAL, handle, targetState: null });
  await recordSavedTargetObservation(root, handle, SAVED);
  expect(await readSaveRecoveryBundle(root, handle)).toMatchObject({ ...JOURNAL, targetState: SAVED });
  expect(readdirSync(root)).toHaveLength(1);

  for (const wrong of [{ path: "a.xlsx" }, { expectedDigest: "B" }, { candidateSidecarSessionId: "s" }]) {
    const refused = recordSavedTargetObservation(root, handle, { ...SAVED, ...wrong });
    await expect(refused).rejects.toThrow("XLSX_RECOVERY_TARGET_INVALID");
  }
});

test("records that are damaged or can't be replayed are refused", async () => {
  const root = folderWith();
  const handle = await persistSaveRecoveryBundle(root, JOURNAL);
  const [name = ""] = readdirSync(root);
  const stored = readFileSync(join(root, name), "utf8");
  const readWith = (text: string) => {
    writeFileSync(join(root, name), text);
    return readSaveRecoveryBundle(root, handle);
  };
  await expect(readWith(stored.replace("改", "删"))).rejects.toThrow("XLSX_RECOVERY_ARTIFACT_CHANGED");
  await expect(readWith(stored.replace('"version":2,', ""))).rejects.toThrow("XLSX_RECOVERY_ARTIFACT_INVALID");
  await expect(readSaveRecoveryBundle(root, handle.slice(0, -1))).rejects.toThrow("XLSX_RECOVERY_HANDLE_INVALID");
  await expect(readSaveRecoveryBundle(root, `xlsx-recovery:${"x".repeat(24)}`)).rejects.toThrow("ARTIFACT_MISSING");
  for (const change of [{ writes: [] }, { snapshotSha: "" }, { sidecarSessionId: "" }]) {
    await expect(persistSaveRecoveryBundle(root, { ...JOURNAL, ...change })).rejects.toThrow("STATE_UNSAFE");
  }
});
