/** The ops that edit text: its paragraphs, its font, and the format of its paragraphs. */
import { z } from "zod";
import {
  adoptSampleFormat,
  type ElementType,
  elementSpid,
  ensureRunLinkRels,
  findShapeTarget,
  followEditedLines,
  isConnectorXml,
  isShapeElement,
  plainText,
  type ShapeTarget,
  setElementFont,
  setElementParagraphFormat,
  setGroupChildFont,
  setGroupChildParagraphFormat,
  withResourceCleanup,
} from "../../file/index.ts";
import { readField } from "../fields.ts";
import { elementSent, type GuidedError, refusal } from "../guided-error.ts";
import { defineOp, type OpRecord } from "../op.ts";
import { TEXT_MARGIN } from "../ranges.ts";
import {
  type ChildTarget,
  childOf,
  type ElementTarget,
  groupIdOf,
  resolveElementOrChild,
  targetId,
  topLevelOf,
} from "../targets.ts";
import { BULLET_KIND, EDIT_PARAGRAPH, TEXT_ALIGN } from "./edit-paragraphs.ts";
import { replaceText } from "./replace-text.ts";
import { readBeforeFormat, rereadFormatted, rereadPartText, rereadText } from "./reread.ts";

const EDIT_PARAGRAPHS = z.array(EDIT_PARAGRAPH);

const FONT_PATCH = z
  .object({
    fontFamily: z.string(),
    eaFont: z.string().nullable(),
    fontSizePt: z.number(),
    bold: z.boolean(),
    italic: z.boolean(),
    underline: z.boolean(),
    strike: z.boolean(),
    color: z.string(),
  })
  .partial();

/** The colour of the words to edit, and whether smaller letters stay smaller. Only the program itself sets these. */
const OWN_FONT_FIELDS = z.object({ ofColor: z.string().optional(), keepsSteps: z.boolean().optional() });

const FORMAT_PATCH = z
  .object({
    align: TEXT_ALIGN,
    bullet: BULLET_KIND,
    bulletChar: z.string(),
    bulletHangEmu: TEXT_MARGIN,
    bulletSizePct: z.number(),
    bulletColor: z.string(),
    lineSpacingPct: z.number(),
    spaceBeforePt: z.number(),
    spaceAfterPt: z.number(),
    indentDelta: z.int(),
  })
  .partial();

/** The selected cells of a table. Without any, all cells are meant. */
const CHOSEN_CELLS = z.array(z.object({ row: z.number(), col: z.number() })).optional();

const setTextOp = defineOp({
  scope: "slide",
  buildsOnContent: true,
  setsColors: true,
  validate: (op, ctx) => ({
    paragraphs: readField(op, "paragraphs", EDIT_PARAGRAPHS),
    target: resolveElementOrChild(ctx, op, { types: ["text", "shape"], allowPart: true }),
  }),
  apply({ paragraphs, target }, { opened }, op) {
    const holder = textHolder(op, target);
    const before = plainText(holder.shape);
    const onSlide = target.index >= 0;
    const written = !onSlide && holder.shape.placeholder ? asSample(holder) : holder;
    const { levelChanged, lines } = withResourceCleanup(opened, target.slide, () =>
      replaceText(written, paragraphs, (merged) => onSlide && ensureRunLinkRels(opened, target.index, merged)),
    );
    const spid = onSlide && "el" in target && elementSpid(target.el);
    if (typeof spid === "number") followEditedLines(target.slide, spid, lines);
    (onSlide ? rereadText : rereadPartText)(opened, target.slide, topLevelOf(target));
    return { before, after: { levelDirty: levelChanged && "el" in target } };
  },
});

/** Formats the text in a placeholder of a master or a layout, so that the slides which use it inherit the format. */
function asSample({ shape, rewrite }: ShapeTarget): ShapeTarget {
  return {
    shape,
    rewrite: (change) =>
      rewrite((xml) => {
        const changed = change(xml);
        return changed && adoptSampleFormat(xml, changed);
      }),
  };
}

/** The shape with the text to edit, after pending edits were written to its XML. */
function textHolder(op: OpRecord, target: ElementTarget | ChildTarget): ShapeTarget {
  const id = targetId(target);
  const groupId = groupIdOf(target);
  if ("group" in target && !isShapeElement(childOf(target)))
    throw refusal(op, `no text child "${id}" in group "${groupId}"`);
  const holder = findShapeTarget(target.slide, id, groupId);
  if (!holder) throw refusal(op, `the child slice for "${id}" could not be located inside group "${groupId}"`);
  if (!holder.rewrite((xml) => (!holder.shape.text && isConnectorXml(xml) ? null : xml)))
    throw refusal(op, `${groupId ? "group child" : "element"} "${id}" is a connector, which cannot hold text`);
  return holder;
}

const setFontOp = defineOp({
  scope: "slide",
  leavesUnread: true,
  setsColors: true,
  validate(op, ctx) {
    const target = resolveElementOrChild(ctx, op);
    readBeforeFormat(ctx, target);
    return {
      font: { ...readField(op, "font", FONT_PATCH), ...OWN_FONT_FIELDS.parse(op) },
      cells: readField(op, "cells", CHOSEN_CELLS),
      target,
    };
  },
  apply({ font, cells, target }, ctx, op) {
    const formatted =
      "el" in target
        ? setElementFont(target.slide, target.el.id, font, cells)
        : setGroupChildFont(target.slide, target.group.id, target.childId, font);
    if (!formatted) throw nothingToFormat(op, target, "editable text");
    rereadFormatted(ctx, target);
    return { after: font };
  },
});

/** How to format the texts of elements that have none of their own. */
const FORMATTED_ELSEWHERE: Partial<Record<ElementType, string>> = {
  group: "it is a group, whose members are formatted one by one",
  chart: "a chart's texts have their color and font from setChart",
  passthrough: "it can only be edited as a whole",
};

function nothingToFormat(op: OpRecord, target: ElementTarget | ChildTarget, what: string): GuidedError {
  const remedy = "el" in target && FORMATTED_ELSEWHERE[target.el.type];
  return refusal(op, `${elementSent(op)} has no ${what} to format${remedy ? `: ${remedy}` : ""}`);
}

const setParagraphFormatOp = defineOp({
  scope: "slide",
  validate: (op, ctx) => ({
    format: readField(op, "format", FORMAT_PATCH),
    cells: readField(op, "cells", CHOSEN_CELLS),
    target: resolveElementOrChild(ctx, op),
  }),
  apply({ format, cells, target }, { opened }, op) {
    const formatted =
      "el" in target
        ? setElementParagraphFormat(target.slide, target.el.id, format, undefined, cells)
        : setGroupChildParagraphFormat(target.slide, target.group.id, target.childId, format);
    if (!formatted) throw nothingToFormat(op, target, "paragraphs");
    if (format.indentDelta || format.bullet) rereadText(opened, target.slide, topLevelOf(target));
    return { after: format };
  },
});

export const TEXT_OPS = { setText: setTextOp, setFont: setFontOp, setParagraphFormat: setParagraphFormatOp };
