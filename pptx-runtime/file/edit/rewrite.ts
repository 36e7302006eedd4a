/** Rewrites of raw XML that may refuse, and their application to one element inside a larger text. */
import { findElement, findElements, replaceSpan, type Span, sliceSpan } from "../../../ooxml/index.ts";

/** Gives the new text, or null when the edit can't be applied. */
export type Rewrite = (xml: string) => string | null;

/** Null when there is no such span, or the rewrite refuses it. */
export function rewriteSpan(xml: string, span: Span | undefined, rewrite: Rewrite): string | null {
  if (!span) return null;
  const rewritten = rewrite(sliceSpan(xml, span));
  return rewritten === null ? null : replaceSpan(xml, span, rewritten);
}

export function rewriteFirst(xml: string, name: string, rewrite: Rewrite): string | null {
  return rewriteSpan(xml, findElement(xml, name), rewrite);
}

/** Counts the outermost elements of the name from 0. */
export function rewriteNth(xml: string, name: string, index: number, rewrite: Rewrite): string | null {
  return rewriteSpan(xml, findElements(xml, name)[index], rewrite);
}
