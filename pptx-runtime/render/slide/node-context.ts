/** Shared by the builders of all kinds of nodes. */
import type { FillModel, PictureElement, ShapeElement } from "../../file/index.ts";
import type { TextMetrics } from "../text/index.ts";
import {
  type MediaResolver,
  type RenderBox,
  type RenderEffects,
  type RenderFill,
  type RenderNodeBase,
  resolveFill,
  resolveGlow,
  resolveReflection,
  resolveShadow,
  resolveStroke,
  type Viewport,
} from "../tree/index.ts";

export interface NodeContext {
  readonly viewport: Viewport;
  readonly metrics: TextMetrics;
  readonly media: MediaResolver | undefined;
  /** Whether all surrounding groups together mirror the contents. */
  readonly isMirrored?: boolean;
}

export function nodeBase(sourceId: string, box: RenderBox): RenderNodeBase {
  return { id: `r_${sourceId}`, box, sourceId };
}

export function nodeEffects(element: ShapeElement | PictureElement, viewport: Viewport): RenderEffects {
  return {
    stroke: resolveStroke(element.stroke, viewport),
    shadow: resolveShadow(element.shadow, viewport),
    glow: resolveGlow(element.glow, viewport),
    reflection: resolveReflection(element.reflection, viewport),
  };
}

/** A fill, or undefined if there is nothing to paint. */
export function visibleFill(fill: FillModel | undefined, { viewport, media }: NodeContext): RenderFill | undefined {
  return fill && fill.type !== "none" ? resolveFill(fill, viewport, media) : undefined;
}
