/** Places the pet's window: small in a corner, and larger upwards while the pet has messages. */
import type { Display, Point, Rectangle, Size } from "@quorvel/desktop";
import { z } from "zod";
import { clamp } from "../../shared/index.ts";

/** The minimum width that the browser allows for such a window. */
const MIN_WIDTH = 252;
const EDGE_GAP = 8;
/** The maximum size relative to the work area. The browser would shrink and move a larger window of this kind. */
const MAX_SHARE = 0.25;

const placementSchema = z.object({
  displayId: z.number(),
  x: z.number(),
  y: z.number(),
  width: z.number().positive(),
  height: z.number().positive(),
});
export type PetPlacement = z.infer<typeof placementSchema>;

/** The pet grows with the display, within limits. */
function petSizeForWorkArea({ height }: Rectangle): Size {
  const scale = clamp((0.4 * height) / 1040, 0.3, 0.75);
  return { width: Math.max(MIN_WIDTH, Math.round(600 * scale)), height: Math.round(540 * scale) };
}

function defaultPetPosition(area: Rectangle, { width, height }: Size): Point {
  return clampPetPosition(
    { x: area.x + area.width - width - EDGE_GAP, y: area.y + area.height - height - EDGE_GAP },
    area,
    { width, height },
  );
}

/** The nearest position at which the whole window is visible. */
function clampPetPosition({ x, y }: Point, area: Rectangle, { width, height }: Size): Point {
  return {
    x: Math.round(clamp(x, area.x, Math.max(area.x, area.x + area.width - width))),
    y: Math.round(clamp(y, area.y, Math.max(area.y, area.y + area.height - height))),
  };
}

/** The bounds of another size in which the pet's feet are at the same point. */
function standingAt({ x, y, width, height }: Rectangle, size: Size, area: Rectangle): Rectangle {
  const position = { x: x + (width - size.width) / 2, y: y + height - size.height };
  return { ...clampPetPosition(position, area, size), ...size };
}

/**
 * The window's bounds without messages. `stored` is the unchecked value from the preferences. If its display is
 * missing, the pet is placed on the primary one.
 */
export function restingBounds(stored: unknown, displays: readonly Display[]): Rectangle | undefined {
  const placement = placementSchema.safeParse(stored).data;
  const display = displays.find(({ id }) => id === placement?.displayId);
  if (placement && display) {
    return standingAt(placement, petSizeForWorkArea(display.workArea), display.workArea);
  }
  const area = (displays.find(({ isPrimary }) => isPrimary) ?? displays[0])?.workArea;
  if (!area) return undefined;
  const size = petSizeForWorkArea(area);
  return { ...defaultPetPosition(area, size), ...size };
}

/** The window's bounds with `room` above the pet for its messages. */
export function boundsWithRoom(resting: Rectangle, room: Size, area: Rectangle): Rectangle {
  const width = Math.max(resting.width, room.width);
  const height = Math.min(resting.height + room.height, Math.floor((area.width * area.height * MAX_SHARE) / width));
  return standingAt(resting, { width, height: Math.min(height, area.height) }, area);
}

/** The bounds without messages for a window that was moved to `bounds`. */
export function boundsWithoutMessages(bounds: Rectangle, area: Rectangle): Rectangle {
  return standingAt(bounds, petSizeForWorkArea(area), area);
}
