/**
 * Checks the conditions for moving an older edition's data: there are no links and no unusual files, and none of its
 * services is running.
 */
import { lstatSync, readdirSync, readFileSync, type Stats } from "node:fs";
import { basename, join } from "node:path";
import { errorCode } from "../../../shared/index.ts";

const PROCESS_ID_KEY = /^(host|launcher|api|web|frontend|redis)pid$/i;

/** Links are never followed: one could lead the move out of its two folders. */
export function statusWithoutLinks(path: string): Stats | undefined {
  const status = lstatSync(path, { throwIfNoEntry: false });
  if (status?.isSymbolicLink()) throw new Error(`用户数据迁移遇到链接，已停止：${path}`);
  return status;
}

export function preflight(path: string): void {
  const status = statusWithoutLinks(path);
  if (!status) return;
  if (status.isDirectory()) for (const name of readdirSync(path)) preflight(join(path, name));
  else if (!status.isFile()) throw new Error(`用户数据迁移遇到不支持的文件类型：${path}`);
  else if (/\.pid$/i.test(path)) assertProcessStopped(readFileSync(path, "utf8").trim());
  else if (basename(path).toLowerCase() === "runtime-state.json") assertServicesStopped(path);
}

export function assertServicesStopped(runtimeStatePath: string): void {
  const state: unknown = JSON.parse(readFileSync(runtimeStatePath, "utf8").replace(/^\uFEFF/, ""));
  for (const [key, value] of Object.entries(state ?? {})) if (PROCESS_ID_KEY.test(key)) assertProcessStopped(value);
}

function assertProcessStopped(value: unknown): void {
  const id = Number(value);
  if (!Number.isSafeInteger(id) || id <= 0) return;
  try {
    process.kill(id, 0);
  } catch (error) {
    if (errorCode(error) === "ESRCH") return;
    throw error;
  }
  throw new Error(`旧版 Lumaro 服务仍在运行（PID=${id}），请退出后重试用户数据迁移`);
}
