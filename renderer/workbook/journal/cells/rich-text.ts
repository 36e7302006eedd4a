/** Reads texts with several formats from the grid's rich text documents. */
import { BaselineOffset } from "@univerjs/core";
import { isRecord } from "../../../../shared/index.ts";
import type { RichRun } from "../../../../shared/workbook/index.ts";
import { fileFontFamily } from "../../fonts/index.ts";
import { hexColor } from "./grid-formats.ts";

const PLAIN = { bold: false, italic: false, underline: false, strikethrough: false };

function runFormat(style: Record<string, unknown>): Partial<RichRun> {
  const lineIsOn = (line: unknown) => isRecord(line) && line.s === 1;
  const color = isRecord(style.cl) ? hexColor(style.cl) : null;
  const raised = style.va === BaselineOffset.SUPERSCRIPT ? "superscript" : "subscript";
  return {
    bold: style.bl === 1,
    italic: style.it === 1,
    underline: lineIsOn(style.ul),
    strikethrough: lineIsOn(style.st),
    ...(color && { color }),
    ...(typeof style.fs === "number" && style.fs > 0 && { size: style.fs }),
    ...(typeof style.ff === "string" && style.ff && { family: fileFontFamily(style.ff) }),
    ...((style.va === BaselineOffset.SUPERSCRIPT || style.va === BaselineOffset.SUBSCRIPT) && { vertAlign: raised }),
  };
}

const isFormatted = (format: Partial<RichRun>) => Object.values(format).some((value) => value !== false);

/** The parts of a text with their formats. Undefined if the whole text has the same one. `runs` come from the grid. */
export function richRunsFromText(text: string, runs: unknown): RichRun[] | undefined {
  if (!Array.isArray(runs) || text === "") return undefined;
  const result: RichRun[] = [];
  let covered = 0;
  let hasFormat = false;
  for (const run of runs) {
    if (!isRecord(run) || typeof run.st !== "number" || typeof run.ed !== "number") continue;
    if (run.st < covered || run.ed <= run.st) continue;
    const [start, end] = [Math.min(run.st, text.length), Math.min(run.ed, text.length)];
    if (start > covered) result.push({ text: text.slice(covered, start), ...PLAIN });
    const format = runFormat(isRecord(run.ts) ? run.ts : {});
    hasFormat ||= isFormatted(format);
    result.push({ text: text.slice(start, end), ...PLAIN, ...format });
    covered = end;
  }
  if (!hasFormat) return undefined;
  result.push({ text: text.slice(covered), ...PLAIN });
  return result.filter((run) => run.text !== "");
}
