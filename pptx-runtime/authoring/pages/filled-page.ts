/**
 * Converts the ops that an agent sends for a new page. The title and the running text go into their places, and
 * everything else gets the deck's looks.
 */
import { compact, isRecord, minOf } from "../../../shared/index.ts";
import {
  bottomOf,
  contentArea,
  hasText,
  hex6,
  isMostlyBold,
  layoutOf,
  nodeIndex,
  regionOf,
  rightOf,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { evenBackgroundRegion } from "../blocks/even-background.ts";
import { heightOf, widthOf } from "../designed/type-fit.ts";
import { pointsBelow } from "../drawn/deck-points.ts";
import { inDeckStyle, inFont } from "../drawn/drawing.ts";
import { roomBeside } from "../drawn/in-room.ts";
import { type ParagraphLook, paragraphLooks } from "../drawn/peer-looks.ts";
import { boxOf, directionOf, textOf } from "../drawn/sent-texts.ts";
import type { ModelPage } from "../habits/model-page.ts";
import { placeholderOf, sharedElements } from "../habits/page-frame.ts";
import { areaBelow } from "../habits/side-column.ts";
import { emuBox, nodeOp } from "../node-ops.ts";
import type { BarePage, Place } from "./bare-page.ts";
import { hasBulletsInMasterOnly, hidesBullets, isSeenAt, looksOn, sizeAtLevel, titleAnchor } from "./layout-looks.ts";
import type { sentLine } from "./line-below-title.ts";
import { ROLES, type Role } from "./page-texts.ts";
import { inPlacesLooks, overruledLooks } from "./placed-texts.ts";
import { inOwnBox, roomOn } from "./placeless-texts.ts";
import { markLike, type PointMark } from "./point-marks.ts";
import { roomLeft } from "./shared-room.ts";

/**
 * In ems: the space that a title's frame keeps free at each side, and the minimum height of a frame with two lines.
 * `least` is the minimum size of a title, relative to its full size.
 */
const ONE_LINE = { inset: 0.25, height: 2.4, least: 0.65 };
const MAX_TITLE_LINES = 2;
/**
 * The minimum share of a title's frame that is on a single background, for the title to stay within that background.
 */
const MOSTLY = 0.85;
/** The space that remains free above and below a title whose frame grows, relative to the page's height. */
const TITLE_MARGIN = 0.02;

interface FilledPage extends BarePage {
  /** The part of a place for running text that the drawn elements leave free. */
  readonly roomIn: (place: PxRect) => PxRect;
}

/** One of the agent's ops after its conversion, with the ops that have to run before and after it. */
interface Part {
  readonly op: OpRecord;
  readonly making?: readonly OpRecord[];
  readonly shaping?: readonly OpRecord[];
  readonly notice?: string | undefined;
}

/** Converts the agent's ops to the deck's looks. */
export function filledParts(bare: BarePage, line: ReturnType<typeof sentLine>) {
  const { deck, texts, page, slideIndex, frame, area, isPainted, house, places } = bare;
  const { copied, model, titledLike, isDrawn, hasOwnLooks, isOwnDesign } = bare;
  const { ops } = texts;
  const roleOf = (op: OpRecord) => ROLES.find((role) => texts[role] === op);
  const free = ops.filter((op) => !roleOf(op));
  // In a deck without placeholders, a text that the agent draws as an element keeps the position that it chose.
  const drawn = ops.filter((op) => {
    const role = roleOf(op);
    return !role || (!places[role] && isDrawn && op.op === "addElement");
  });
  const isContent = (op: OpRecord) => op !== line?.sent;
  const ofDeck = isOwnDesign
    ? { drawn: [], free: [] }
    : { drawn: drawn.filter(isContent), free: free.filter(isContent) };
  const title = texts.title && model?.title;
  const below = title
    ? areaBelow(title, frame, area)
    : texts.title && !area
      ? roomOn(page, "body", area)
      : contentArea(frame, area);
  const { asDrawn, asBlock, notices } = inDeckStyle({ ops, ...ofDeck }, house, {
    page,
    slideIndex,
    ...roomBeside(frame, below, isPainted),
    isShared: texts.body !== undefined && !boxOf(texts.body),
    title,
    titlePx: (model ?? titledLike)?.title.fontSizePx,
  });
  const others = new Map(
    free.map((op): [OpRecord, Part] => {
      if (isOwnDesign) return [op, { op: inFont(op, house.font) }];
      if (op === line?.sent) return [op, { op: inFont(line.op, house.font) }];
      const { block, cards, captions } = asBlock(op);
      return [op, { op: inFont(block, house.font), making: cards, shaping: captions }];
    }),
  );
  const standing = sharedElements(deck.slides, (copied ?? titledLike)?.slideIndex ?? slideIndex - 1);
  const company = { page, drawn: [...others.values()].map(({ op }) => op), standing };
  const filled = { ...bare, roomIn: (place: PxRect) => roomLeft(place, company) };
  const parts = ops.map((op): Part => {
    const role = roleOf(op);
    const place = role && places[role];
    const other = others.get(op);
    if (!role || other) return other ?? { op };
    if (place) return inPlace(filled, op, role, place);
    if (drawn.includes(op))
      return { op: inFont(asDrawn(op), house.font, hasOwnLooks ? house.detail.color : undefined) };
    return { op: inFont(inOwnBox(op, role, filled), house.font) };
  });
  return { parts, notices };
}

/** Puts a text into its place on the page. It gets the looks of that place, instead of those with which it was sent. */
function inPlace(bare: FilledPage, op: OpRecord, role: Role, place: Place): Part {
  const { deck, texts, page, slideIndex, hasOwnLooks, layout, empty, titledLike } = bare;
  const { paragraphs } = op;
  if (!Array.isArray(paragraphs)) return { op };
  const sent = `ops[${texts.ops.indexOf(op)}]`;
  const isAdded = op.op === "addElement";
  const overruled = overruledLooks(paragraphs).join(", ");
  const sentBox = role === "body" && (texts.addsElements || hasOwnLooks) ? boxOf(op) : undefined;
  const room = role === "body" ? bare.roomIn(place) : place;
  const isNarrowed = !sentBox && room !== place;
  const box = sentBox ?? (isNarrowed ? room : undefined);
  const anchor = role === "title" && layout ? titleAnchor(empty, deck.slides, titledLike) : undefined;
  return {
    op: {
      ...(isAdded ? { op: "setText", target: { el: place.id } } : op),
      paragraphs: placedParagraphs(bare, role, paragraphs),
    },
    making: box ? [nodeOp("setTransform", slideIndex, place, { box: emuBox(page, box), rotDeg: 0 })] : [],
    shaping: [
      ...(isNarrowed ? [{ op: "setTextBodyProps", target: { el: place.id }, props: { autofit: "shrink" } }] : []),
      ...(anchor ? [{ op: "setTextAnchor", target: { el: place.id }, anchor }] : []),
    ],
    notice: isAdded
      ? `${sent} became the page's ${role}, in the looks that this deck gives it.`
      : overruled
        ? `${sent}: the ${role} has the looks that this deck gives it, and not the ${overruled} sent.`
        : undefined,
  };
}

function placedParagraphs(bare: BarePage, role: Role, sent: readonly unknown[]): object[] {
  const { deck, texts, layout, model, titledLike, empty, frame, house, hasOwnLooks, isChapter, chapter } = bare;
  // The model's text colour may be invisible if the agent has sent another background.
  const like = texts.ops.some(({ op }) => op === "setBackground") ? model?.[role] : undefined;
  const isLost = like?.textColor && !isSeenAt(like, like.textColor, frame, house.background);
  const likeTitle = layout && titledLike?.title;
  const ofLayout = layout && looksOn(empty, role, house, deck.slides, titledLike);
  const below = !layout && role === "body" ? looksBelowHeading(deck.slides, model) : undefined;
  const looks = compact({
    // A chapter's title keeps the size from its layout, which is larger than that of other titles.
    ...(isChapter ? { color: ofLayout?.color } : ofLayout),
    ...(below && { ...below.run, bold: false }),
    ...(isLost && { color: house.detail.color }),
  });
  const format = {
    // All paragraphs get the format of the model's first one. Later ones may be points of the second level.
    ...(hasOwnLooks && { srcPara: 0 }),
    ...below?.format,
    ...(role === "title" && likeTitle?.align && { align: likeTitle.align }),
    ...(role === "body" && markFor(bare, sent)),
    ...(role === "body" && directionOf(sent)),
  };
  const { fontSize = model?.body?.fontSizePx } = looks;
  const lower = role === "body" && !layout && model ? pointsBelow(deck.slides, model.slideIndex) : undefined;
  // On another background, the deck's colour for second-level points may not be readable.
  const lowerColor =
    lower && lower.inks.above === hex6(looks.color ?? model?.body?.textColor) ? lower.inks.below : undefined;
  const looksAt = (level: unknown) =>
    level && lower && fontSize
      ? compact({ fontSize: fontSize * lower.size, color: lowerColor })
      : looks.fontSize && { fontSize: looks.fontSize * sizeAtLevel(empty, level) };
  const words = chapter ? [{ runs: [{ text: chapter.words }] }] : sent;
  return inPlacesLooks(words).map(({ runs, ...one }) => ({
    ...format,
    ...(one.level && lower ? { bullet: "char", bulletChar: lower.bulletChar } : {}),
    ...one,
    runs: runs.map((run) => ({ ...looks, ...looksAt(one.level), ...run })),
  }));
}

/**
 * Makes a long title fit its frame. The frame grows into the free space around it, so that the title can wrap. Otherwise
 * it would shrink until it fits on one line, however small that is.
 */
export function fittedTitle(bare: BarePage, words: string): OpRecord[] {
  const { deck, page, places, model, titledLike, slideIndex } = bare;
  const like = (model ?? titledLike)?.title;
  const place = places.title;
  const sizePx = like?.fontSizePx ?? 0;
  const inner = (place?.w ?? 0) - 2 * ONE_LINE.inset * sizePx;
  if (!place || !like || widthOf(words, sizePx) <= inner) return [];
  const line = heightOf([{ text: "", size: sizePx }], inner);
  const needed = Math.min(heightOf([{ text: words, size: sizePx }], inner), MAX_TITLE_LINES * line);
  const top = Math.min(place.y, TITLE_MARGIN * page.heightPx);
  const bottom = Math.max(bottomOf(place), topBelow(bare, place) - TITLE_MARGIN * page.heightPx);
  const most = Math.max(place.h, Math.min(needed, bottom - top));
  const { y, h } = onItsGround(bare, { ...place, y: Math.min(place.y, bottom - most), h: most }, place);
  const box = emuBox(page, { ...place, y, h });
  return [
    ...(h > place.h ? [nodeOp("setTransform", slideIndex, place, { box, rotDeg: like.rotation })] : []),
    ...(model ? smallerTitle(deck.slides, { ...model, title: { ...model.title, h } }, words) : []),
  ];
}

/**
 * The part of an enlarged frame that has a single background, so that it doesn't extend beyond the edge of a band or a
 * panel.
 */
function onItsGround({ deck, copied, empty, page }: BarePage, grown: PxRect, place: PxRect): PxRect {
  const slide = empty ?? deck.slides[copied?.slideIndex ?? -1] ?? page;
  if (!deck.paint) return grown;
  const { w, h } = regionOf(place, slide);
  const least = { w: MOSTLY * w, h: MOSTLY * h };
  const part = contentArea(slide, evenBackgroundRegion(slide, regionOf(grown, slide), least, deck.paint));
  return part.h > place.h ? part : place;
}

/** The top of the next element below a title: the page's content, or a line that the deck's pages have there. */
function topBelow({ texts, places, frame, area, page }: BarePage, title: PxRect): number {
  const middle = title.y + title.h / 2;
  const boxes = [
    ...frame.nodes.map(({ box }) => box),
    ...(texts.body && places.body ? [places.body] : []),
    ...(area ? [contentArea(page, area)] : []),
  ];
  const isBelow = ({ x, y, w }: PxRect) => y > middle && x < rightOf(title) && x + w > title.x;
  return minOf(
    boxes.filter(isBelow).map(({ y }) => y),
    bottomOf(title),
  );
}

/**
 * Makes a long title smaller if it is in a plain text box, which is only as high as its old words. Titles in placeholders
 * shrink by themselves.
 */
function smallerTitle(slides: readonly RenderSlide[], { slideIndex, title }: ModelPage, words: string): OpRecord[] {
  const slide = slides[slideIndex];
  const isPlaced = slide && placeholderOf(nodeIndex(slide).get(title.id)) !== undefined;
  const { fontSizePx = 0, fontSizePt = 0, w, h } = title;
  const share = (w - 2 * ONE_LINE.inset * fontSizePx) / Math.max(1, widthOf(words, fontSizePx));
  if (isPlaced || share >= 1 || h >= ONE_LINE.height * fontSizePx) return [];
  const target = { el: title.id };
  return share >= ONE_LINE.least
    ? [{ op: "setFont", target, font: { fontSizePt: Math.floor(share * fontSizePt) } }]
    : [{ op: "setTextBodyProps", target, props: { autofit: "shrink" } }];
}

/**
 * The looks of the usual paragraphs in a text that begins with a bold or coloured one, such as a question before its
 * answer. A text without words keeps the looks of its first line.
 */
function looksBelowHeading(slides: readonly RenderSlide[], model: ModelPage | undefined): ParagraphLook | undefined {
  const slide = model && slides[model.slideIndex];
  const words = slide && layoutOf(nodeIndex(slide).get(model.body?.id ?? ""));
  if (!words || isMostlyBold(words) || words.lines.some(({ level }) => level)) return undefined;
  const isUsual = ({ run }: ParagraphLook) => !run.bold && hex6(run.color) === model.body?.textColor;
  const [first, ...others] = paragraphLooks(words, slide);
  return first && !isUsual(first) ? others.find(isUsual) : undefined;
}

function asksForBullet(paragraph: unknown): boolean {
  const { bullet } = isRecord(paragraph) ? paragraph : {};
  return (isRecord(bullet) ? bullet.type : bullet) === "char";
}

/** The bullets of new points, if the model's text has none that can be reused. */
function markFor({ deck, model, layout, house, empty, titledLike }: BarePage, sent: readonly unknown[]): PointMark {
  const slide = model && deck.slides[model.slideIndex];
  const isUnwritten = !model?.body || !hasText(model.body);
  if (isUnwritten && hasBulletsInMasterOnly(deck, layout?.path ?? slide?.layoutPath)) return { bullet: "char" };
  const arePoints = sent.some(asksForBullet) || (textOf(sent).includes("\n") && !titledLike?.hasPlainPoints);
  if (!model && titledLike && hidesBullets(empty) && arePoints)
    return compact({ bullet: "char", bulletChar: house.points?.bulletChar });
  const mark = model ? markLike(model, house.points) : {};
  if (mark.bullet !== "number") return mark;
  // The model is a numbered list. Its copy keeps the numbers, but a single paragraph gets a bullet instead.
  return textOf(sent).includes("\n") ? {} : { bullet: "char" };
}
