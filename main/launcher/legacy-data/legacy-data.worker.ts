/**
 * Copies the data in a worker thread, since tens of thousands of files would delay everything else that is starting.
 */
import { parentPort } from "node:worker_threads";
import { logMain, tryOrLog } from "../log.ts";
import { prepareMacosLegacyDataForStartup } from "./before-services.ts";
import { migrateMacosLegacyDataInBackground } from "./beside-services.ts";
import { legacyRoots } from "./roots.ts";

const roots = legacyRoots();

function report(what: string, work: () => string | undefined | Promise<string | undefined>): Promise<void> {
  return tryOrLog(what, async () => {
    const summary = await work();
    if (summary) logMain(`${what}: ${summary}`);
  });
}

await report("macOS legacy pre-startup recovery", () => prepareMacosLegacyDataForStartup(roots));
parentPort?.postMessage("prepared");
await report("macOS legacy background data migration", () =>
  migrateMacosLegacyDataInBackground(roots, (progress) => parentPort?.postMessage(progress)),
);
