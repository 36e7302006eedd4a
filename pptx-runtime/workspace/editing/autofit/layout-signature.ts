/** The part of a text body that can change its laid-out size. Colours, underlines and links are not in it. */
import { isDeepStrictEqual } from "node:util";
import type { ParagraphModel, RunModel, TextBodyModel } from "../../../file/index.ts";

const BODY_FIELDS = [
  "anchor",
  "insets",
  "autofit",
  "fontScale",
  "lnSpcReduction",
  "wrap",
  "vert",
  "numCol",
  "spcCol",
] as const;
const PARAGRAPH_FIELDS = [
  "align",
  "rtl",
  "level",
  "lineHeight",
  "lineExact",
  "spaceBefore",
  "spaceAfter",
  "spaceBeforePct",
  "spaceAfterPct",
  "marL",
  "indent",
] as const;
const BULLET_FIELDS = ["type", "char", "font", "sizePct", "numType", "startAt"] as const;
const RUN_FIELDS = [
  "fontSize",
  "fontFamily",
  "letterSpacing",
  "kern",
  "fontScriptHint",
  "latinFont",
  "eaFont",
  "csFont",
  "latinFamily",
  "eaFamily",
  "cap",
  "baseline",
  "field",
] as const;

export function laysOutAlike(a: TextBodyModel | undefined, b: TextBodyModel | undefined): boolean {
  return a === b || isDeepStrictEqual(a && layoutSignature(a), b && layoutSignature(b));
}

function layoutSignature(body: TextBodyModel): unknown[] {
  return [valuesOf(body, BODY_FIELDS), body.paragraphs.map(paragraphSignature)];
}

function paragraphSignature(paragraph: ParagraphModel): unknown[] {
  const { bullet, runs } = paragraph;
  return [valuesOf(paragraph, PARAGRAPH_FIELDS), bullet && valuesOf(bullet, BULLET_FIELDS), mergedRuns(runs)];
}

/** Runs with the same layout are merged, since colouring a word splits its run without changing the layout. */
function mergedRuns(runs: readonly RunModel[]): unknown[] {
  const merged: { text: string; metrics: unknown[] }[] = [];
  for (const run of runs) {
    const metrics = [Boolean(run.bold), Boolean(run.italic), ...valuesOf(run, RUN_FIELDS)];
    const last = merged.at(-1);
    if (last && !run.field && isDeepStrictEqual(last.metrics, metrics)) last.text += run.text;
    else merged.push({ text: run.text, metrics });
  }
  return merged;
}

function valuesOf<T>(record: T, fields: readonly (keyof T)[]): unknown[] {
  return fields.map((field) => record[field]);
}
