/** Places the card of a tour's step beside the element that it explains. All values are CSS pixels of the window. */
import { clamp } from "../../../../shared/index.ts";

export type Side = "right" | "left" | "top" | "bottom";

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Box extends Size {
  readonly left: number;
  readonly top: number;
}

const GAP = 16;
const MARGIN = 12;

const CANDIDATES: Record<Side, readonly Side[]> = {
  right: ["right", "left", "bottom", "top"],
  left: ["left", "right", "bottom", "top"],
  top: ["top", "bottom", "right", "left"],
  bottom: ["bottom", "top", "right", "left"],
};

function cardPosition(spot: Box, side: Side, card: Size): { left: number; top: number } {
  const beside = spot.height > card.height ? spot.top : spot.top + (spot.height - card.height) / 2;
  switch (side) {
    case "right":
      return { left: spot.left + spot.width + GAP, top: beside };
    case "left":
      return { left: spot.left - GAP - card.width, top: beside };
    case "top":
      return { left: spot.left, top: spot.top - GAP - card.height };
    case "bottom":
      return { left: spot.left, top: spot.top + spot.height + GAP };
  }
}

/**
 * Places the card on the preferred side, or else on the first side with enough room. If there is none, the card is
 * moved into the window.
 */
export function placeTourCard(spot: Box, wanted: Side, view: Size, card: Size): { left: number; top: number } {
  const positions = CANDIDATES[wanted].map((side) => cardPosition(spot, side, card));
  const fits = ({ left, top }: { left: number; top: number }) =>
    left >= 0 && top >= 0 && left + card.width <= view.width && top + card.height <= view.height;
  const { left, top } = positions.find(fits) ?? positions.at(-1) ?? spot;
  return {
    left: clamp(left, MARGIN, Math.max(MARGIN, view.width - card.width - MARGIN)),
    top: clamp(top, MARGIN, Math.max(MARGIN, view.height - card.height - MARGIN)),
  };
}
