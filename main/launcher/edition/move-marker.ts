/**
 * The record of a data move. It is written before the first file is moved, so that a repeated move follows the same
 * plan.
 */
import { randomUUID } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { renameSync } from "@quorvel/service-host/held-files";
import { z } from "zod";
import { statusWithoutLinks } from "./move-checks.ts";

export const COMPLETION_FILE = ".vespin-user-data-migration-v1.json";
export const BACKUP_DIR = "legacy-quorvel-backup";
export const ATTEMPT_PREFIX = "attempt-";

const moveMarker = z.object({
  version: z.literal(1),
  completed: z.boolean(),
  source: z.string(),
  target: z.string(),
  backupNames: z.array(z.string().regex(/^(?!\.\.?$)[^/\\]+$/)),
  backupDirectory: z.string().nullable(),
});

export type MoveMarker = z.infer<typeof moveMarker>;

export function readMarker(source: string, target: string): MoveMarker | undefined {
  const path = join(target, COMPLETION_FILE);
  if (!statusWithoutLinks(path)) return undefined;
  const marker = moveMarker.safeParse(JSON.parse(readFileSync(path, "utf8"))).data;
  if (marker?.source === source && marker.target === target && hasSoundBackup(marker)) return marker;
  throw new Error(`用户数据迁移标记无效，请检查：${path}`);
}

export function writeMarker(marker: MoveMarker): void {
  const path = join(marker.target, COMPLETION_FILE);
  const temporary = `${path}.${randomUUID()}.tmp`;
  writeFileSync(temporary, JSON.stringify(marker, null, 2), { flag: "wx", mode: 0o600, flush: true });
  renameSync(temporary, path);
}

function hasSoundBackup({ target, backupNames, backupDirectory }: MoveMarker): boolean {
  if (backupDirectory === null) return backupNames.length === 0;
  return dirname(backupDirectory) === join(target, BACKUP_DIR) && basename(backupDirectory).startsWith(ATTEMPT_PREFIX);
}
