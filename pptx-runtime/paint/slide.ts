import type { RenderSlide } from "../render/portable.ts";
import { rectFigure } from "./figures.ts";
import { paintFill, solid } from "./fills/fill.ts";
import { paintNode } from "./nodes/node.ts";
import type { PaintOptions } from "./nodes/options.ts";
import type { Surface } from "./surface.ts";

const PAPER = solid("#FFFFFF");

export function paintSlide(surface: Surface, slide: RenderSlide, options: PaintOptions = {}): void {
  paintBackground(surface, slide);
  for (const node of slide.nodes) paintNode(surface, node, options);
}

/** Paints a white page and the slide's fill. The shapes of the master and the layout are ordinary nodes. */
export function paintBackground(surface: Surface, slide: RenderSlide): void {
  const size = { w: slide.widthPx, h: slide.heightPx };
  const page = rectFigure(surface.platform, size);
  paintFill(surface, page, PAPER, size);
  paintFill(surface, page, slide.background, size);
}
