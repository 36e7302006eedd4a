/**
 * Moves the older data of the Vespin edition from `.quorvel` to `.lumaro`, once. Files are only renamed, never copied,
 * replaced or deleted. Those that exist in both places are moved to a backup folder. An interrupted move continues at
 * the next launch.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { renameSync } from "@quorvel/service-host/held-files";
import { errorMessage, sumOf } from "../../../shared/index.ts";
import { editionId, homeFolder, readPackagedDistributionId, resolveLumaroUserDataRoot } from "../../base/index.ts";
import { assertServicesStopped, preflight, statusWithoutLinks } from "./move-checks.ts";
import {
  ATTEMPT_PREFIX,
  BACKUP_DIR,
  COMPLETION_FILE,
  type MoveMarker,
  readMarker,
  writeMarker,
} from "./move-marker.ts";

interface DataMoveResult {
  readonly movedFiles: number;
  readonly backedUpFiles: number;
  readonly backupDirectory: string | null;
}

const PRIVATE_FOLDER = { recursive: true, mode: 0o700 };
const RESERVED_NAMES = [COMPLETION_FILE, BACKUP_DIR, "distribution.json"];

export function migrateVespinUserData(
  system: NodeJS.Platform,
  env = process.env,
  packagedId = readPackagedDistributionId(),
): DataMoveResult | null {
  if (system !== "win32" || editionId(env, packagedId) !== "vespin") return null;
  const target = join(homeFolder(env), ".lumaro");
  // If the person has chosen another data root, nothing is moved.
  if (target !== resolveLumaroUserDataRoot(env, packagedId)) return null;
  mkdirSync(target, { recursive: true });
  return migrateLegacyUserData(join(homeFolder(env), ".quorvel"), target);
}

function migrateLegacyUserData(source: string, target: string): DataMoveResult | null {
  const earlier = readMarker(source, target);
  if (earlier?.completed || (!earlier && !statusWithoutLinks(source))) return null;
  assertMovable(source, target);
  const marker = earlier ?? plan(source, target);
  try {
    return carryOut(marker);
  } catch (cause) {
    const advice =
      "Vespin云用户数据迁移未完成，未迁移的数据保留在 .quorvel，已迁移数据及冲突备份保留在 .lumaro。请解决后重试：";
    throw new Error(advice + errorMessage(cause), { cause });
  }
}

function assertMovable(source: string, target: string): void {
  if (statusWithoutLinks(source)?.isDirectory() === false || !statusWithoutLinks(target)?.isDirectory()) {
    throw new Error("用户数据迁移需要有效的 .quorvel 和 .lumaro 目录");
  }
  preflight(source);
  const runtimeState = join(target, "run", "windows", "runtime-state.json");
  if (statusWithoutLinks(runtimeState)?.isFile()) assertServicesStopped(runtimeState);
  if (statusWithoutLinks(join(target, BACKUP_DIR))?.isDirectory() === false)
    throw new Error("用户数据迁移备份路径不是目录");
}

/**
 * Plans the move. A folder that exists in both places is moved to the backup as a whole, so that databases with
 * different histories are never mixed.
 */
function plan(source: string, target: string): MoveMarker {
  const families = new Set(readdirSync(target).map(fileFamily));
  const backupNames = readdirSync(source).filter(
    (name) =>
      RESERVED_NAMES.includes(name.toLowerCase()) ||
      statusWithoutLinks(join(target, name)) ||
      (statusWithoutLinks(join(source, name))?.isFile() && families.has(fileFamily(name))),
  );
  if (backupNames.length > 0) mkdirSync(join(target, BACKUP_DIR), PRIVATE_FOLDER);
  const backupDirectory = backupNames.length > 0 ? mkdtempSync(join(target, BACKUP_DIR, ATTEMPT_PREFIX)) : null;
  const marker = { version: 1 as const, completed: false, source, target, backupNames, backupDirectory };
  writeMarker(marker);
  return marker;
}

/** The files that are moved together: a database with its journals, and a file of settings with its secrets. */
function fileFamily(name: string): string {
  return name
    .toLowerCase()
    .replace(/-(wal|shm|journal)$/, "")
    .replace(/\.secrets\.local\.json$/, ".json");
}

function carryOut(marker: MoveMarker): DataMoveResult {
  const { source, target, backupNames, backupDirectory } = marker;
  const result = { movedFiles: 0, backedUpFiles: 0, backupDirectory };
  if (statusWithoutLinks(source)) {
    if (backupDirectory) statusWithoutLinks(backupDirectory);
    for (const name of readdirSync(source)) {
      const backup = backupNames.includes(name) ? backupDirectory : null;
      const count = move(join(source, name), join(backup ?? target, name));
      result.movedFiles += count;
      if (backup) result.backedUpFiles += count;
    }
    rmdirSync(source);
  }
  writeMarker({ ...marker, completed: true });
  return result;
}

/** Moves the files, and returns their number. */
function move(from: string, to: string): number {
  const [moving, existing] = [statusWithoutLinks(from), statusWithoutLinks(to)];
  if (!moving) throw new Error(`待迁移文件已改变，请重试：${from}`);
  if (!moving.isDirectory()) {
    if (existing) throw new Error(`迁移目标已存在，已停止以避免覆盖：${to}`);
    mkdirSync(dirname(to), PRIVATE_FOLDER);
    renameSync(from, to);
    return 1;
  }
  if (existing && !existing.isDirectory()) throw new Error(`迁移目标不是目录：${to}`);
  mkdirSync(to, PRIVATE_FOLDER);
  const count = sumOf(readdirSync(from).map((name) => move(join(from, name), join(to, name))));
  rmdirSync(from);
  return count;
}
