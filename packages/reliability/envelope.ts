import { randomUUID } from "node:crypto";

export interface ReliabilityEvent {
  readonly eventType: "recovery" | "startup_failure" | "resource_observation";
  readonly component: string;
  readonly stage: string;
  readonly causeCode: string;
  /** Whether the event is the last one of its cycle or failure. */
  readonly terminal: boolean;
  readonly terminalOwner?: "system";
  readonly launchId: string;
  readonly buildVersion: string;
  readonly desktopRecoveryId?: string;
  readonly safeSuggestion?: string;
  readonly payload?: Readonly<Record<string, unknown>>;
}

export interface ReliabilityEnvelope extends ReliabilityEvent {
  readonly schemaVersion: 1;
  /** The id of the event, with which a collector that reads a file twice counts it only once. */
  readonly eventId: string;
  readonly occurredAt: string;
}

export function createReliabilityEnvelope(event: ReliabilityEvent): ReliabilityEnvelope {
  return { schemaVersion: 1, eventId: randomUUID(), occurredAt: new Date().toISOString(), ...event };
}
