/**
 * An element in `mc:AlternateContent` is written once in each branch. The model is read from one of them and another
 * program may show another, so an edit goes into all.
 */

import {
  findStartTag,
  nextTag,
  ownChild,
  ownChildren,
  ownChildXml,
  replaceSpan,
  rewriteChildren,
  sliceSpan,
} from "../../../ooxml/index.ts";
import { paragraphsOf, replaceParagraphs } from "../patch/index.ts";
import { ALTERNATIVE_KINDS } from "../slides/index.ts";

/** Whether the element is an equation, of which the model has only what older programs show in its place. */
export function isEquation(xml: string): boolean {
  return nextTag(xml, 0)?.name === "mc:AlternateContent" && findStartTag(xml, "a14:m") !== undefined;
}

/**
 * Applies `rewrite` to an element, or to each of its alternatives. Those may be of different kinds, so one that is
 * refused, with null, stays as it is; the whole is refused only when no other changed.
 */
export function rewriteAlternatives(xml: string, rewrite: (element: string) => string | null): string | null {
  if (nextTag(xml, 0)?.name !== "mc:AlternateContent") return rewrite(xml);
  const hasFallback = ownChildren(ownChildXml(xml, ["mc:Fallback"]) ?? "").length > 0;
  let refused = false;
  const result = rewriteChildren(xml, ["mc:Choice", "mc:Fallback"], (branch) => {
    const span = ALTERNATIVE_KINDS.flatMap((name) => ownChild(branch, [name]) ?? [])[0] ?? ownChildren(branch)[0];
    if (!span) return branch;
    const element = sliceSpan(branch, span);
    const rewritten = rewrite(element);
    refused ||= rewritten === null;
    if (rewritten === null) return branch;
    // The model's text is the fallback's, a blank over a picture of the equation. It says nothing of these paragraphs.
    const isEquationBox =
      hasFallback && branch.startsWith("<mc:Choice") && span.name === "p:sp" && findStartTag(element, "a14:m");
    return replaceSpan(branch, span, isEquationBox ? replaceParagraphs(rewritten, paragraphsOf(element)) : rewritten);
  });
  return refused && result === xml ? null : result;
}
