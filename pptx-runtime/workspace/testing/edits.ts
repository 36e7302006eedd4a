/** Actors, a deck and edits whose effect is easy to read back: a page is known by the left edge of its first shape. */
import { EMU_PER_PX } from "../../../shared/index.ts";
import { openPptx } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { buildDeck, shapeXml } from "../../testing/index.ts";
import type { Actor, DocumentSnapshot, Permission } from "../index.ts";

/** With this width, a pixel of a test deck is `EMU_PER_PX`. */
export const FIT_WIDTH = 1280;

export function person(actorId = "ada", ...permissions: Permission[]): Actor {
  const granted = permissions.length > 0 ? permissions : (["read", "write", "save", "manage-views"] as const);
  return { actorId, kind: "human", permissions: new Set(granted) };
}

export function agent(name = "helper"): Actor {
  return { actorId: `mcp:${name}`, kind: "agent", permissions: new Set(["read", "write", "save"]) };
}

export function deckWithEdges(...edges: number[]): Uint8Array {
  return buildDeck({
    slides: edges.map((x) => shapeXml({ id: 2, box: [x * EMU_PER_PX, 0, 914400, 914400], text: "Hello" })),
  });
}

export function move(slide: number | string, x: number, el = "e_2"): OpRecord {
  return { op: "setTransform", target: { slide, el }, box: { x: x * EMU_PER_PX, y: 0, cx: 914400, cy: 914400 } };
}

export function retype(slide: number | string, text: string, el = "e_2"): OpRecord {
  return {
    op: "setText",
    target: { slide, el },
    paragraphs: text.split("\n").map((line) => ({ runs: [{ text: line }] })),
  };
}

/** The edges in the rendered slides, so that outdated caches are found. */
export function edgesShown({ slides }: Pick<DocumentSnapshot, "slides">): number[] {
  return slides.map(({ nodes }) => Math.round(nodes.find((node) => !node.decoration)?.box.x ?? -1));
}

export async function edgesInFile(bytes: Uint8Array): Promise<number[]> {
  const { slides } = (await openPptx(bytes)).deck;
  return slides.map(({ elements }) => (elements[0]?.transform.offset.x ?? -EMU_PER_PX) / EMU_PER_PX);
}
