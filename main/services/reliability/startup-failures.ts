import { createReliabilityEnvelope, type ReliabilityEnvelope } from "@quorvel/reliability";
import { getLauncherSpoolWriter } from "./spools.ts";

interface StartupFailure {
  readonly launchId: string;
  readonly buildVersion: string;
  readonly causeCode: string;
  readonly suggestion?: string;
  readonly logPath?: string;
}

export function buildLauncherStartupFailureEnvelope(failure: StartupFailure): ReliabilityEnvelope {
  const { launchId, buildVersion, causeCode, suggestion, logPath } = failure;
  return createReliabilityEnvelope({
    eventType: "startup_failure",
    component: "desktop",
    stage: "startup.launcher",
    causeCode,
    terminal: true,
    terminalOwner: "system",
    launchId,
    buildVersion,
    ...(suggestion && { safeSuggestion: suggestion }),
    payload: { sourceSurface: "launcher", ...(logPath && { logPath }) },
  });
}

export function recordLauncherStartupFailure(failure: StartupFailure): boolean {
  return getLauncherSpoolWriter().append(buildLauncherStartupFailureEnvelope(failure));
}
