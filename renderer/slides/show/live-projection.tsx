/** The projection under the presenter's pointer: clicks, links, the wheel, pen and laser. */
import { type MouseEvent, useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import type { LinkTarget } from "../../../pptx-runtime/contract/index.ts";
import { paragraphsOf } from "../../../pptx-runtime/paint/index.ts";
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import { toast } from "../../ui-kit/index.ts";
import { computeAnimationStates } from "../animations/index.ts";
import { api, askSlide, type Point, reportFailure, runtime } from "../editor/index.ts";
import type { Conductor } from "./conductor.ts";
import { Projection } from "./projection.tsx";
import type { Scene } from "./scenes.ts";
import { LASER_OFF, screen } from "./screen.ts";
import { t } from "./texts.ts";

const runKey = (sourceId: string, paragraph: number, run: number) => `${sourceId}:${paragraph}:${run}`;

const within = (value: number, start: number, length: number) => value >= start && value <= start + length;

export type PointerTool = "arrow" | "pen" | "laser";

const PEN_COLOR = "#E03131";
/** How long the wheel is ignored after a move, since a touchpad sends many events for one gesture. */
const WHEEL_REST_MS = 400;
const CURSORS = { arrow: "default", pen: "crosshair", laser: "none" };

function isOnPlayer({ target }: { readonly target: EventTarget | null }): boolean {
  return target instanceof HTMLMediaElement;
}

export function LiveProjection({ conductor, tool }: { readonly conductor: Conductor; readonly tool: PointerTool }) {
  const linkAt = useLinks(
    useStore(screen, ({ shown }) => (shown?.position.black || shown?.position.ended ? undefined : shown?.scene)),
  );
  const [isOnLink, setOnLink] = useState(false);
  const isDrawing = useRef(false);
  const wheeledAt = useRef(0);
  useEffect(() => (tool === "laser" ? () => conductor.ink(LASER_OFF) : undefined), [tool, conductor]);

  async function follow(link: LinkTarget) {
    if (link.kind === "slide") conductor.goToSlide(link.slideId);
    else if (!(await runtime.openShowLink(link.url))) toast(t.linkRefused({ url: link.url }), { tone: "error" });
  }
  return (
    <Projection
      style={{ cursor: isOnLink && tool === "arrow" ? "pointer" : CURSORS[tool] }}
      data-tool={tool}
      onFinish={conductor.finish}
      onMedia={conductor.tellMedia}
      onPointerDown={(event) => {
        isDrawing.current = tool === "pen" && event.button === 0 && !isOnPlayer(event);
        if (isDrawing.current) conductor.ink({ type: "stroke-start", ...onSlide(event), color: PEN_COLOR });
      }}
      onPointerMove={(event) => {
        const point = onSlide(event);
        isDrawing.current &&= event.buttons === 1;
        if (isDrawing.current) {
          // A fast stroke passes more points than there are frames.
          for (const passed of event.nativeEvent.getCoalescedEvents())
            conductor.ink({ type: "stroke-move", ...onSlide(event, passed) });
        } else if (tool === "laser") conductor.ink({ type: "laser", ...point });
        else setOnLink(linkAt(point) !== undefined);
      }}
      onPointerLeave={() => tool === "laser" && conductor.ink(LASER_OFF)}
      onClick={(event) => {
        if (tool === "pen" || isOnPlayer(event)) return;
        const link = linkAt(onSlide(event));
        if (link) follow(link).catch(reportFailure);
        else conductor.next();
      }}
      onContextMenu={(event) => {
        event.preventDefault();
        conductor.previous();
      }}
      onWheel={({ deltaY, timeStamp }) => {
        if (deltaY === 0 || timeStamp - wheeledAt.current < WHEEL_REST_MS) return;
        wheeledAt.current = timeStamp;
        conductor[deltaY > 0 ? "next" : "previous"]();
      }}
    />
  );
}

/** The place of an event, in fractions of the slide. */
function onSlide(event: MouseEvent, { clientX, clientY }: Pick<MouseEvent, "clientX" | "clientY"> = event): Point {
  const { currentTarget } = event;
  const { x, y, width, height } = (
    currentTarget.querySelector("[data-slide]") ?? currentTarget
  ).getBoundingClientRect();
  return { x: (clientX - x) / (width || 1), y: (clientY - y) / (height || 1) };
}

function useLinks(scene: Scene | undefined): (point: Point) => LinkTarget | undefined {
  const [known, setKnown] = useState<{ scene: Scene; elements: Links; runs: Links }>();
  useEffect(() => {
    if (!scene) return;
    const { slideId } = scene.slide;
    const links = Promise.all([askSlide(slideId, api.getSlideLinks), askSlide(slideId, api.getRunLinks)]);
    links.then(([elements = [], runs = []]) => {
      setKnown({
        scene,
        elements: new Map(elements.map(({ sourceId, target }) => [sourceId, target])),
        runs: new Map(runs.map((link) => [runKey(link.sourceId, link.paraIndex, link.runIndex), link.target])),
      });
    }, reportFailure);
  }, [scene]);
  return ({ x, y }) => {
    if (!known || known.scene !== scene) return undefined;
    const { nodes, widthPx, heightPx } = known.scene.slide;
    const states = computeAnimationStates(
      known.scene.steps,
      screen.getState().shown?.position.played ?? 0,
      undefined,
      heightPx,
    );
    const visible = nodes.filter(({ sourceId }) => !states.get(sourceId)?.hidden);
    return findLinkAt(visible, x * widthPx, y * heightPx, known.elements, known.runs);
  };
}

type Links = ReadonlyMap<string, LinkTarget>;

/**
 * The topmost link under a point of the slide. A run's link counts before its shape's, and a member's before its
 * group's. Shapes of the master and the layout have no links, but may have the same ids as shapes that do.
 */
function findLinkAt(
  nodes: readonly RenderNode[],
  x: number,
  y: number,
  elementLinks: Links,
  runLinks: Links,
): LinkTarget | undefined {
  for (const node of nodes.toReversed()) {
    const { box, decoration } = node;
    if (decoration || !within(x, box.x, box.w) || !within(y, box.y, box.h)) continue;
    const inner =
      node.type === "group"
        ? findLinkAt(node.children, x - box.x, y - box.y, elementLinks, runLinks)
        : runLinkAt(node, x - box.x, y - box.y, runLinks);
    const link = inner ?? elementLinks.get(node.sourceId);
    if (link) return link;
  }
  return undefined;
}

function runLinkAt(node: RenderNode, x: number, y: number, links: Links): LinkTarget | undefined {
  if (links.size === 0 || (node.type !== "shape" && node.type !== "text") || !node.text) return undefined;
  const { insets } = node.text;
  for (const [paragraph, lines] of paragraphsOf(node.text).entries()) {
    for (const run of lines
      .filter(({ top, height }) => within(y, insets.t + top, height))
      .flatMap(({ runs }) => runs)) {
      if (run.srcRunIdx === undefined || !within(x, insets.l + run.x, run.widthPx)) continue;
      const link = links.get(runKey(node.sourceId, paragraph, run.srcRunIdx));
      if (link) return link;
    }
  }
  return undefined;
}
