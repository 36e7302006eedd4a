/** Exports unsaved work before an older version is installed, since that can't read the recovery store. */
import { join } from "node:path";
import { readJson } from "@quorvel/service-host/small-files";
import { z } from "zod";
import { sha256, writeDurableJson } from "../../../../machine/index.ts";
import {
  type RecoveryDowngradeCandidate,
  readRecoveryDowngradeCheckpoint,
  scanRecoveryDowngradeCandidates,
} from "../../../../pptx-runtime/persistence/index.ts";
import { ask, type Question } from "../dialogs/questions.ts";
import type { SlidesHost } from "../state/host.ts";
import { frontWindow } from "../state/lookups.ts";
import { EXPORT_TEXTS, exportRecoveryCopy } from "./export-copy.ts";

const receiptSchema = z.object({
  schemaVersion: z.literal(1),
  status: z.literal("prepared"),
  currentVersion: z.string(),
  targetVersion: z.string(),
  stores: z.array(z.record(z.string(), z.unknown())),
});
type PreparedStores = z.infer<typeof receiptSchema>["stores"];

const UNCERTAIN: Question<void> = {
  type: "error",
  title: "无法安全安装旧版本",
  message: "Recovery v3 中存在状态不确定的演示文稿。",
  detail: "请继续使用当前版本完成恢复或导出；状态不确定时不会启动旧版安装器。",
  choices: [],
  dismissal: ["确定", undefined],
};

const EXPORT_FIRST: Question<boolean> = {
  type: "warning",
  ...EXPORT_TEXTS,
  detail: "安装旧版本前，必须先把这份内容导出为普通 PPTX 文件。旧版本不会读取 Recovery v3。",
  choices: [["导出副本", true]],
  dismissal: ["取消安装", false],
};

/**
 * Exports the unsaved work. Returns whether the update may continue. No editor may be changing its document meanwhile.
 */
export async function prepareRecoveryDowngrade(host: SlidesHost, targetVersion: string): Promise<boolean> {
  const currentVersion = host.options.installation.version;
  if (!targetVersionRequiresRecoveryPreparation(currentVersion, targetVersion)) return true;
  const { rootDirectory } = host.generations;
  const candidates = await scanRecoveryDowngradeCandidates(rootDirectory);
  if (candidates.some(({ classification }) => classification === "uncertain-blocked")) {
    await ask(host, UNCERTAIN, frontWindow(host));
    return false;
  }
  const stores: PreparedStores = [];
  for (const candidate of candidates) {
    const choice = await prepareStore(host, candidate);
    if (!choice) return false;
    stores.push({ ...candidate, ...choice });
  }
  const preparedAt = new Date().toISOString();
  const receipt = { schemaVersion: 1, status: "prepared", currentVersion, targetVersion, preparedAt, stores };
  await writeDurableJson(receiptPath(host), receipt);
  if (recoveryPreparationStillMatches(await scanRecoveryDowngradeCandidates(rootDirectory), stores)) return true;
  const invalidatedAt = new Date().toISOString();
  await writeDurableJson(receiptPath(host), { ...receipt, status: "invalidated", invalidatedAt });
  return false;
}

export async function verifyRecoveryDowngradePreparation(host: SlidesHost, targetVersion: string): Promise<boolean> {
  const currentVersion = host.options.installation.version;
  if (!targetVersionRequiresRecoveryPreparation(currentVersion, targetVersion)) return true;
  const receipt = receiptSchema.safeParse(await readJson(receiptPath(host))).data;
  if (receipt?.currentVersion !== currentVersion || receipt.targetVersion !== targetVersion) return false;
  const current = await scanRecoveryDowngradeCandidates(host.generations.rootDirectory);
  return recoveryPreparationStillMatches(current, receipt.stores);
}

/** Whether the work has to be exported. An unreadable version number may belong to an older version. */
export function targetVersionRequiresRecoveryPreparation(currentVersion: string, targetVersion: string): boolean {
  const [current, target] = [currentVersion, targetVersion].map((version) =>
    /^(\d+(?:\.\d+){0,3})(?:[-+].*)?$/.exec(version.trim())?.[1]?.split("."),
  );
  if (!current || !target) return true;
  const steps = [0, 1, 2, 3].map((place) => Number(target[place] ?? 0) - Number(current[place] ?? 0));
  return (steps.find((step) => step !== 0) ?? 0) < 0;
}

function recoveryPreparationStillMatches(current: RecoveryDowngradeCandidate[], prepared: PreparedStores): boolean {
  const isPrepared = ({ recoveryId, generation, fingerprint, classification, checkpointHash }: (typeof current)[0]) => {
    const entry = prepared.find((one) => one.recoveryId === recoveryId && one.generation === generation);
    if (entry?.fingerprint !== fingerprint || classification === "uncertain-blocked") return false;
    if (classification === "clean-compatible") return entry.choice === "saved-source";
    const isSameContent = entry.checkpointHash === checkpointHash && entry.snapshotHash === checkpointHash;
    return entry.choice === "export-recovery-copy" && checkpointHash !== undefined && isSameContent;
  };
  return current.length === prepared.length && current.every(isPrepared);
}

async function prepareStore(host: SlidesHost, candidate: RecoveryDowngradeCandidate) {
  if (candidate.classification === "clean-compatible") return { choice: "saved-source" };
  if (!(await ask(host, EXPORT_FIRST, frontWindow(host)))) return undefined;
  const read = () => readRecoveryDowngradeCheckpoint(host.generations.rootDirectory, candidate);
  const copy = await exportRecoveryCopy(host, candidate.recoveryId, read);
  return copy && { choice: "export-recovery-copy", outputPath: copy.outputPath, snapshotHash: sha256(copy.bytes) };
}

function receiptPath({ options }: SlidesHost): string {
  return join(options.app.paths.userData, "update-state", "downgrade-preparation.json");
}
