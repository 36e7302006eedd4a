/** Text in the form in which it is edited. */
import { z } from "zod";
import { sides } from "./geometry.ts";
import {
  between,
  boundedString,
  color,
  finiteNumber,
  flag,
  label,
  list,
  longText,
  nonNegative,
  nonNegativeInteger,
  record,
  shortText,
  url,
} from "./scalars.ts";

export const linkTarget = z.discriminatedUnion("kind", [
  record({ kind: z.literal("url"), url }),
  /** With `slideId`, a link leads to that slide wherever others have moved it since it was chosen. */
  record({ kind: z.literal("slide"), slideIndex: nonNegativeInteger, slideId: shortText.optional() }),
]);
/** The target of a link. Null removes it. */
export const linkTargetNullable = linkTarget.nullable();

export const textAlign = z.enum(["left", "center", "right", "justify", "distribute"]);
export const textAnchor = z.enum(["top", "middle", "bottom"]);
export const textAutofit = z.enum(["none", "shrink", "resize"]);
export const outlineLevel = z.int().min(0).max(8);
export const fontSize = between(0.1, 10_000);

export const fontStyle = record({
  fontFamily: label,
  /** The East Asian font. Null removes it. */
  eaFont: label.nullable(),
  bold: flag,
  italic: flag,
  underline: flag,
  strike: flag,
  color,
}).partial();

export const editRun = record({
  text: longText,
  ...fontStyle.shape,
  fontSize: fontSize.optional(),
  baseline: between(-100_000, 100_000).optional(),
  outline: record({ color, widthEmu: nonNegative }).optional(),
  /** The type of a field run, such as a slide number. */
  field: shortText.optional(),
  /** Whether the run looks like the words that stood out in the source paragraph. */
  stressed: flag.optional(),
  /** The run of the source paragraph that this one continues, whose other properties it keeps. */
  srcRun: nonNegativeInteger.optional(),
  /** The paragraph to which `srcRun` refers, for a run that was moved to another one. */
  srcPara: nonNegativeInteger.optional(),
  link: linkTargetNullable.optional(),
});

const paragraphStyle = record({
  align: textAlign,
  bullet: z.enum(["char", "number", "none"]),
  bulletChar: boundedString(32),
  lineSpacingPct: between(0, 10_000),
  spaceBeforePt: between(-10_000, 10_000),
  spaceAfterPt: between(-10_000, 10_000),
}).partial();

export const editParagraph = record({
  runs: list(editRun),
  ...paragraphStyle.shape,
  level: outlineLevel.optional(),
  /** The source paragraph that this one continues. */
  srcPara: nonNegativeInteger.optional(),
});

/** The whole new text of a text body. */
export const editParagraphs = list(editParagraph);

/** A bullet as in the document model. */
const bulletLook = record({
  type: z.enum(["char", "number", "none"]),
  char: boundedString(32).optional(),
  font: label.optional(),
  color: color.optional(),
});

/**
 * The text of a new element. There is no source paragraph whose direction and indents it could keep. Pages name its
 * spacing as in an edit, and drawings that were planned for a model name it as in the document model.
 */
export const newParagraphs = list(
  editParagraph.extend({
    rtl: flag.optional(),
    bullet: z.union([paragraphStyle.shape.bullet.unwrap(), bulletLook]).optional(),
    marL: finiteNumber.optional(),
    indent: finiteNumber.optional(),
    lineHeight: finiteNumber.optional(),
    lineExact: finiteNumber.optional(),
    spaceBefore: finiteNumber.optional(),
    spaceBeforePct: finiteNumber.optional(),
    spaceAfter: finiteNumber.optional(),
    spaceAfterPct: finiteNumber.optional(),
  }),
);

/**
 * Text that a person is typing. All texts with the same `step` are a single step of the history. `isUndone` means that
 * the text is the same as before, so that this step and later ones are undone in the history as well.
 */
export const typing = record({ step: nonNegativeInteger, isUndone: flag.optional() }).optional();

export const fontPatch = record({ ...fontStyle.shape, fontSizePt: fontSize.optional() });

export const paragraphPatch = record({
  ...paragraphStyle.shape,
  bulletHangEmu: finiteNumber.optional(),
  bulletSizePct: between(0, 10_000).optional(),
  bulletColor: color.optional(),
  indentDelta: z.literal([1, -1]).optional(),
});

export const textBodyProps = record({
  vert: z.enum(["horz", "eaVert", "vert", "vert270", "wordArtVert"]),
  autofit: textAutofit,
  /** The insets in EMU. */
  insets: sides.partial(),
  wrap: flag,
}).partial();

/** The text body of a new element, with the names of an edit or with those of a planned drawing. */
export const newBodyProps = textBodyProps.extend({
  anchor: z.enum(["t", "ctr", "b"]).optional(),
  wrap: z.union([flag, z.enum(["square", "none"])]).optional(),
  insetsEmu: sides.optional(),
});

export const textSearch = {
  find: longText,
  replace: longText,
  matchCase: flag.optional(),
  firstOnly: flag.optional(),
  slideIndex: nonNegativeInteger.optional(),
  elementId: boundedString(512).optional(),
};

export type LinkTarget = z.infer<typeof linkTarget>;
export type EditRun = z.infer<typeof editRun>;
export type EditParagraph = z.infer<typeof editParagraph>;
export type ParagraphPatch = z.infer<typeof paragraphPatch>;
export type TextBodyProps = z.infer<typeof textBodyProps>;
