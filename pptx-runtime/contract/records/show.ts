/** The messages between the presenter and the audience of a slide show. */
import { z } from "zod";
import { color, finiteNumber, flag, nonNegativeInteger, record, sourceId } from "./scalars.ts";

/** The position in seconds of a video or a sound at `at`, a time of the clock. At a rate of 0 it is paused. */
const showMedia = record({ sourceId, time: finiteNumber, at: nonNegativeInteger, rate: finiteNumber });

export const showSyncState = record({
  /** The current slide. */
  idx: nonNegativeInteger,
  played: nonNegativeInteger,
  playing: flag,
  fresh: flag,
  ended: flag,
  /** The screen is blacked out. */
  black: flag,
  /** It is white instead. */
  white: flag.optional(),
  /** The video or sound that was last started, stopped or moved on this slide. */
  media: showMedia.optional(),
});

const point = { x: finiteNumber, y: finiteNumber };

export const showInkEvent = z.discriminatedUnion("type", [
  record({ type: z.literal("laser"), ...point }),
  record({ type: z.literal("stroke-start"), ...point, color }),
  record({ type: z.literal("stroke-move"), ...point }),
  record({ type: z.literal("clear") }),
]);

const audienceDirection = z.enum(["next", "prev", "exit"]);

/** A request from the audience's display. Videos and sounds are only played by the presenter's page. */
export const audienceWish = z.union([audienceDirection, record({ toggleMedia: sourceId })]);

export type ShowSyncState = z.infer<typeof showSyncState>;
export type ShowInkEvent = z.infer<typeof showInkEvent>;
export type ShowMedia = z.infer<typeof showMedia>;
export type AudienceDirection = z.infer<typeof audienceDirection>;
export type AudienceWish = z.infer<typeof audienceWish>;
