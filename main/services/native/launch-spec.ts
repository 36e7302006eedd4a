/**
 * Builds the command line of the native host, a Windows program that the installer adds. A checkout without it uses our
 * supervisor instead.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { builtFiles } from "@quorvel/service-host";
import { isCarrierId } from "../../base/index.ts";
import { placeOf, type Site } from "../site.ts";
import { NativeServiceHostError } from "./errors.ts";

const NATIVE_SERVICE_HOST_FILE_NAME = "LumaroServiceHost.exe";
const LEGACY_NATIVE_SERVICE_HOST_FILE_NAME = "QuorvelServiceHost.exe";

export interface LaunchContext {
  readonly launchId?: string;
  readonly buildVersion?: string;
}

interface NativeServiceHostLaunchSpec {
  readonly executable: string;
  readonly args: readonly string[];
  readonly cwd: string;
}

export function resolveNativeServiceHostPath({ root, buildFolder, packaged }: Site): string {
  const current = join(root, NATIVE_SERVICE_HOST_FILE_NAME);
  const legacy = join(root, LEGACY_NATIVE_SERVICE_HOST_FILE_NAME);
  if (existsSync(current)) return current;
  return packaged || existsSync(legacy) ? legacy : builtFiles(buildFolder).supervisor;
}

function runsSupervisor(site: Site): boolean {
  return resolveNativeServiceHostPath(site) === builtFiles(site.buildFolder).supervisor;
}

export function isNativeHostSupported(site: Site): boolean {
  return site.system === "win32" || runsSupervisor(site);
}

/** The command line of the host in one of its modes. If a file is missing, the error contains `role`. */
export function nativeHostCommand(site: Site, role: string, args: readonly string[]): NativeServiceHostLaunchSpec {
  const path = resolveNativeServiceHostPath(site);
  const isSupervisor = runsSupervisor(site);
  const lacksConfig = !isSupervisor && !existsSync(`${path}.config`);
  if (lacksConfig || !existsSync(path)) {
    const files = lacksConfig ? `${path}, ${path}.config` : path;
    throw new NativeServiceHostError("NATIVE_SERVICE_HOST_MISSING", `Missing ${role} payload: ${files}`);
  }
  return isSupervisor
    ? { executable: process.execPath, args: [path, ...args], cwd: site.root }
    : { executable: path, args, cwd: site.root };
}

export function resolveNativeServiceHostLaunchSpec(site: Site, context: LaunchContext): NativeServiceHostLaunchSpec {
  if (!isNativeHostSupported(site)) {
    const message = "Native service host is only supported on Windows";
    throw new NativeServiceHostError("NATIVE_SERVICE_HOST_UNSUPPORTED", message);
  }
  const { env, dataRoot } = placeOf(site);
  const distributionId = env.QUORVEL_DISTRIBUTION_ID?.trim().toLowerCase() ?? null;
  const option = (name: string, value = "") => (value.trim() ? [name, value.trim()] : []);
  return nativeHostCommand(site, "native service host", [
    ...["--mode", "serve", "--enable-native-runtime", "--packaged-production"],
    ...["--project-root", site.root, "--user-data-root", dataRoot],
    ...["--launcher-pid", String(process.pid)],
    ...["--launcher-started-at", String(Math.max(0, Math.round(Date.now() - process.uptime() * 1000)))],
    "--stop-on-launcher-exit",
    ...option("--launch-id", context.launchId),
    ...option("--build-version", context.buildVersion),
    ...(isCarrierId(distributionId) ? ["--distribution-id", distributionId] : []),
    ...(/^(1|true|yes)$/i.test(env.QUORVEL_WINDOWS_RANDOM_PORTS ?? "") ? ["--random-ports"] : []),
  ]);
}
