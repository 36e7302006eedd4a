import type { XmlElement } from "../../../../ooxml/index.ts";
import type { SlideParseContext } from "../records/context.ts";
import { resolvePlaceholderGeometry, resolvePlaceholderSpPr } from "./inheritance.ts";

/** The elements that define the outline, the line and the effects of a shape or picture. */
export interface OuterLook {
  /** The geometry: a preset or a custom one. Undefined for a placeholder that is a plain rectangle. */
  readonly preset?: XmlElement | undefined;
  readonly custom?: XmlElement | undefined;
  /** The shape properties with the `a:ln`, and those with the `a:effectLst`. */
  readonly line: XmlElement | undefined;
  readonly effects: XmlElement | undefined;
}

/**
 * The outline, line and effects of a placeholder. What its own shape properties don't have comes from its layout, or
 * else from its master.
 */
export function outerLook(
  spPr: XmlElement | undefined,
  placeholder: { readonly type?: string | undefined; readonly idx?: string | undefined } | undefined,
  { layoutPlaceholders: layout, masterPlaceholders: master }: SlideParseContext,
): OuterLook {
  const own = { preset: spPr?.child("a:prstGeom"), custom: spPr?.child("a:custGeom") };
  if (!placeholder) return { ...own, line: spPr, effects: spPr };
  const { type, idx } = placeholder;
  const stating = (child: "a:ln" | "a:effectLst") =>
    spPr?.child(child) ? spPr : resolvePlaceholderSpPr(layout, master, child, type, idx);
  const rest = { line: stating("a:ln"), effects: stating("a:effectLst") };
  // A rectangle also replaces the inherited outline.
  if (own.preset?.attr("prst") || spPr?.given("a:custGeom")) return { ...own, ...rest };
  const inherited = resolvePlaceholderGeometry(layout, master, type, idx);
  return inherited?.name === "a:custGeom" ? { custom: inherited, ...rest } : { preset: inherited, ...rest };
}
