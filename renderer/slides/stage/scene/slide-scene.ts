/**
 * Draws the slide on the stage's canvases. These are as large as the visible part of the stage, at any zoom. Elements
 * that are being dragged have a layer between those of the elements below and above, so that only this layer is painted
 * again.
 */
import Konva from "konva/lib/Core";
import type { Group } from "konva/lib/Group";
import type { Layer } from "konva/lib/Layer";
import { Shape } from "konva/lib/Shape";
import type { Stage } from "konva/lib/Stage";
import { type PaintOptions, paintBackground } from "../../../../pptx-runtime/paint/index.ts";
import type { RenderNode, RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { pageSurface } from "../../drawing/index.ts";
import type { Point } from "../../editor/index.ts";
import type { View } from "../use-view.ts";
import { type Look, NODE_PREFIX, nodeGroup } from "./node-shapes.ts";

const GRIP_SCREEN_PX = 8;

interface Band {
  readonly layer: Layer;
  nodes: readonly RenderNode[];
  /** Whether the hit areas are painted. That waits until the pointer asks for them. */
  hasHitAreas: boolean;
}

function isSameList<Item>(a: readonly Item[], b: readonly Item[]): boolean {
  return a.length === b.length && a.every((item, index) => item === b[index]);
}

export class SlideScene {
  readonly #stage: Stage;
  readonly #bands: Band[];
  readonly #groups = new Map<RenderNode, Group>();
  readonly #background = new Shape({
    name: "slide-bg",
    listening: false,
    sceneFunc: ({ _context }) => this.#slide && paintBackground(pageSurface(_context), this.#slide),
  });
  #slide: RenderSlide | undefined;
  #look: Look = { options: {}, gripPx: GRIP_SCREEN_PX };
  #setting: readonly unknown[] = [];

  constructor(container: HTMLDivElement) {
    Konva.autoDrawEnabled = false;
    this.#stage = new Konva.Stage({ container, width: 1, height: 1 });
    this.#bands = Array.from({ length: 3 }, () => ({ layer: new Konva.Layer(), nodes: [], hasHitAreas: false }));
    for (const { layer } of this.#bands) this.#stage.add(layer);
    this.#bands[0]?.layer.add(this.#background);
  }

  /** Shows a slide, or a draft made from the slide `resting`. New `options` cause everything to be painted again. */
  show(slide: RenderSlide, resting: RenderSlide, view: View, options: PaintOptions): void {
    const setting = [view, options, slide.background, slide.widthPx, slide.heightPx];
    const isAllStale = !isSameList(setting, this.#setting);
    const hasMoved = view !== this.#setting[0];
    this.#setting = setting;
    this.#slide = slide;
    this.#look = { options, gripPx: GRIP_SCREEN_PX / view.zoom };

    const lists = inBands(slide.nodes, resting.nodes);
    const stale = this.#bands.filter((band, index) => {
      const nodes = lists[index] ?? [];
      const isChanged = !isSameList(nodes, band.nodes);
      if (isChanged) this.#fill(band, nodes);
      return isChanged || isAllStale;
    });
    this.#forgetAllBut(new Set(slide.nodes));
    if (hasMoved) this.#fit(view);
    for (const band of stale) {
      band.layer.drawScene();
      band.hasHitAreas = false;
    }
  }

  /**
   * The ids of the elements at a point of the slide: first that of the top-level element, then those of the members
   * within it.
   */
  hit(point: Point): string[] {
    const onCanvas = this.#stage.getTransform().point(point);
    for (const band of this.#bands.toReversed()) {
      if (band.nodes.length === 0) continue;
      if (!band.hasHitAreas) band.layer.drawHit();
      band.hasHitAreas = true;
      const ids = band.layer
        .getIntersection(onCanvas)
        ?.getAncestors()
        .map((ancestor) => ancestor.id());
      if (ids) return ids.flatMap((id) => (id.startsWith(NODE_PREFIX) ? id.slice(NODE_PREFIX.length) : [])).reverse();
    }
    return [];
  }

  destroy(): void {
    this.#stage.destroy();
  }

  #fill(band: Band, nodes: readonly RenderNode[]): void {
    band.nodes = nodes;
    band.layer.removeChildren();
    if (band === this.#bands[0]) band.layer.add(this.#background);
    for (const node of nodes) band.layer.add(this.#groupOf(node));
  }

  #groupOf(node: RenderNode): Group {
    const known = this.#groups.get(node);
    if (known) return known;
    const own = nodeGroup(node, () => this.#look);
    // The slide's own elements stay visible beyond its edge. Those of the master end there, as in the show.
    const clip = { x: 0, y: 0, width: this.#slide?.widthPx ?? 0, height: this.#slide?.heightPx ?? 0 };
    const group = node.decoration ? new Konva.Group({ clip, listening: false }).add(own) : own;
    this.#groups.set(node, group);
    return group;
  }

  #forgetAllBut(kept: ReadonlySet<RenderNode>): void {
    for (const [node, group] of this.#groups) {
      if (kept.has(node)) continue;
      group.destroy();
      this.#groups.delete(node);
    }
  }

  #fit({ width, height, x, y, zoom }: View): void {
    this.#stage.setAttrs({ x, y, scaleX: zoom, scaleY: zoom });
    for (const { layer } of this.#bands) {
      const canvas = layer.getCanvas();
      if (canvas.getPixelRatio() !== devicePixelRatio) canvas.setPixelRatio(devicePixelRatio);
    }
    if (width !== this.#stage.width() || height !== this.#stage.height()) this.#stage.size({ width, height });
  }
}

/** Splits the nodes into three bands: below, among and above those that differ from the slide at rest. */
function inBands(nodes: readonly RenderNode[], resting: readonly RenderNode[]): (readonly RenderNode[])[] {
  const unchanged = new Set(resting);
  const isChanged = (node: RenderNode) => !unchanged.has(node);
  const [first, last] = [nodes.findIndex(isChanged), nodes.findLastIndex(isChanged)];
  return first < 0 ? [nodes] : [nodes.slice(0, first), nodes.slice(first, last + 1), nodes.slice(last + 1)];
}
