/** Reads the ends of the program's logs, without keys and tokens. */
import { open, readdir, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { hostLogFolder } from "@quorvel/service-host";
import { publicAiError, redactSensitiveText } from "../../ai-core/index.ts";
import { unlessMissing } from "../../machine/index.ts";
import { MIB } from "../../shared/index.ts";
import type { Settings } from "../base/index.ts";

const LOG_NAME = /\.(log|ndjson)(\.\d+)?$/;
const MAX_FILES = 20;
const TAIL_BYTES = MIB;

interface Log {
  readonly path: string;
  readonly modifiedAt: number;
}

async function logsIn(folder: string): Promise<Log[]> {
  const names = await readdir(folder).catch(() => []);
  const paths = names.filter((name) => LOG_NAME.test(name)).map((name) => join(folder, name));
  const logs = await Promise.all(
    paths.map(async (path) => {
      const status = await unlessMissing(stat(path));
      return status ? [{ path, modifiedAt: status.mtimeMs }] : [];
    }),
  );
  return logs.flat();
}

async function readTail(path: string): Promise<string> {
  const file = await open(path, "r");
  try {
    const { size } = await file.stat();
    const bytes = Buffer.alloc(Math.min(size, TAIL_BYTES));
    const { bytesRead } = await file.read(bytes, 0, bytes.length, size - bytes.length);
    const text = bytes.toString("utf8", 0, bytesRead);
    // The first line is removed, since it may begin in the middle of a key, which wouldn't be recognised.
    return redactSensitiveText(size > bytes.length ? text.replace(/^.*\n?/, "") : text);
  } finally {
    await file.close();
  }
}

/** The latest log of each name. */
export async function recentLogs({ dataRoot, projectRoot }: Settings): Promise<{ name: string; text: string }[]> {
  const { QUORVEL_LOG_DIR: chosen } = process.env;
  const folders = [chosen, join(dataRoot, "logs"), join(projectRoot, "logs"), hostLogFolder({ dataRoot })];
  const found = await Promise.all([...new Set(folders)].map((folder) => (folder ? logsIn(folder) : [])));
  const oldestFirst = found.flat().sort((one, other) => one.modifiedAt - other.modifiedAt);
  const byName = new Map(oldestFirst.slice(-MAX_FILES).map(({ path }) => [basename(path), path]));
  return Promise.all(
    [...byName].map(async ([name, path]) => ({
      name,
      text: await readTail(path).catch((error) => publicAiError(error)),
    })),
  );
}
