/**
 * Keeps colours that a theme will need again. They are stored as additional colour schemes of the theme, which other
 * programs keep.
 */
import { parseTheme, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import {
  findElement,
  getAttr,
  innerXml,
  replaceSpan,
  rewriteElement,
  setAttr,
  sliceSpan,
  xmlTag,
} from "../../../../ooxml/index.ts";

/**
 * The colours of the pages as they were made, while dark ones are light or light ones dark, and those that they got when
 * they were turned; and the accents as they were sent, while dark pages have lighter ones.
 */
type SchemeName = "Pages as made" | "Pages as turned" | "Accents as sent";

const SCHEMES = "a:extraClrSchemeLst";
const MAP_ATTRIBUTES = /<(?:a|p):clrMap(\s[^>]*?)\s*\/?>/;
const patternOf = (name: SchemeName) =>
  new RegExp(`<a:extraClrScheme><a:clrScheme name="${name}: [^"]*">.*?</a:extraClrScheme>`, "s");

/** Stores the theme's colours, and the colour map of its master if that is given. */
export function withStoredScheme(themeXml: string, name: SchemeName, masterXml = ""): string {
  const xml = withoutStoredScheme(themeXml, name);
  const span = findElement(xml, "a:clrScheme");
  if (!span) return themeXml;
  const scheme = sliceSpan(xml, span);
  const [, map] = MAP_ATTRIBUTES.exec(masterXml) ?? [];
  const named = setAttr(scheme, "name", `${name}: ${getAttr(scheme, "name") ?? ""}`);
  const entry = xmlTag("a:extraClrScheme", {}, named + (map ? `<a:clrMap${map}/>` : ""));
  const list = findElement(xml, SCHEMES);
  if (list) return replaceSpan(xml, list, xmlTag(SCHEMES, {}, innerXml(xml, list) + entry));
  const previous = findElement(xml, "a:objectDefaults") ? "a:objectDefaults" : "a:themeElements";
  return rewriteElement(xml, previous, (element) => element + xmlTag(SCHEMES, {}, entry));
}

export function withoutStoredScheme(themeXml: string, name: SchemeName): string {
  return themeXml.replace(patternOf(name), "").replace(`<${SCHEMES}></${SCHEMES}>`, `<${SCHEMES}/>`);
}

/** Changes the stored colours, if there are any. */
export function rewriteStoredScheme(themeXml: string, name: SchemeName, rewrite: (scheme: string) => string): string {
  return themeXml.replace(patternOf(name), (entry) => rewriteElement(entry, "a:clrScheme", rewrite));
}

interface StoredScheme {
  readonly colors: ThemeModel["colors"];
  /** The theme with the stored colours for its own. */
  readonly themeXml: string;
  /** Gives the master its stored colour map. */
  withMap(masterXml: string): string;
}

export function storedScheme(themeXml: string, name: SchemeName): StoredScheme | undefined {
  const [entry = ""] = patternOf(name).exec(themeXml) ?? [];
  const span = findElement(entry, "a:clrScheme");
  if (!span) return undefined;
  const named = sliceSpan(entry, span);
  const scheme = setAttr(named, "name", (getAttr(named, "name") ?? "").slice(`${name}: `.length));
  const [, map] = MAP_ATTRIBUTES.exec(entry) ?? [];
  return {
    colors: parseTheme(xmlTag("a:themeOverride", {}, scheme)).colors,
    themeXml: rewriteElement(withoutStoredScheme(themeXml, name), "a:clrScheme", () => scheme),
    withMap: (masterXml) =>
      map ? masterXml.replace(MAP_ATTRIBUTES, (tag) => `<p:clrMap${map}${tag.endsWith("/>") ? "/>" : ">"}`) : masterXml,
  };
}
