/** Finds the ops that hold a new page's title and its running text. */
import { bottomOf, centreInside, rightOf } from "../../analysis/index.ts";
import { GuidedError, type OpRecord, targetOf } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { areParagraphs, boxOf, runsOf, textOf } from "../drawn/sent-texts.ts";
import { TITLE_ZONE } from "./starting-page.ts";

const MAX_TITLE_LENGTH = 160;
const ADDING_OPS = ["addElement", "addChart", "addTable", "addPicture", "addMedia"];

export const ROLES = ["title", "body"] as const;
export type Role = (typeof ROLES)[number];

export interface PageTexts extends Partial<Record<Role, OpRecord>> {
  readonly ops: readonly OpRecord[];
  /** Whether the agent addressed the new page's title or body by name. */
  readonly isNamed: boolean;
  /** Whether the agent adds elements besides the title and the body. */
  readonly addsElements: boolean;
}

/** Finds these ops. `line` is the text below the title, and therefore can't be the running text. */
export function pageTexts(ops: readonly OpRecord[], page: RenderSlide, line?: OpRecord): PageTexts {
  const title = ops.find((op) => names(op, "title")) ?? likelyTitle(ops, page);
  const rest = ops.filter((op) => op !== title && op !== line);
  const body = rest.find((op) => names(op, "body")) ?? likelyBody(rest);
  for (const op of [title, body]) {
    if (!op || areParagraphs(op.paragraphs) || (op.op !== "setText" && op.paragraphs === undefined)) continue;
    const received = JSON.stringify(op.paragraphs);
    throw new GuidedError(
      `ops[${ops.indexOf(op)}].paragraphs: expected [{runs:[{text:string,...}]}]; received ${received}`,
    );
  }
  return {
    ops,
    ...(title && { title }),
    ...(body && { body }),
    isNamed: ops.some((op) => ROLES.some((role) => names(op, role))),
    addsElements: rest.some((op) => op !== body && ADDING_OPS.includes(op.op)),
  };
}

function names(op: OpRecord, role: Role): boolean {
  return targetOf(op).el === `@${role}`;
}

/** Tells whether an op adds a text box with text, but without fill and outline. */
function isPlainText({ op, kind, fill, stroke, paragraphs }: OpRecord): boolean {
  return op === "addElement" && kind === "textbox" && !fill && !stroke && textOf(paragraphs).trim() !== "";
}

/** The largest text at the top, or the first text if none has a size and a position. */
export function likelyTitle(ops: readonly OpRecord[], { heightPx }: RenderSlide): OpRecord | undefined {
  const sizeOf = ({ paragraphs }: OpRecord) =>
    Math.max(
      0,
      ...(Array.isArray(paragraphs) ? paragraphs : []).flatMap(runsOf).map(({ fontSize }) => Number(fontSize) || 0),
    );
  const topOf = (op: OpRecord) => boxOf(op)?.y ?? 0;
  return ops
    .filter(
      (op) => isPlainText(op) && topOf(op) <= TITLE_ZONE * heightPx && textOf(op.paragraphs).length <= MAX_TITLE_LENGTH,
    )
    .filter(({ paragraphs }) => !textOf(paragraphs).includes("\n"))
    .sort((a, b) => sizeOf(b) - sizeOf(a) || topOf(a) - topOf(b))[0];
}

/**
 * Returns the op that adds the page's only text box. Several would be columns, captions or labels, which the agent has
 * laid out itself.
 */
function likelyBody(ops: readonly OpRecord[]): OpRecord | undefined {
  const texts = ops.filter(isPlainText);
  const [text, another] = texts;
  const box = text && boxOf(text);
  const isLine = textOf(text?.paragraphs).trim().split("\n").length === 1;
  const belongsToAnother = ops.some((op) => {
    const other = op !== text && ADDING_OPS.includes(op.op) ? boxOf(op) : undefined;
    if (!other || !box) return false;
    const isInColumn = box.x < rightOf(other) && other.x < rightOf(box);
    const isBelowWords = textOf(op.paragraphs).trim() !== "" && box.y >= bottomOf(other);
    // A single line above or below a picture is its caption, and one below cards is a note.
    return centreInside(box, other) || (isLine && isInColumn && (op.op !== "addElement" || isBelowWords));
  });
  return another || belongsToAnother ? undefined : text;
}
