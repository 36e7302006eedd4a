/**
 * Fits texts as part of the edit that made them too high. A frame that resizes with its text grows, and a text that
 * shrinks to fit gets its new scale, because other programs use the scale in the file until somebody edits the text.
 */
import { isDeepStrictEqual } from "node:util";
import { presetTextMargins } from "../../../../ooxml/drawing/portable.ts";
import { EMU_PER_PX, getOrCreate, isOneOf } from "../../../../shared/index.ts";
import {
  type EmuRect,
  isShapeElement,
  type ShapeElement,
  type SlideElement,
  type SlideModel,
} from "../../../file/index.ts";
import type { AppliedRecord, OpRecord } from "../../../ops/index.ts";
import type { DocumentState } from "../../../persistence/index.ts";
import type { RenderBox, RenderSlide, TextLayout } from "../../../render/index.ts";
import type { SlideRenderer } from "../../rendering/render-slide.ts";
import { sharedContentDiffers } from "../../session/document-state.ts";
import { draftOf } from "../drafts.ts";
import { besidePicturesOps } from "./beside-pictures.ts";
import { markOps } from "./cell-marks.ts";
import { type ChangedTable, changedTables, type TablePage } from "./changed-tables.ts";
import { columnWidthOps, regroupedTables } from "./column-widths.ts";
import {
  collectFittingTexts,
  earlierVersions,
  type FittingText,
  framingOp,
  isLevel,
  isUpright,
  textNode,
  textsBeside,
} from "./fitting-texts.ts";
import { roomOps } from "./grown-tables.ts";
import { laysOutAlike } from "./layout-signature.ts";
import { lineOps } from "./long-lines.ts";
import { mayHavePanels, panelOps } from "./panels-behind.ts";
import { crampedOps, rewordedOps } from "./reworded-texts.ts";
import { beginShrinkingOps, shrinkAlikeOps, shrinkOps, withoutShrinkage } from "./shrink-texts.ts";
import { sortedLookOps } from "./sorted-looks.ts";
import { isWrappedTitle, titleOps } from "./title-lines.ts";
import { typedBulletOps } from "./typed-bullets.ts";
import { columnOps } from "./vertical-texts.ts";

const TOLERANCE_PX = 0.01;
/** The maximum number of steps. In some shapes, the text gets so little space that no height is enough. */
const MAX_STEPS = 100;
/** The vertical text directions whose first column is at the left. All others begin at the right. */
const RUNS_RIGHT = ["vert270", "mongolianVert", "wordArtVert"] as const;

interface Fitted {
  readonly draft: DocumentState;
  readonly records: readonly AppliedRecord[];
}

/** A slide that the edit has changed. */
interface ChangedSlide {
  readonly slide: SlideModel;
  readonly index: number;
  readonly texts: readonly FittingText[];
  /** All slides before the edit. */
  readonly earlier: readonly SlideModel[];
  /** The slide as it was before the edit. Undefined if it is new. */
  readonly previous: SlideModel | undefined;
  /** The slide as the edit left it, before anything was fitted. */
  readonly sent: SlideModel;
  readonly drawSent: () => RenderSlide;
  /** Draws the slide, or another version of it. */
  readonly draw: (version?: SlideModel) => RenderSlide;
  /** Draws `previous`. */
  readonly drawBefore: (() => RenderSlide) | undefined;
}

/** Returns the ops that fit some texts of a slide. */
type Step = (changed: ChangedSlide) => OpRecord[];

/** Draws each version of a slide only once, although several steps need it. */
function drawingOnce(render: SlideRenderer): SlideRenderer {
  const drawn = new Map<SlideModel, ReturnType<SlideRenderer>>();
  return (opened, slide, slideNo) => getOrCreate(drawn, slide, () => render(opened, slide, slideNo));
}

/**
 * Returns `edited` with its texts fitted, and the records of the ops that did it. Only slides with a changed text of
 * that kind are rendered. With `keepsOthers`, texts beside them don't get the same size.
 */
