/** The messages between the presenter and the audience of a slide show. */
import { z } from "zod";
import { color, finiteNumber, flag, nonNegativeInteger, record, shortText, sourceId } from "./scalars.ts";

/** The position of a video or sound in seconds at the time `at`. With a rate of 0, it is paused. */
const showMedia = record({ sourceId, time: finiteNumber, at: nonNegativeInteger, rate: finiteNumber });

export const showSyncState = record({
  /** The index of the current slide on the presenter's page. */
  idx: nonNegativeInteger,
  /** The slide's id. While others move slides, the audience's page may have it at another place. */
  slideId: shortText.optional(),
  played: nonNegativeInteger,
  playing: flag,
  fresh: flag,
  ended: flag,
  /** Whether the screen is black. */
  black: flag,
  /** Whether the screen is white instead. */
  white: flag.optional(),
  /** The video or sound on this slide that was last started, stopped or moved. */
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

/** A request from the audience's display. Only the presenter's page plays videos and sounds. */
export const audienceWish = z.union([audienceDirection, record({ toggleMedia: sourceId })]);

export type ShowSyncState = z.infer<typeof showSyncState>;
export type ShowInkEvent = z.infer<typeof showInkEvent>;
export type ShowMedia = z.infer<typeof showMedia>;
export type AudienceDirection = z.infer<typeof audienceDirection>;
export type AudienceWish = z.infer<typeof audienceWish>;
