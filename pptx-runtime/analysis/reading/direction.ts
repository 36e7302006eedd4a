import type { RenderSlide } from "../../render/index.ts";
import { depthFirst } from "./node-ids.ts";
import { nodeText, RIGHT_TO_LEFT } from "./node-text.ts";

/** Tells who draws on a deck in Arabic or Hebrew that not only its lines begin at the right. */
export function directionNote(slides: readonly Pick<RenderSlide, "nodes">[]): string | undefined {
  const words = slides.flatMap(({ nodes }) => depthFirst(nodes).map(nodeText)).join("");
  const count = (letters: RegExp) => words.match(new RegExp(letters, "gu"))?.length ?? 0;
  if (2 * count(RIGHT_TO_LEFT) <= count(/\p{L}/u)) return undefined;
  return "(This deck is read from the right: the first of several cards, steps or columns stands at the right)";
}
