/** Reads the file in which a host describes itself and the addresses of the services. Only hosts write it. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import {
  type ControlAddress,
  RUN_FILES,
  readJsonRecord,
  removeFile,
  removePipe,
  stateFolder,
} from "@quorvel/service-host";
import { wasModifiedSince } from "../file-age.ts";
import { placeOf, type Site } from "../site.ts";
import type { ServiceHostHandle } from "./handle.ts";

/** The host's state file. Missing values are empty, or 0. */
export interface RuntimeState {
  readonly frontendUrl: string;
  /** The API's address, which ends in "/". */
  readonly apiUrl: string;
  readonly ports: readonly number[];
  readonly state: string;
  readonly pipeName: string;
  readonly instanceId: string;
  readonly hostPid: number;
  /** When the host started, in milliseconds since the epoch. */
  readonly hostStartedAtUtc: number | null;
  readonly projectRoot: string;
}

export type NativeHostControl = ControlAddress & Pick<RuntimeState, "hostPid" | "hostStartedAtUtc" | "projectRoot">;

function runtimeStateCandidates(site: Site): string[] {
  const place = placeOf(site);
  const local = join(site.root, ".quorvel", "run");
  const others = place.env.QUORVEL_RUN_DIR ? [] : [join(local, site.system === "win32" ? "windows" : "macos"), local];
  return [stateFolder(place), ...others].map((folder) => join(folder, RUN_FILES.runtimeState));
}

export function resolveRuntimeStatePath(site: Site): string | undefined {
  return runtimeStateCandidates(site).find((path) => existsSync(path));
}

/** Deletes the state file of a host that can't be reached. */
export function clearNativeRuntimeState(site: Site, { pipeName }: NativeHostControl): void {
  removePipe(pipeName);
  const path = resolveRuntimeStatePath(site);
  if (path) removeFile(path);
}

/** Reads the state file. Undefined while it is missing, older than `notBeforeMs`, or no valid JSON. */
export function readRuntimeState(site: Site, notBeforeMs = 0): RuntimeState | undefined {
  const path = resolveRuntimeStatePath(site);
  const file = path && wasModifiedSince(path, notBeforeMs) && readJsonRecord(path);
  if (!file) return undefined;
  const apiUrl = addressOf(file.ApiUrl, file.apiPort);
  const ports = [file.WebPort ?? file.frontendPort, file.ApiPort ?? file.apiPort];
  return {
    frontendUrl: addressOf(file.FrontendUrl, file.frontendPort),
    apiUrl: !apiUrl || apiUrl.endsWith("/") ? apiUrl : `${apiUrl}/`,
    ports: ports.filter((port): port is number => typeof port === "number" && port > 0),
    state: String(file.State ?? file.state ?? ""),
    pipeName: String(file.PipeName ?? file.pipeName ?? ""),
    instanceId: String(file.InstanceId ?? file.instanceId ?? ""),
    hostPid: Number(file.HostPid ?? file.hostPid) || 0,
    hostStartedAtUtc: Date.parse(String(file.HostStartedAtUtc ?? file.hostStartedAtUtc)) || null,
    projectRoot: String(file.ProjectRoot ?? file.projectRoot ?? ""),
  };
}

function addressOf(url: unknown, port: unknown): string {
  const address = url ?? (port ? `http://127.0.0.1:${port}/` : "");
  return typeof address === "string" ? address : "";
}

export function isSameProjectRoot(one: string, other: string): boolean {
  const normalizeProjectRoot = (root: string) => root.replace(/[\\/]+$/, "").toLowerCase();
  return normalizeProjectRoot(one) === normalizeProjectRoot(other);
}

export function belongsTo({ child, installation }: ServiceHostHandle, state: RuntimeState): boolean {
  return state.hostPid === child.pid && isSameProjectRoot(state.projectRoot, installation.root);
}

/** The address of the host's control pipe; with a handle, only if it belongs to that host. */
export function getNativeRuntimeState(site: Site, expected?: ServiceHostHandle): NativeHostControl | undefined {
  const state = readRuntimeState(site);
  if (!state || (expected && !belongsTo(expected, state))) return undefined;
  const { pipeName, instanceId, hostPid, hostStartedAtUtc, projectRoot } = state;
  if (!pipeName || !instanceId || !hostPid || !projectRoot) return undefined;
  return { system: site.system, pipeName, instanceId, hostPid, hostStartedAtUtc, projectRoot };
}
