/** Keeps panels behind the paragraphs for which they were drawn, such as the cards of two quotations in one text. */
import { bottomOf, centreInside } from "../../../analysis/index.ts";
import { isShapeElement, type SlideModel } from "../../../file/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { PxRect, RenderSlide, ShapeRenderNode } from "../../../render/index.ts";
import { anchorShift, isBlank } from "../../../render/portable.ts";
import { isShapeNode } from "../../../text-fit/portable.ts";
import { type FittingText, placingOp, textNode } from "./fitting-texts.ts";

/** The minimum width of a panel behind a text, as a share of the text's width. Narrower shapes are marks. */
const MIN_PANEL_WIDTH = 0.5;
/** The number of first letters by which a paragraph is recognised after others were added or removed. */
const KNOWN_START = 12;
const MOVED_PX = 2;

interface Paragraph extends PxRect {
  readonly words: string;
}

export function mayHavePanels({ elements }: SlideModel): boolean {
  return elements.some((element) => isShapeElement(element) && element.fill?.type === "solid" && !element.placeholder);
}

export function panelOps(
  texts: readonly FittingText[],
  slide: SlideModel,
  slideIndex: number,
  drawn: RenderSlide,
  before: RenderSlide,
): OpRecord[] {
  return texts.flatMap(({ element: { id } }) => {
    const [now, old] = [textNode(drawn, id), textNode(before, id)];
    if (!now || !old) return [];
    const [paragraphs, earlier] = [paragraphsOf(now), paragraphsOf(old)];
    const successor = (paragraph: Paragraph) =>
      paragraphs.length === earlier.length
        ? paragraphs[earlier.indexOf(paragraph)]
        : paragraphs.find(({ words }) => words.slice(0, KNOWN_START) === paragraph.words.slice(0, KNOWN_START));
    return panelsBehind(old, drawn).flatMap((panel) => {
      const element = slide.elements.find((each) => each.id === panel.sourceId);
      const held = earlier.filter((paragraph) => centreInside(paragraph, panel.box));
      const [first, last] = [held[0], held.at(-1)];
      const [top, end] = [first && successor(first), last && successor(last)];
      if (!element || !isShapeElement(element) || !first || !last || !top || !end) return [];
      if (held.length === earlier.length) return [];
      const y = panel.box.y + top.y - first.y;
      const h = bottomOf(panel.box) + bottomOf(end) - bottomOf(last) - y;
      if (h <= 0 || Math.abs(y - panel.box.y) + Math.abs(h - panel.box.h) < MOVED_PX) return [];
      return [placingOp({ element, groups: [] }, slideIndex, drawn, panel.box, { y, h })];
    });
  });
}

/** The filled shapes without words within the height of a text. Translucent ones may also lie over it. */
function panelsBehind({ box }: ShapeRenderNode, { nodes }: RenderSlide): ShapeRenderNode[] {
  return nodes
    .filter(isShapeNode)
    .filter(
      (node) =>
        !node.decoration &&
        node.fill.kind === "solid" &&
        node.box.rotationDeg === 0 &&
        node.box.w >= MIN_PANEL_WIDTH * box.w &&
        node.box.h < box.h &&
        (node.text?.lines ?? []).every(({ runs }) => runs.every(({ text }) => isBlank(text))),
    );
}

/** The written paragraphs with their places on the page. */
function paragraphsOf({ box, text }: ShapeRenderNode): Paragraph[] {
  if (!text) return [];
  const { anchor, contentHeight, insets } = text;
  const top = box.y + insets.t + anchorShift(anchor, box.h - insets.t - insets.b - contentHeight);
  const paragraphs: Paragraph[] = [];
  for (const { paraStart, runs, top: y, height: h } of text.lines) {
    const words = runs.flatMap((run) => (run.isBullet ? [] : run.text)).join("");
    const open = paraStart ? undefined : paragraphs.pop();
    paragraphs.push(
      open
        ? { ...open, h: top + y + h - open.y, words: open.words + words }
        : { x: box.x, w: box.w, y: top + y, h, words },
    );
  }
  return paragraphs.filter(({ words }) => !isBlank(words));
}
