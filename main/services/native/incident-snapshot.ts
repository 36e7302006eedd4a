/**
 * Records the state of the machine when a host was killed from outside, since such a host leaves no log. The record is
 * never sent anywhere.
 */
import { randomBytes } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, readdir, stat, writeFile } from "node:fs/promises";
import { release } from "node:os";
import { join } from "node:path";
import { removeFile } from "@quorvel/service-host";
import { errorMessage } from "../../../shared/index.ts";
import { appendLog } from "../../base/index.ts";
import { placeOf, runFolder, type Site } from "../site.ts";
import { readLifecycleEventsSince } from "./diagnostics.ts";
import type { ServiceHostDeath } from "./exit-code.ts";
import {
  collectDefenderStatus,
  collectEventLogWindow,
  collectFileSignature,
  collectProcessList,
  collectSecurityCenter2,
  EVENT_WINDOW_MINUTES,
  type ProcessEntry,
  type Query,
  runPowerShell,
  unavailable,
} from "./incident-probes.ts";
import { resolveNativeServiceHostPath } from "./launch-spec.ts";

const KEEP_INCIDENT_FILES = 5;
const MAX_CHILD_PROCESSES = 50;

const PRIVACY = {
  commandLines: "not collected",
  environmentVariables: "not collected",
  securityEventLog: "not collected",
  upload: "none — file stays local until the user attaches it to a report",
};

interface IncidentSnapshotOptions extends Omit<ServiceHostDeath, "isExternal"> {
  readonly installation: Site;
  readonly phase: "startup" | "runtime";
  readonly attempt?: number;
}

const warn = (text: string) => appendLog(`[incident] ${text}`, "WARN", "incident");

/** Writes the record and returns its path, or null. Never fails. */
export async function captureIncidentSnapshot(options: IncidentSnapshotOptions): Promise<string | null> {
  const { installation, phase, deathKind, exitCode, uptimeSec } = options;
  warn(`capturing snapshot: phase=${phase} deathKind=${deathKind} exit=${exitCode} uptime=${uptimeSec}s`);
  try {
    const deathTime = new Date();
    const report = await buildReport(options, deathTime);
    const folder = runFolder(installation);
    const path = join(folder, `incident-${formatFileStamp(deathTime)}-${randomBytes(2).toString("hex")}.json`);
    await mkdir(folder, { recursive: true });
    await writeFile(path, JSON.stringify(report, null, 2));
    await pruneIncidentFiles(folder);
    warn(`snapshot written: ${path}`);
    return path;
  } catch (error) {
    warn(`snapshot capture failed: ${errorMessage(error)}`);
    return null;
  }
}

async function buildReport(options: IncidentSnapshotOptions, deathTime: Date) {
  const { installation, phase, attempt = null, exitCode, uptimeSec, deathKind, notBeforeMs } = options;
  const { env } = placeOf(installation);
  const hostPath = resolveNativeServiceHostPath(installation);
  const lifecycleEvents = notBeforeMs ? readLifecycleEventsSince(installation, notBeforeMs) : [];
  const query: Query = (pipeline) => runPowerShell(pipeline, env);
  const degrade = (error: unknown) => unavailable(errorMessage(error));
  const [hostSignature, antivirusProducts, windowsDefender, processes, eventLog] = await Promise.all([
    collectFileSignature(query, hostPath).catch(degrade),
    collectSecurityCenter2(query).catch(degrade),
    collectDefenderStatus(query).catch(degrade),
    collectProcessList(query).catch((error) => ({ unavailableReason: errorMessage(error) })),
    collectEventLogWindow(query, deathTime).catch(degrade),
  ]);
  return {
    schemaVersion: 1,
    capturedAtUtc: deathTime.toISOString(),
    platform: installation.system,
    platformRelease: release(),
    appVersion: env.QUORVEL_VERSION ?? null,
    incident: { phase, attempt, exitCode, uptimeSec, deathKind, hostPath, lifecycleEvents },
    hostFile: await describeHostFile(hostPath),
    hostSignature,
    antivirusProducts,
    windowsDefender,
    processes,
    childProcessesRemaining: "entries" in processes ? filterChildProcesses(processes.entries, installation.root) : [],
    eventLogWindowMinutes: EVENT_WINDOW_MINUTES,
    eventLog,
    privacy: PRIVACY,
  };
}

function describeHostFile(hostPath: string) {
  return stat(hostPath).then(
    ({ size, mtime }) => ({ exists: true, sizeBytes: size, modifiedAtUtc: mtime.toISOString() }),
    () => ({ exists: existsSync(hostPath) }),
  );
}

/**
 * The processes from the installation that are still running. They should have ended with the host, and so are
 * evidence.
 */
function filterChildProcesses(entries: readonly ProcessEntry[], projectRoot: string): ProcessEntry[] {
  const asFolder = (path: string) => `${path.replace(/[\\/]+$/, "")}/`.replaceAll("/", "\\").toLowerCase();
  const remaining = entries.filter(({ path }) => path && asFolder(path).startsWith(asFolder(projectRoot)));
  return remaining.slice(0, MAX_CHILD_PROCESSES);
}

async function pruneIncidentFiles(folder: string): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  const incidents = names.filter((name) => name.startsWith("incident-") && name.endsWith(".json")).sort();
  for (const name of incidents.slice(0, -KEEP_INCIDENT_FILES)) removeFile(join(folder, name));
}

/** Formats a local time as YYYYMMDD-HHMMSS. */
function formatFileStamp(time: Date): string {
  const local = new Date(time.getTime() - time.getTimezoneOffset() * 60_000);
  return local.toISOString().slice(0, 19).replace(/[-:]/g, "").replace("T", "-");
}