export function fitTexts(
  edited: DocumentState,
  base: DocumentState,
  render: SlideRenderer,
  isByHand: boolean,
  keepsOthers = false,
): Fitted {
  const earlier = base.opened.deck.slides;
  const [renderNow, renderBefore] = [drawingOnce(render), drawingOnce(render)];
  let fitted: Fitted = { draft: edited, records: [] };
  /** Returns whether the step has changed anything. */
  function take(step: Step): boolean {
    const { opened } = fitted.draft;
    const ops = opened.deck.slides.flatMap((slide, index) => {
      if (slide === earlier[index]) return [];
      const previous = earlier.find(({ path }) => path === slide.path);
      const sent = edited.opened.deck.slides[index] ?? slide;
      return step({
        slide,
        index,
        earlier,
        previous,
        sent,
        texts: collectFittingTexts(slide, previous),
        drawSent: () => renderNow(edited.opened, sent, index + 1),
        draw: (version = slide) => renderNow(opened, version, index + 1),
        drawBefore: previous && (() => renderBefore(base.opened, previous, index + 1)),
      });
    });
    if (ops.length === 0) return false;
    const { draft, transaction } = draftOf(fitted.draft, { ops });
    if (!draft)
      throw new Error("Text frame autofit failed; the edit was not committed", { cause: transaction.failures });
    const { records = [] } = transaction;
    fitted = { draft, records: [...fitted.records, ...records] };
    return records.length > 0;
  }

  // A new theme may change the layout of all texts, but doesn't change their words.
  const isRestyled = sharedContentDiffers(edited, base);
  // A person who types sees where lines end and whether a list has bullets. An agent doesn't, so its texts are fitted
  // further.
  const isByAgent = !isByHand && !isRestyled;
  if (isByAgent) {
    take(fitAgentTexts);
    // In its new frame, a text may be too long again.
    if (take(keepClear)) take(keepClear);
    if (take(partFromPictures)) take(keepClear);
    take(keepWordsWhole);
    take(fitColumnWidths);
    take((changed) => fitTables(changed, roomOps));
    take((changed) => fitTables(changed, markOps));
    take((changed) => fitTables(changed, sortedLookOps));
  }
  if (!isRestyled) take((changed) => fitColumns(changed, isByHand));
  take((changed) => scaleTexts(changed, isRestyled || keepsOthers, isByHand));
  take((changed) => growFrames(changed, isRestyled));
  if (isByAgent) {
    take(fitTitles);
    take(keepPanels);
  }
  return fitted;
}

type RewordedSlide = ChangedSlide & { readonly drawBefore: () => RenderSlide };

/** A step for the texts whose words have changed. */
const forReworded =
  (opsOf: (reworded: readonly FittingText[], changed: RewordedSlide) => OpRecord[]): Step =>
  ({ drawBefore, ...changed }) => {
    const reworded = changed.texts.filter((text) => text.textChanged && isLevel(text));
    return drawBefore && reworded.length > 0 ? opsOf(reworded, { ...changed, drawBefore }) : [];
  };

/** Moves the panels behind single paragraphs together with them. */
const keepPanels = forReworded((reworded, { slide, index, draw, drawBefore }) => {
  const upright = reworded.filter(isUpright);
  return upright.length > 0 && mayHavePanels(slide) ? panelOps(upright, slide, index, draw(), drawBefore()) : [];
});

/** Shrinks texts whose frames have become too narrow for one of their words. */
function keepWordsWhole({ index, texts, draw, drawBefore }: ChangedSlide): OpRecord[] {
  const resized = texts.filter(
    (text) => text.isResized && !text.textChanged && isLevel(text) && text.element.text?.autofit === "none",
  );
  return drawBefore && resized.length > 0 ? crampedOps(resized, draw(), index, drawBefore()) : [];
}

/** Narrows the frames of texts that would cover a picture with their new words. */
const partFromPictures = forReworded((reworded, { slide, index, draw, drawBefore }) => {
  const upright = reworded.filter((text) => isUpright(text) && wraps(text));
  const isAlone = !slide.decorations?.length && slide.elements.every(({ type }) => type !== "picture");
  if (upright.length === 0 || isAlone) return [];
  return besidePicturesOps(upright, draw(withoutShrinkage(slide, upright)), index, drawBefore);
});

/** Makes room for new words, or makes them smaller, so that they don't cover anything that the old words left free. */
const keepClear = forReworded((reworded, { slide, index, draw, drawBefore }) => {
  const wrapped = reworded.filter(wraps);
  return wrapped.length > 0 ? rewordedOps(wrapped, slide, index, draw, drawBefore) : [];
});

