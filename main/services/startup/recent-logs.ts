/** Reads the ends of the logs, as far as they were written by this launch. */
import { closeSync, fstatSync, openSync, readSync } from "node:fs";
import { basename, join } from "node:path";
import { RUN_FILES } from "@quorvel/service-host";
import { logFilePath } from "../../base/index.ts";
import { wasModifiedSince } from "../file-age.ts";
import { resolveNativeInstanceLogPaths } from "../native/diagnostics.ts";
import { runFolder, type Site } from "../site.ts";

const TAIL_MAX_BYTES = 65_536;
const TAIL_MAX_LINES = 80;
const LAUNCHER_START_MARKER = "[main] launcher starting";
const BOOT_EPOCH_MS = Date.now() - 2000;

export function wasUpdatedDuringCurrentLaunch(path: string): boolean {
  return wasModifiedSince(path, BOOT_EPOCH_MS);
}

/** The end of the recent logs in one line. Empty if none could be read. */
export function readRecentStartupLogs(site: Site, launcherLog = logFilePath()): string {
  const usual = [RUN_FILES.apiErrors, "api-lifecycle.ndjson", RUN_FILES.webErrors];
  const serviceLogs = new Set([
    ...usual.map((name) => join(runFolder(site), name)),
    ...resolveNativeInstanceLogPaths(site),
  ]);
  const tails = [
    describeTail(launcherLog, LAUNCHER_START_MARKER),
    ...[...serviceLogs].filter(wasUpdatedDuringCurrentLaunch).map((path) => describeTail(path)),
  ];
  return tails.filter(Boolean).join(" | ");
}

/** The end of a log. With a marker, only the part from its last occurrence on. */
function describeTail(path: string, marker?: string): string {
  const lines = readLastLines(path);
  const start = marker ? lines.findLastIndex((line) => line.includes(marker)) : 0;
  if (start < 0 || lines.length === 0) return "";
  return `${basename(path)}: ${lines.slice(start).slice(-TAIL_MAX_LINES).join(" ")}`;
}

function readLastLines(path: string): string[] {
  let file: number | undefined;
  try {
    file = openSync(path, "r");
    const { size } = fstatSync(file);
    const bytes = Buffer.alloc(Math.min(size, TAIL_MAX_BYTES));
    const count = readSync(file, bytes, 0, bytes.length, size - bytes.length);
    const lines = bytes.toString("utf8", 0, count).split(/\r\n?|\n/);
    // If the text begins in the middle of the file, its first line may be incomplete.
    return lines.slice(count < size ? 1 : 0).filter((line) => line.trim());
  } catch {
    return [];
  } finally {
    if (file !== undefined) closeSync(file);
  }
}
