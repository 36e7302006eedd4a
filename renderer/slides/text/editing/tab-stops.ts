/** Ends each tab at the same tab stop as on the slide. Browsers only support a single tab width for each element. */
import type { Node } from "prosemirror-model";
import { Plugin } from "prosemirror-state";
import { Decoration, DecorationSet, type EditorView } from "prosemirror-view";
import { tabRuler, tabWidth } from "../../../../pptx-runtime/render/portable.ts";
import type { ParagraphFormat } from "../model/paragraphs.ts";
import { marginsOf, type Setting } from "./paragraph-look.ts";
import { attrsOf } from "./schema.ts";

/**
 * How often the tabs are measured. A wider tab may move the following text to the next line, where the tab stops are
 * different.
 */
const MAX_PASSES = 3;
/**
 * A tab size beyond the end of any line. A tab in a hanging indent, before the start of the line, then ends at that
 * start.
 */
const FAR_PX = 100_000;
/** The least width of a tab, in font sizes. The browser doubles a tab that is narrower than half a space. */
const MIN_WIDTH_EM = 0.15;

export function tabStops(setting: () => Setting): Plugin {
  return new Plugin({
    props: { decorations: ({ doc }) => DecorationSet.create(doc, tabDecorations(doc)) },
    view(view) {
      const update = () => setTabs(view, setting());
      update();
      return { update };
    },
  });
}

function tabDecorations(doc: Node): Decoration[] {
  const places: number[] = [];
  doc.descendants(({ text }, at) => {
    for (const { index } of text?.matchAll(/\t/g) ?? []) places.push(at + index);
  });
  return places.map((at, index) =>
    Decoration.inline(at, at + 1, { "data-tab": "", style: `tab-size: var(${sizeName(index)})` }),
  );
}

/**
 * The custom property for a tab's size. It is set on the frame, because only the view may change the elements of the
 * text.
 */
const sizeName = (index: number) => `--tab-${index}`;

function setTabs({ dom, state }: EditorView, { scale }: Setting): void {
  const frame = dom.parentElement;
  if (!frame || !dom.querySelector("[data-tab]")) return;
  asMeasured(frame, () => {
    for (let pass = 0; pass < MAX_PASSES; pass++) {
      const zoom = frame.getBoundingClientRect().width / Number.parseFloat(getComputedStyle(frame).width) || 1;
      const sizes = state.doc.children.flatMap((node, index) => {
        const paragraph = dom.children[index];
        return paragraph ? tabSizes(paragraph, attrsOf(node).format, scale, zoom) : [];
      });
      if (sizes.every((size, index) => size === frame.style.getPropertyValue(sizeName(index)))) return;
      for (const [index, size] of sizes.entries()) frame.style.setProperty(sizeName(index), size);
    }
  });
}

/**
 * Measures the text without its rotation and with all lines aligned to the start, since the browser only returns
 * positions on the screen.
 */
function asMeasured(frame: HTMLElement, measure: () => void): void {
  const around = frame.parentElement?.style ?? frame.style;
  const { rotate } = frame.style;
  const { transform } = around;
  frame.dataset.measured = "";
  frame.style.rotate = around.transform = "none";
  measure();
  frame.style.rotate = rotate;
  around.transform = transform;
  delete frame.dataset.measured;
}

function tabSizes(paragraph: Element, format: ParagraphFormat, scale: number, zoom: number): string[] {
  const marks = [...paragraph.querySelectorAll<HTMLElement>("[data-tab], br")];
  if (!marks.some(isTab)) return [];
  const { margin, indent } = marginsOf(format, scale);
  const hasBullet = format.bullet && format.bullet.type !== "none";
  const ruler = tabRuler({ ...format, runs: [] }, margin, hasBullet ? margin : margin + indent, scale);
  const read = readerFor(paragraph);
  const columns = Array.from(paragraph.getClientRects(), read);
  const padding = Number.parseFloat(getComputedStyle(paragraph).paddingInlineStart);
  const sizes: string[] = [];
  let previous: Extent | undefined;
  // How far the text still has to move because of the tabs before it.
  let moving = 0;
  for (const [index, mark] of marks.entries()) {
    const tab = read(mark.getBoundingClientRect());
    if (!isTab(mark)) continue;
    if (!previous || !isOnLineOf(previous, tab)) moving = 0;
    const column = columns.findLast(({ start }) => start <= tab.start + 1) ?? columns[0] ?? tab;
    const fromMargin = (at: number) => (at - column.start) / zoom - padding;
    const start = fromMargin(tab.start) + moving;
    const following = () => {
      const range = new Range();
      range.setStartAfter(mark);
      const next = marks[index + 1];
      if (next) range.setEndBefore(next);
      else range.setEndAfter(paragraph.lastChild ?? mark);
      const after = Array.from(range.getClientRects(), read).filter((extent) => isOnLineOf(tab, extent));
      return Math.max(0, ...after.map(({ end }) => end - tab.end)) / zoom;
    };
    const width = tabWidth(ruler, false, start, following);
    const isNarrow = width < MIN_WIDTH_EM * Number.parseFloat(getComputedStyle(mark).fontSize);
    const stop = Math.abs(Math.round((start + width) * 1000) / 1000);
    sizes.push(isNarrow ? "0px" : `${stop || FAR_PX}px`);
    moving = start + (isNarrow ? 0 : width) - fromMargin(tab.end);
    previous = tab;
  }
  return sizes;
}

const isTab = ({ dataset }: HTMLElement) => dataset.tab !== undefined;

/** The position of a box along the line (`start` and `end`) and across it (`over` and `under`). */
interface Extent {
  readonly start: number;
  readonly end: number;
  readonly over: number;
  readonly under: number;
}

function readerFor(paragraph: Element): (rect: DOMRect) => Extent {
  const { writingMode, direction } = getComputedStyle(paragraph);
  return ({ left, right, top, bottom }) => {
    if (writingMode === "sideways-lr") return { start: -bottom, end: -top, over: left, under: right };
    if (writingMode !== "horizontal-tb") return { start: top, end: bottom, over: left, under: right };
    if (direction === "rtl") return { start: -right, end: -left, over: top, under: bottom };
    return { start: left, end: right, over: top, under: bottom };
  };
}

/** Tells whether two boxes are on the same line. Neighbouring lines may overlap, but never as far as their middles. */
function isOnLineOf(one: Extent, other: Extent): boolean {
  const covers = (extent: Extent, at: number) => extent.over < at && at < extent.under;
  return covers(one, (other.over + other.under) / 2) || covers(other, (one.over + one.under) / 2);
}
