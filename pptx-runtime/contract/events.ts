/** The events that the main process sends to pages. */
import type { z } from "zod";
import {
  aiStreamChunk,
  args,
  audienceWish,
  emptyArgs,
  filePath,
  flag,
  historyState,
  label,
  language,
  menuCommand,
  nonNegativeInteger,
  record,
  showInkEvent,
  showSyncState,
  sizeEmu,
  theme,
} from "../records/index.ts";
import { accepts } from "./accepts.ts";
import { renderSlidesWireSchemaV1 } from "./render/slide.ts";
import { openResult } from "./results.ts";

const changedDeck = record({
  slides: renderSlidesWireSchemaV1,
  size: sizeEmu,
  /**
   * The document's revision and state. With these, a view that is used for another document can update itself before it
   * writes.
   */
  revision: nonNegativeInteger.optional(),
  stateId: label.optional(),
});

export const SLIDES_EVENT_WIRE_SCHEMA_V1 = {
  onLanguageChanged: args(language),
  onThemeChanged: args(theme),
  onChromePressed: emptyArgs,
  /** Requests a save before a close. The page answers with `reportCloseSaveResult`. */
  onCloseSaveRequest: emptyArgs,
  onHistoryChanged: args(historyState),
  onDeckChanged: args(changedDeck),
  onOpened: args(openResult),
  onRenamed: args(filePath),
  onMenuCommand: args(menuCommand),
  onAudienceNav: args(audienceWish),
  onShowSync: args(showSyncState),
  onShowInk: args(showInkEvent),
  onAiStream: args(aiStreamChunk),
};

export type SlidesEvent = keyof typeof SLIDES_EVENT_WIRE_SCHEMA_V1;
export type SlidesEventArgs<Name extends SlidesEvent> = Extract<
  z.output<(typeof SLIDES_EVENT_WIRE_SCHEMA_V1)[Name]>,
  unknown[]
>;

/**
 * The events as functions with which the page subscribes to them. Each returns a function that ends the subscription.
 */
export type SlidesApiEvents = {
  [Name in SlidesEvent]: (listener: (...args: SlidesEventArgs<Name>) => void) => () => void;
};

function isEvent(name: string): name is SlidesEvent {
  return Object.hasOwn(SLIDES_EVENT_WIRE_SCHEMA_V1, name);
}

export function isSlidesWireEvent(name: string, args: unknown): boolean {
  return isEvent(name) && accepts(SLIDES_EVENT_WIRE_SCHEMA_V1[name], args);
}

export const slidesPersistenceChangedPayloadWireSchemaV1 = record({
  /** The revision that was saved, or the current one if the changes were discarded. */
  sourceRevision: nonNegativeInteger,
  dirty: flag,
});

type PersistenceChangedPayload = z.infer<typeof slidesPersistenceChangedPayloadWireSchemaV1>;

export function parseSlidesPersistenceChangedPayload(value: unknown): PersistenceChangedPayload | undefined {
  return accepts(slidesPersistenceChangedPayloadWireSchemaV1, value) ? value : undefined;
}
