/** What the presenter and the audience of a slide show tell each other. */
import { z } from "zod";
import { color, finiteNumber, flag, nonNegativeInteger, record } from "./scalars.ts";

export const showSyncState = record({
  /** The current slide. */
  idx: nonNegativeInteger,
  played: nonNegativeInteger,
  playing: flag,
  fresh: flag,
  ended: flag,
  /** The screen is blacked out. */
  black: flag,
});

const point = { x: finiteNumber, y: finiteNumber };

export const showInkEvent = z.discriminatedUnion("type", [
  record({ type: z.literal("laser"), ...point }),
  record({ type: z.literal("stroke-start"), ...point, color }),
  record({ type: z.literal("stroke-move"), ...point }),
  record({ type: z.literal("clear") }),
]);

export const audienceDirection = z.enum(["next", "prev", "exit"]);

export type ShowSyncState = z.infer<typeof showSyncState>;
export type ShowInkEvent = z.infer<typeof showInkEvent>;
export type AudienceDirection = z.infer<typeof audienceDirection>;