/** Shares the width of tables among their columns if some were added, filled or removed. */
function fitColumnWidths({ slide, index, previous, draw, drawBefore }: ChangedSlide): OpRecord[] {
  const tables = previous ? regroupedTables(slide, previous) : [];
  return drawBefore && tables.length > 0 ? columnWidthOps(tables, index, draw(), drawBefore()) : [];
}

/** Fits changed tables, and the elements around and on them. */
function fitTables(
  { slide, index, earlier, previous, sent, draw, drawBefore, drawSent }: ChangedSlide,
  opsOf: (changed: ChangedTable, page: TablePage) => OpRecord[],
): OpRecord[] {
  const tables = previous ? changedTables(slide, previous) : [];
  if (!previous || !drawBefore || tables.length === 0) return [];
  const [sentVersion, versionBefore] = [earlierVersions(sent.elements), earlierVersions(previous.elements)];
  const isSent = (element: SlideElement) =>
    !isDeepStrictEqual(sentVersion(element)?.transform, versionBefore(element)?.transform);
  const others = earlier.filter((each) => each !== previous);
  return tables.flatMap((table) => opsOf(table, { slide, index, others, draw, drawBefore, drawSent, isSent }));
}

function wraps({ element }: FittingText): boolean {
  return element.text?.wrap === true;
}

/** Fits vertical texts. After a person's edit, only those that shrink to fit already: others may overflow their frame. */
function fitColumns({ slide, index, texts, draw, drawBefore }: ChangedSlide, isByHand: boolean): OpRecord[] {
  const columns = texts.filter(({ element: { text }, groups, textChanged, isResized }) => {
    const mayShrink = text?.autofit === "shrink" || (text?.autofit === "none" && !isByHand);
    return text?.vert && mayShrink && (textChanged || isResized) && groups.length <= 1;
  });
  return columns.length > 0 ? columnOps(columns, slide, index, draw, drawBefore?.()) : [];
}

/** Whether the text is new, or its words are. */
const isWritten = ({ element, textChanged, isNew }: FittingText, earlier: readonly SlideModel[]) =>
  textChanged || (isNew && !isCopied(element, earlier));

/** Removes typed bullets, widens the frames of long lines, and shrinks new texts that exceed their placeholders. */
function fitAgentTexts({ index, texts, earlier, draw, drawBefore }: ChangedSlide): OpRecord[] {
  const written = texts.filter((text) => isWritten(text, earlier));
  const unwrapped = written.filter((text) => isUpright(text) && text.element.text?.wrap === false);
  const inPlaces = written
    .filter(isLevel)
    .filter(
      ({ element: { text, placeholder }, isNew }) =>
        isNew && placeholder && text?.wrap && text.autofit === "none" && !text.shrinksOnceEdited,
    );
  const bullets = written.flatMap((text) => typedBulletOps(text, index));
  if (unwrapped.length + inPlaces.length === 0) return bullets;
  const drawn = draw();
  return [
    ...bullets,
    ...lineOps(unwrapped, drawn, index, () => drawBefore?.()),
    ...beginShrinkingOps(inPlaces, drawn, index),
  ];
}

/** Keeps titles on one line, or at least in their frame. */
function fitTitles({ slide, index, texts, earlier, draw, drawBefore }: ChangedSlide): OpRecord[] {
  const titles = texts.filter((text) => isWrappedTitle(text) && isWritten(text, earlier));
  return titles.length > 0 ? titleOps(titles, slide, index, draw, drawBefore) : [];
}

/** Scales texts that shrink to fit. Those that an agent wrote keep the same size as the texts beside them. */
function scaleTexts(
  { slide, index, texts, earlier, draw, drawBefore }: ChangedSlide,
  keepsOthers: boolean,
  isByHand: boolean,
): OpRecord[] {
  const shrinking = texts.filter((text) => needsShrinking(text, earlier));
  if (shrinking.length === 0) return [];
  if (isByHand) return shrinkOps(shrinking, draw(withoutShrinkage(slide, shrinking)), index);
  const others = keepsOthers
    ? []
    : [...texts.filter((text) => !shrinking.includes(text)), ...textsBeside(slide, texts)].filter(
        (text) => isLevel(text) && !(text.isNew && text.element.text?.fontScale),
      );
  const scaled = others.filter(({ element }) => element.text?.autofit === "shrink");
  const drawn = draw(withoutShrinkage(slide, [...shrinking, ...scaled]));
  return shrinkAlikeOps(shrinking, others, drawn, index, drawBefore?.());
}

