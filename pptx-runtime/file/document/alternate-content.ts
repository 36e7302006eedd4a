/**
 * Edits elements in `mc:AlternateContent`. It has a version of the element for each kind of reader. The model is read
 * from one of them, and another program may show another one, so edits change all.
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

/** Whether the element is an equation. The model only has the version for older programs in this case. */
export function isEquation(xml: string): boolean {
  return nextTag(xml, 0)?.name === "mc:AlternateContent" && findStartTag(xml, "a14:m") !== undefined;
}

/**
 * Applies `rewrite` to an element, or to each of its alternatives. These can be of different kinds, so one that can't
 * be changed (null) stays as it is. The result is only null if no other has changed.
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
    // For an equation, the model has the text of the fallback, which is empty. So the equation's own paragraphs are
    // kept.
    const isEquationBox =
      hasFallback && branch.startsWith("<mc:Choice") && span.name === "p:sp" && findStartTag(element, "a14:m");
    return replaceSpan(branch, span, isEquationBox ? replaceParagraphs(rewritten, paragraphsOf(element)) : rewritten);
  });
  return refused && result === xml ? null : result;
}
