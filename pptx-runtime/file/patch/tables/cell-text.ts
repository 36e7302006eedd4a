/** The colour and weight of the text that is in a cell. */
import {
  appendAttr,
  insertChildAfter,
  ownChild,
  removeChildren,
  replaceElements,
  rewriteChildren,
  withEndTag,
} from "../../../../ooxml/index.ts";
import { FILL_TAGS, opaqueFillXml } from "../paint/fill.ts";
import type { TableStyleEdit } from "./style-edit.ts";

/** Restyles every run, field and paragraph end; line breaks stay as they are. */
export function patchCellText(xml: string, { textColor, bold }: TableStyleEdit): string {
  if (textColor === undefined && bold === undefined) return xml;
  const fill = textColor === undefined ? undefined : opaqueFillXml(textColor);
  const restyle = (properties: string) => patchRunProperties(withEndTag(properties), bold, fill);
  const restyleRun = (run: string) =>
    ownChild(run, ["a:rPr"])
      ? rewriteChildren(run, ["a:rPr"], restyle)
      : insertChildAfter(run, [], restyle("<a:rPr/>"));
  const withRuns = replaceElements(xml, "a:r", restyleRun);
  const withFields = replaceElements(withRuns, "a:fld", restyleRun);
  return replaceElements(withFields, "a:endParaRPr", restyle);
}

function patchRunProperties(properties: string, bold: boolean | undefined, fill: string | undefined): string {
  // "Not bold" is spelled out, since the table style may say bold.
  const weighted = bold === undefined ? properties : appendAttr(properties, "b", bold ? 1 : 0);
  return fill ? insertChildAfter(removeChildren(weighted, FILL_TAGS), ["a:ln"], fill) : weighted;
}
