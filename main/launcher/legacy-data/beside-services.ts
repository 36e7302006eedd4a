/** Migrates the skills and other large folders while the services start and run. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { isMarked, writeMarker } from "./markers.ts";
import { mirrorFile } from "./mirror.ts";
import type { Roots } from "./roots.ts";
import { type CarryFile, carryOne, carryTree, fingerprintSubtrees, summarize } from "./trees.ts";

export interface MirrorProgress {
  readonly category: string;
  readonly copied: number;
  readonly total: number;
  readonly percentage: number;
}

const SYNCED_SUBTREES = ["skills", ".quorvel/skills", "data"];
const SYNC_CURSOR_FILE = "macos-legacy-sync-cursor.json";
const MAX_MIGRATION_ERRORS = 20;

/**
 * Migrates the data and returns a description for the log. It is repeated at each start until it has succeeded without
 * a failure.
 */
export function migrateMacosLegacyDataInBackground(
  { legacyRoot, dataRoot, runtimeRoot }: Roots,
  onProgress: (progress: MirrorProgress) => void,
): string | undefined {
  const survey = fingerprintSubtrees(legacyRoot, SYNCED_SUBTREES);
  if (!survey || isMarked(dataRoot, SYNC_CURSOR_FILE, survey.sourceFingerprint)) return undefined;
  const total = survey.fileCount;
  let copied = 0;
  let shown = 0;
  const mirrorAs =
    (category: string): CarryFile =>
    (source, target) => {
      if (!mirrorFile(source, target)) return false;
      copied++;
      const percentage = Math.round((copied / total) * 100);
      if (percentage !== shown) onProgress({ category, copied, total, percentage });
      shown = percentage;
      return true;
    };

  const inRuntime = (name: string) => join(runtimeRoot, ".quorvel", name);
  const older = firstOf(legacyRoot, ".quorvel/skills", "skills");
  const skills = carryTree(older, inRuntime("skills"), mirrorAs("skills"));
  const index = firstOf(legacyRoot, ".quorvel/installed-skills.json", "installed-skills.json");
  if (existsSync(index) && existsSync(inRuntime("skills")) && !existsSync(inRuntime("installed-skills.json")))
    carryOne(index, inRuntime("installed-skills.json"), mirrorFile, skills);
  const data = carryTree(join(legacyRoot, "data"), join(dataRoot, "data"), mirrorAs("data"));

  const failureCount = skills.failures.length + data.failures.length;
  const summary = [summarize("skills", skills, " files"), summarize("data", data, " files")].filter(Boolean).join(", ");
  if (failureCount === 0) writeMarker(dataRoot, SYNC_CURSOR_FILE, survey.sourceFingerprint);
  if (failureCount < MAX_MIGRATION_ERRORS) return summary || undefined;
  onProgress({ category: "迁移中断", copied, total, percentage: shown });
  return undefined;
}

function firstOf(folder: string, preferred: string, other: string): string {
  const path = join(folder, preferred);
  return existsSync(path) ? path : join(folder, other);
}
