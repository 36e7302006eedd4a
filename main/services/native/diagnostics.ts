/** Reads what a host has written to the run folder about a failed start. Files that can't be read are left out. */
import { readFileSync } from "node:fs";
import { basename, isAbsolute, join, relative, resolve } from "node:path";
import { parseJsonRecord, RUN_FILES, readJsonRecord } from "@quorvel/service-host";
import { isRecord, orElse } from "../../../shared/index.ts";
import { wasModifiedSince } from "../file-age.ts";
import type { ServiceHostHandle } from "../host/handle.ts";
import { runFolder, type Site } from "../site.ts";
import { NativeServiceHostError } from "./errors.ts";

const MAX_PART_LENGTH = 8192;
const CLOCK_SLACK_MS = 2000;

export function readNativeStartupFailure(
  site: Site,
  { expectedInstanceId, notBeforeMs = 0 }: { readonly expectedInstanceId?: string; readonly notBeforeMs?: number } = {},
): string {
  const { startupFailure, lifecycle, apiErrors, webErrors } = RUN_FILES;
  const usual = [startupFailure, lifecycle, apiErrors, webErrors].map((name) => join(runFolder(site), name));
  const isExpected = (json: string) => parseJsonRecord(json)?.instanceId === expectedInstanceId;
  return [...new Set([...usual, ...resolveNativeInstanceLogPaths(site, expectedInstanceId)])]
    .filter((path) => wasModifiedSince(path, notBeforeMs - CLOCK_SLACK_MS))
    .flatMap((path) => {
      const name = basename(path);
      let text = readText(path);
      if (expectedInstanceId && name === lifecycle) text = text.split(/\r?\n/).filter(isExpected).join("\n");
      if (expectedInstanceId && name === startupFailure && !isExpected(text)) return [];
      return text ? [`${name}: ${text.slice(-MAX_PART_LENGTH)}`] : [];
    })
    .join(" | ");
}

/** The paths of the logs that the host's own files name. A path outside the run folder is ignored. */
export function resolveNativeInstanceLogPaths(site: Site, expectedInstanceId?: string): string[] {
  const folder = runFolder(site);
  const named = [RUN_FILES.runtimeState, RUN_FILES.startupFailure].flatMap((name) => {
    const file = readJsonRecord(join(folder, name));
    if (!file || (expectedInstanceId && (file.InstanceId ?? file.instanceId) !== expectedInstanceId)) return [];
    const logPaths = isRecord(file.logPaths) ? file.logPaths : {};
    return [file.ApiLogPath, file.WebLogPath, logPaths.api, logPaths.frontend];
  });
  const paths = named.flatMap((path) => (typeof path === "string" && path.trim() ? [resolve(folder, path)] : []));
  return [...new Set(paths)].filter((path) => {
    const way = relative(folder, path);
    return way !== "" && !way.startsWith("..") && !isAbsolute(way);
  });
}

export function nativeHostExitedError({ installation, child, launchStartedAt }: ServiceHostHandle): Error {
  const diagnostics = readNativeStartupFailure(installation, { notBeforeMs: launchStartedAt });
  const exit = `pid=${child.pid ?? "unknown"}, exit=${child.exitCode ?? "unknown"}`;
  return new NativeServiceHostError(
    "NATIVE_SERVICE_HOST_EXITED_EARLY",
    `Native service host exited before runtime state became ready (${exit}).${diagnostics && ` Diagnostics: ${diagnostics}`}`,
  );
}

export function readLifecycleEventsSince(site: Site, notBeforeMs: number): string[] {
  const lines = readText(join(runFolder(site), RUN_FILES.lifecycle)).split("\n");
  return lines.flatMap((line) => {
    const { time, event } = parseJsonRecord(line.trim()) ?? {};
    return typeof time === "string" && typeof event === "string" && Date.parse(time) >= notBeforeMs ? [event] : [];
  });
}

function readText(path: string): string {
  return orElse(() => readFileSync(path, "utf8").trim(), "");
}
