/**
 * Text as it is in the document. The lines on the slide can't replace it, since they have no spaces at their ends, line
 * breaks and fields.
 */
import { z } from "zod";
import { gradientStops } from "./paint.ts";
import { color, finiteNumber, flag, list, longText, nonNegativeInteger, record, sourceId } from "./scalars.ts";
import { cellAddress } from "./tables.ts";
import { linkTargetNullable, outlineLevel, textAlign, textAnchor } from "./text.ts";

export const textAddress = record({
  /** The slide's index. Undefined for the open master or layout. */
  slideIndex: nonNegativeInteger.optional(),
  sourceId,
  groupId: sourceId.optional(),
  cell: record(cellAddress).optional(),
});

/** The effects of letters without their colour, as in a slide that is rendered with one pixel for each point. */
const letterEffects = record({
  isHollow: flag,
  outline: record({ color, widthPx: finiteNumber }),
  gradient: record({ stops: gradientStops, angleDeg: finiteNumber }),
  glow: record({ color, blurPx: finiteNumber }),
  shadow: record({ color, blurPx: finiteNumber, offsetX: finiteNumber, offsetY: finiteNumber, inner: flag.optional() }),
}).partial();

/** The format of a run, including all inherited values. Sizes are in points. */
const runLook = record({
  fontFamily: longText,
  /** The font of Latin words in Chinese text, if they have another one. */
  latinFamily: longText.optional(),
  /** The fonts that are really used for Latin and for full-width characters. */
  latinFace: longText,
  wideFace: longText,
  fontSize: finiteNumber,
  bold: flag,
  italic: flag,
  underline: flag,
  strike: flag,
  color: longText,
  baseline: finiteNumber,
  link: linkTargetNullable,
  kerning: flag,
  highlight: longText.optional(),
  letterSpacing: finiteNumber.optional(),
  cap: longText.optional(),
  effects: letterEffects.optional(),
});

/**
 * A run. A line break is a run with a single line feed. An empty paragraph has one empty run with the format of new
 * text.
 */
const editableRun = record({ text: longText, field: longText.optional(), look: runLook });

const bullet = record({
  type: z.enum(["none", "char", "number"]),
  /** The bullet as it is drawn. `font` is only set if no other font has the character. */
  char: longText.optional(),
  font: longText.optional(),
  numType: longText.optional(),
  startAt: finiteNumber.optional(),
  color: longText.optional(),
  sizePct: finiteNumber.optional(),
});

/** The format of a paragraph, with the names and units of the document model. */
const paragraphFormat = record({
  align: textAlign,
  level: outlineLevel,
  bullet,
  lineHeight: finiteNumber,
  lineExact: finiteNumber,
  spaceBefore: finiteNumber,
  spaceAfter: finiteNumber,
  spaceBeforePct: finiteNumber,
  spaceAfterPct: finiteNumber,
  marL: finiteNumber,
  indent: finiteNumber,
  rtl: flag,
  hangingPunct: flag,
  tabStops: list(record({ pos: finiteNumber, align: z.enum(["left", "center", "right"]) })),
  tabSpacing: finiteNumber,
}).partial();

const editableParagraph = record({ format: paragraphFormat, runs: list(editableRun) });

export const editableText = record({
  paragraphs: list(editableParagraph),
  anchor: textAnchor,
  numCol: finiteNumber.optional(),
  spcCol: finiteNumber.optional(),
});

/** The texts of the runs by paragraph. A field can't be searched, so it is a single object replacement character. */
export const searchableText = record({ address: textAddress, paragraphs: list(list(longText)) });

export type TextAddress = z.infer<typeof textAddress>;
export type EditableRun = z.infer<typeof editableRun>;
export type EditableParagraph = z.infer<typeof editableParagraph>;
export type EditableText = z.infer<typeof editableText>;
export type SearchableText = z.infer<typeof searchableText>;
