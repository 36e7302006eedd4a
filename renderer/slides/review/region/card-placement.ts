import { clamp } from "../../../../shared/index.ts";

/** A region in the container's pixels. */
export interface Region {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

interface RegionCardPlacement {
  readonly side: "right" | "below" | "left" | "above" | "overlay";
  readonly top: number;
  readonly left: number;
  readonly width: number;
  readonly containerWidth: number;
  readonly containerHeight: number;
}

const MARGIN = 12;
const GAP = 8;
const CARD = { height: 120, minWidth: 240, maxWidth: 360 };

/** Places the card beside the region, at the first place where it fits. If there is none, it lies over the slide. */
export function placeRegionCard(region: Region, containerWidth: number, containerHeight: number): RegionCardPlacement {
  const right = region.left + region.width + GAP;
  const rightWidth = Math.min(containerWidth - MARGIN - right, CARD.maxWidth);
  const leftWidth = Math.min(region.left - GAP - MARGIN, CARD.maxWidth);
  const width = clamp(containerWidth - 2 * MARGIN, 0, CARD.maxWidth);
  const left = clamp(
    region.left + (region.width - width) / 2,
    MARGIN,
    Math.max(containerWidth - MARGIN - width, MARGIN),
  );
  const below = { side: "below", top: region.top + region.height + GAP, left, width } as const;
  const above = { side: "above", top: region.top - GAP - CARD.height, left, width } as const;
  const bottom = containerHeight - MARGIN;
  const places = [
    [rightWidth >= CARD.minWidth, { side: "right", top: region.top, left: right, width: rightWidth }],
    [below.top + CARD.height <= bottom, below],
    [
      leftWidth >= CARD.minWidth,
      { side: "left", top: region.top, left: region.left - GAP - leftWidth, width: leftWidth },
    ],
    [above.top >= MARGIN, above],
    [below.top < bottom, below],
    [above.top >= 0, above],
  ] as const;
  const place = places.find(([fits]) => fits)?.[1] ?? { ...below, side: "overlay" };
  return { ...place, containerWidth, containerHeight };
}