/** Enlarges frames that resize with their text. */
function growFrames({ index, texts, draw, drawBefore }: ChangedSlide, isRestyled: boolean): OpRecord[] {
  // Ops can't reach elements in nested groups.
  const growing = texts.filter(({ element, groups }) => element.text?.autofit === "resize" && groups.length <= 1);
  if (growing.length === 0) return [];
  const drawn = draw();
  const growth = growthOps(growing, drawn, index);
  if (!isRestyled || growth.length === 0 || !drawBefore) return growth;
  // If a text already overflowed with its old font, its frame stays as it is, since other elements begin where it ends.
  const before = drawBefore();
  const fitted = growing.filter(
    (text) => !text.before || growthOps([{ ...text, element: text.before }], before, index).length === 0,
  );
  return growthOps(fitted, drawn, index);
}

/**
 * Tells whether a text that shrinks to fit needs a new scale. It doesn't if it was only moved, or copied with its scale.
 */
function needsShrinking(fitting: FittingText, earlier: readonly SlideModel[]): boolean {
  const { element, groups, textChanged, isNew, isResized } = fitting;
  const { text } = element;
  const beginsToShrink = text?.shrinksOnceEdited === true;
  if (!text || (text.autofit !== "shrink" && !beginsToShrink) || text.vert || groups.length > 1) return false;
  if (textChanged || isResized) return true;
  return isNew && text.fontScale === undefined && !(beginsToShrink && isCopied(element, earlier));
}

function isCopied({ text }: ShapeElement, earlier: readonly SlideModel[]): boolean {
  return earlier.some(({ elements }) => elements.some((each) => isShapeElement(each) && laysOutAlike(each.text, text)));
}

function growthOps(frames: readonly FittingText[], slide: RenderSlide, slideIndex: number): OpRecord[] {
  return frames.flatMap((frame) => {
    const node = textNode(slide, frame.element.id);
    const place = node?.text && grownPlace(frame.element, node.box, node.text, slide.scale);
    if (!place) return [];
    return framingOp(frame, slideIndex, place);
  });
}

/**
 * The frame in which a text fits, in the coordinates of its group. Lines add to the frame's height, and columns to its
 * width. Undefined if the text fits already: a frame never shrinks.
 */
function grownPlace(
  { transform: { offset }, presetGeometry, adjust, text }: ShapeElement,
  { w, h }: RenderBox,
  { contentHeight, contentWidth, insets }: TextLayout,
  slideScale: number,
): EmuRect | undefined {
  const marginsIn = (width: number, height: number) =>
    presetTextMargins(presetGeometry, { w: width, h: height }, adjust) ?? { l: 0, t: 0, r: 0, b: 0 };
  const emuPer = (emu: number, px: number) => (px === 0 ? EMU_PER_PX / slideScale : emu / px);
  if (contentWidth === undefined) {
    const needed = grownExtent(h, contentHeight + insets.t + insets.b, (height) => {
      const { t, b } = marginsIn(w, height);
      return t + b;
    });
    return needed === undefined ? undefined : { ...offset, cy: Math.ceil(needed * emuPer(offset.cy, h)) };
  }
  const needed = grownExtent(w, contentWidth + insets.l + insets.r, (width) => {
    const { l, r } = marginsIn(width, h);
    return l + r;
  });
  if (needed === undefined) return undefined;
  const cx = Math.ceil(needed * emuPer(offset.cx, w));
  return { ...offset, cx, x: isOneOf(text?.vert, RUNS_RIGHT) ? offset.x : offset.x + offset.cx - cx };
}

/**
 * The extent at which a shape has enough room for its text. The part that the outline keeps free, such as that of an
 * ellipse, grows with it.
 */
function grownExtent(present: number, needed: number, keptFree: (extent: number) => number): number | undefined {
  if (needed <= present + TOLERANCE_PX) return undefined;
  const own = needed - keptFree(present);
  let [before, now] = [present, needed];
  for (let step = 0; now > before + TOLERANCE_PX; step++) {
    if (step === MAX_STEPS) return undefined;
    before = now;
    now = own + keptFree(before);
  }
  return now;
}
