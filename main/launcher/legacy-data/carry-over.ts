/**
 * Migrates the data of releases for macOS up to 1.1.1, which was stored elsewhere. Each start copies what hasn't been
 * copied yet. The older folder is kept.
 */
import { existsSync } from "node:fs";
import { Worker } from "node:worker_threads";
import { deferred } from "../../../shared/index.ts";
import { workerPath } from "../../base/index.ts";
import { logMain } from "../log.ts";
import type { Launcher } from "../state.ts";
import type { MirrorProgress } from "./beside-services.ts";
import { legacyRoots } from "./roots.ts";

/** Migrates the data. Resolves when the services may start, while the rest is still being copied. */
export async function carryLegacyDataOver({ installation, startupState }: Launcher): Promise<void> {
  if (!existsSync(legacyRoots().legacyRoot)) return;
  const prepared = deferred();
  const worker = new Worker(workerPath(installation, "legacy-data"));
  worker.on("message", (message: "prepared" | MirrorProgress) => {
    if (message === "prepared") return prepared.resolve();
    const { category, copied, total, percentage } = message;
    const progress = `正在后台迁移历史数据（${category}）... ${percentage}% (${copied}/${total})`;
    startupState.update({ phase: "RECOVERING_HOST", message: progress });
  });
  worker.on("error", ({ message }) => logMain(`macOS legacy data recovery failed: ${message}`, "WARN"));
  worker.on("exit", () => prepared.resolve());
  await prepared.promise;
  worker.unref();
}
