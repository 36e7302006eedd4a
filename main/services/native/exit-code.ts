/** Interprets the end of a host: a crash, an exit that it has reported, or a kill from outside. */
import { existsSync } from "node:fs";
import type { ServiceHostHandle } from "../host/handle.ts";
import { readLifecycleEventsSince } from "./diagnostics.ts";
import { resolveNativeServiceHostPath } from "./launch-spec.ts";

type ServiceHostDeathKind = "crash" | "self-exit" | "external-termination" | "external-file-removed" | "unknown";

export interface ServiceHostDeathEvidence {
  readonly exitCode: number | null;
  readonly signal?: NodeJS.Signals | null;
  readonly lifecycleEvents?: readonly string[];
  readonly hostFileExists?: boolean;
}

export interface ServiceHostDeath {
  readonly deathKind: ServiceHostDeathKind;
  readonly isExternal: boolean;
  readonly exitCode: number | null;
  readonly uptimeSec: number;
  /** When the host's start began. */
  readonly notBeforeMs: number;
}

const KNOWN_EXIT_CODES = new Map([
  [0, "clean exit"],
  [0x40010004, "external termination (Task Manager end task / OS shutdown / antivirus)"],
  [0xc0000005, "access violation (native crash)"],
  [0xc0000409, "stack buffer overrun / fail-fast (native crash)"],
  [0xc000013a, "Ctrl+C or console close"],
  [0xe06d7363, ".NET unhandled exception (ServiceHost crash)"],
]);

// The exit codes of crashes on Windows, where other systems report a signal.
const CRASH_EXIT_CODES = [0xc0000005, 0xc0000409, 0xc00000fd, 0xc000013a, 0xe06d7363, 0xe0434352];
const CRASH_SIGNALS = ["SIGSEGV", "SIGABRT", "SIGBUS", "SIGILL", "SIGFPE", "SIGTRAP"];
/**
 * The exit codes of a kill from outside. Management tools may use 0, but a host only exits with 0 after it has reported
 * that.
 */
const EXTERNAL_EXIT_CODES = [0x40010004, 0xffffffff, 0];
const EXTERNAL_SIGNALS = ["SIGKILL", "SIGTERM"];

const HOST_NARRATED_EXIT_EVENTS = [
  "shutdown_requested",
  "shutdown_complete",
  "stop_requested_during_start",
  "startup_failed",
];

export function describeExitCode(code: number | null, signal: string | null): string {
  if (signal) return `terminated by signal ${signal}`;
  if (code === null) return "exit code unavailable (no code, no signal)";
  return `${KNOWN_EXIT_CODES.get(code) ?? "unclassified"} (dec=${code}, hex=0x${(code >>> 0).toString(16)})`;
}

export function classifyServiceHostDeath(evidence: ServiceHostDeathEvidence): ServiceHostDeathKind {
  const { exitCode, signal, lifecycleEvents = [], hostFileExists = true } = evidence;
  const endedBy = (codes: readonly number[], signals: readonly string[]) =>
    exitCode === null ? signals.includes(signal ?? "") : codes.includes(exitCode >>> 0);
  if (endedBy(CRASH_EXIT_CODES, CRASH_SIGNALS)) return "crash";
  if (lifecycleEvents.some((event) => HOST_NARRATED_EXIT_EVENTS.includes(event))) return "self-exit";
  if (!endedBy(EXTERNAL_EXIT_CODES, EXTERNAL_SIGNALS)) return "unknown";
  return hostFileExists ? "external-termination" : "external-file-removed";
}

/** Finds out why a host ended. This is unknown for a script, since a script may exit with 0 by itself. */
export function examineHostDeath(handle: ServiceHostHandle): ServiceHostDeath {
  const { child, profile, installation, launchStartedAt, spawnedAt } = handle;
  const deathKind =
    profile === "native"
      ? classifyServiceHostDeath({
          exitCode: child.exitCode,
          signal: child.signalCode,
          lifecycleEvents: readLifecycleEventsSince(installation, spawnedAt),
          hostFileExists: existsSync(resolveNativeServiceHostPath(installation)),
        })
      : "unknown";
  return {
    deathKind,
    isExternal: deathKind === "external-termination" || deathKind === "external-file-removed",
    exitCode: child.exitCode,
    uptimeSec: Math.round((Date.now() - launchStartedAt) / 1000),
    notBeforeMs: launchStartedAt,
  };
}
