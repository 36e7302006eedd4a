/** An installation with the real scripts and the real supervisor, but a simulated backend. */
import { cpSync, existsSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { isPidAlive } from "@quorvel/service-host";
import { build } from "vite";
import { expect, onTestFinished } from "vitest";
import { ROOT } from "../../../scripts/source-files.ts";
import { waitForChildExit } from "../host/handle.ts";
import { isPortFree } from "../host/ports.ts";
import {
  resolveServiceUrls,
  type ServiceHostHandle,
  type StartOptions,
  startManagedServices,
  waitForServices,
} from "../index.ts";
import { eventually, scratchSite } from "./scratch-site.ts";

let supervisorCode: Promise<string> | undefined;

async function bundleSupervisor(): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: "silent",
    root: ROOT,
    ssr: { noExternal: true },
    build: { ssr: "packages/service-host/main.ts", write: false },
  });
  if (!("output" in result)) throw new Error("The supervisor was not bundled");
  return result.output[0].code;
}

export async function installedSite(env?: NodeJS.ProcessEnv) {
  const site = scratchSite({ env });
  supervisorCode ??= bundleSupervisor();
  site.write("build/service-host/main.js", await supervisorCode);
  site.write("build/package.json", { type: "module" });
  site.write("build/pages/conversation/index.html", "");
  cpSync(join(import.meta.dirname, "scripted-backend.mjs"), site.path("build/backend/main.js"));
  for (const script of ["scripts/start-macos.sh", "scripts/stop-macos.sh"])
    cpSync(join(ROOT, script), site.path(script));

  const readJson = (name: string) => JSON.parse(readFileSync(site.path(name), "utf8"));
  const state = (): { State: string; HostPid: number; ApiPid: number; ApiPort?: number; PipeName: string } =>
    readJson("run/runtime-state.json");

  /** Ends the host after the test. */
  const adopt = (handle: ServiceHostHandle) => {
    onTestFinished(async () => {
      handle.child.stdin.destroy();
      await waitForChildExit(handle.child, 60_000);
    });
    return handle;
  };
  const start = async (profile: StartOptions["profile"], options?: Partial<StartOptions>) =>
    adopt(await startManagedServices({ installation: site, profile, ...options }));

  return Object.assign(site, {
    readJson,
    state,
    adopt,
    start,
    async startReady(...args: Parameters<typeof start>) {
      const handle = await start(...args);
      const urls = await resolveServiceUrls(handle);
      await waitForServices({ ...urls, serviceHandle: handle });
      return { handle, ...urls };
    },
    async expectGone({ HostPid, ApiPid, ApiPort, PipeName }: ReturnType<typeof state>) {
      await eventually(async () => {
        expect([HostPid, ApiPid].filter(isPidAlive)).toEqual([]);
        const pipeFolder = process.platform === "win32" ? [] : [dirname(PipeName)];
        expect([site.path("run/shutdown-in-progress.json"), ...pipeFolder].filter(existsSync)).toEqual([]);
        if (ApiPort) expect(await isPortFree(ApiPort)).toBe(true);
      });
    },
  });
}
