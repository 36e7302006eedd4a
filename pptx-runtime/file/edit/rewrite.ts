/** Applies changes that can fail to a single element within a larger XML. */
import { findElement, findElements, replaceSpan, type Span, sliceSpan } from "../../../ooxml/index.ts";

/** Returns the new XML, or null if the edit can't be applied. */
export type Rewrite = (xml: string) => string | null;

/** Rewrites a part of the XML. Null if there is no such part, or `rewrite` returns null. */
export function rewriteSpan(xml: string, span: Span | undefined, rewrite: Rewrite): string | null {
  if (!span) return null;
  const rewritten = rewrite(sliceSpan(xml, span));
  return rewritten === null ? null : replaceSpan(xml, span, rewritten);
}

export function rewriteFirst(xml: string, name: string, rewrite: Rewrite): string | null {
  return rewriteSpan(xml, findElement(xml, name), rewrite);
}

/** Rewrites one of the outermost elements with a name, counted from 0. */
export function rewriteNth(xml: string, name: string, index: number, rewrite: Rewrite): string | null {
  return rewriteSpan(xml, findElements(xml, name)[index], rewrite);
}
