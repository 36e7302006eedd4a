/** Records samples of the program's resource usage. No value triggers an action. */
import {
  createReliabilityEnvelope,
  type ReliabilityEnvelope,
  type ReliabilityEventSpoolWriter,
} from "@quorvel/reliability";
import { orElse, sumOf } from "../../../shared/index.ts";

const DESKTOP_RESOURCE_CAUSE_CODES = {
  startupComplete: "RESOURCE_STARTUP_COMPLETE",
  rendererRecoveryTerminal: "RESOURCE_RENDERER_RECOVERY_TERMINAL",
} as const;

/** A sample. A value is null if it couldn't be measured. */
interface ResourceSample {
  readonly rssBytes: number | null;
  readonly handles: null;
  readonly windowCount: number | null;
  readonly rendererCount: number | null;
  readonly rendererMemoryBytes: number | null;
}

interface ResourceMeasures {
  readonly getMemoryUsage?: () => { readonly rss: number };
  readonly getWindowCount?: () => number;
  /** The memory of each renderer process, in KiB. */
  readonly rendererMemory?: readonly number[] | undefined;
}

export interface ResourceObservation {
  readonly causeCode: (typeof DESKTOP_RESOURCE_CAUSE_CODES)[keyof typeof DESKTOP_RESOURCE_CAUSE_CODES];
  readonly launchId: string;
  readonly buildVersion: string;
  readonly sample: ResourceSample;
  readonly desktopRecoveryId?: string | null;
  readonly trigger?: string;
}

export function sampleDesktopProcessResources(measures: ResourceMeasures = {}): ResourceSample {
  const { getMemoryUsage = process.memoryUsage, getWindowCount, rendererMemory } = measures;
  return {
    rssBytes: measure(() => getMemoryUsage().rss),
    handles: null,
    windowCount: measure(() => getWindowCount?.()),
    rendererCount: rendererMemory?.length ?? null,
    rendererMemoryBytes: rendererMemory ? sumOf(rendererMemory) * 1024 : null,
  };
}

function measure<Value>(read: () => Value | undefined): Value | null {
  return orElse(() => read() ?? null, null);
}

function buildDesktopResourceObservationEnvelope(observation: ResourceObservation): ReliabilityEnvelope {
  const { causeCode, launchId, buildVersion, sample, desktopRecoveryId, trigger } = observation;
  return createReliabilityEnvelope({
    eventType: "resource_observation",
    component: "desktop",
    stage: "resource.desktop",
    causeCode,
    terminal: false,
    launchId,
    buildVersion,
    ...(desktopRecoveryId && { desktopRecoveryId }),
    payload: { ...sample, ...(trigger && { trigger }) },
  });
}

export function emitDesktopResourceObservation(
  writer: Pick<ReliabilityEventSpoolWriter, "append">,
  observation: ResourceObservation,
): boolean {
  return writer.append(buildDesktopResourceObservationEnvelope(observation));
}
