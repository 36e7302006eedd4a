/** Text as the document holds it. Laid-out lines can't stand in for it: they drop blanks, breaks and fields. */
import { z } from "zod";
import { gradientStops } from "./paint.ts";
import { color, finiteNumber, flag, list, longText, nonNegativeInteger, record, sourceId } from "./scalars.ts";
import { cellAddress } from "./tables.ts";
import { linkTargetNullable, outlineLevel, textAlign, textAnchor } from "./text.ts";

export const textAddress = record({
  /** Absent for the master or layout that is open. */
  slideIndex: nonNegativeInteger.optional(),
  sourceId,
  groupId: sourceId.optional(),
  cell: record(cellAddress).optional(),
});

/** The effects of letters besides their colour, as in a rendered slide on which a pixel is a point. */
const letterEffects = record({
  isHollow: flag,
  outline: record({ color, widthPx: finiteNumber }),
  gradient: record({ stops: gradientStops, angleDeg: finiteNumber }),
  glow: record({ color, blurPx: finiteNumber }),
  shadow: record({ color, blurPx: finiteNumber, offsetX: finiteNumber, offsetY: finiteNumber, inner: flag.optional() }),
}).partial();

/** The looks of a run, with all inherited values. Sizes are points. */
const runLook = record({
  fontFamily: longText,
  /** The font of Latin words among Chinese text, where they have one of their own. */
  latinFamily: longText.optional(),
  /** The families that really draw its Latin and its full-width characters. */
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

/** A line break is a run of one line feed. An empty paragraph has one empty run, with the look that text would get. */
const editableRun = record({ text: longText, field: longText.optional(), look: runLook });

const bullet = record({
  type: z.enum(["none", "char", "number"]),
  /** The bullet as it is drawn. `font` is only set if no other family can draw it. */
  char: longText.optional(),
  font: longText.optional(),
  numType: longText.optional(),
  startAt: finiteNumber.optional(),
  color: longText.optional(),
  sizePct: finiteNumber.optional(),
});

/** A paragraph's format, in the names and units of the document model. */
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

/** The texts of each paragraph's runs. A field, which can't be searched, is one object replacement character. */
export const searchableText = record({ address: textAddress, paragraphs: list(list(longText)) });

export type TextAddress = z.infer<typeof textAddress>;
export type EditableRun = z.infer<typeof editableRun>;
export type EditableParagraph = z.infer<typeof editableParagraph>;
export type EditableText = z.infer<typeof editableText>;
export type SearchableText = z.infer<typeof searchableText>;
