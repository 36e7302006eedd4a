import type { SlidesEvent } from "./events.ts";
import { EVENT_NAMES } from "./names.evaluated.ts";

const names: ReadonlySet<unknown> = new Set(EVENT_NAMES);

export function isSlidesEventName(name: unknown): name is SlidesEvent {
  return names.has(name);
}

export const SLIDES_EVENT_WIRE_SCHEMA_V1_METHODS: ReadonlySet<SlidesEvent> = new Set(
  EVENT_NAMES.filter(isSlidesEventName),
);
