import { findStartTag, getAttr } from "../../xml/index.ts";
import { CLR_MAP_NAMES, type ColorMap, type ThemeModel } from "./theme-model.ts";

const STANDARD_MAP: ColorMap = { tx1: "dk1", bg1: "lt1", tx2: "dk2", bg2: "lt2" };

/** The colour map in force: the slide's override, else the layout's, else the master's map. Maps never merge. */
export function parseClrMap(masterXml?: string, layoutXml?: string, slideXml?: string): ColorMap | undefined {
  return (
    clrMapIn(slideXml, "a:overrideClrMapping") ??
    clrMapIn(layoutXml, "a:overrideClrMapping") ??
    clrMapIn(masterXml, "p:clrMap")
  );
}

/** The map that a chart states in place of its slide's. */
export function parseChartClrMap(chartXml: string): ColorMap | undefined {
  return clrMapIn(chartXml, "c:clrMapOvr");
}

function clrMapIn(xml: string | undefined, tagName: string): ColorMap | undefined {
  const tag = xml && findStartTag(xml, tagName);
  if (!tag) return undefined;
  const entries = CLR_MAP_NAMES.flatMap((name) => {
    const target = getAttr(xml, name, tag.start);
    return target ? [[name, target] as const] : [];
  });
  return entries.length > 0 ? Object.fromEntries(entries) : undefined;
}

/** The colour that a scheme name stands for under the theme's colour map, before any modifier. */
export function resolveSchemeColor(name: string, theme: ThemeModel | undefined, phClr?: string): string | undefined {
  if (name === "phClr") return phClr;
  return theme && own(theme.colors, schemeSlot(name, theme));
}

/** The theme's slot for a name by which slides refer to its colours, such as "dk1" for "tx1". */
export function schemeSlot(name: string, theme: Pick<ThemeModel, "clrMap"> | undefined): string {
  return own(theme?.clrMap, name) ?? own(STANDARD_MAP, name) ?? name;
}

/** The colour of all text that states none: light on a dark slide. */
export function slideTextColor(theme: ThemeModel | undefined): string | undefined {
  return resolveSchemeColor("tx1", theme);
}

/** Names come from the file, so "constructor" must find nothing. */
function own(record: Readonly<Record<string, string>> | undefined, name: string): string | undefined {
  return record && Object.hasOwn(record, name) ? record[name] : undefined;
}

/** The `p:clrMap` of a new master: dark text on a light background. */
export const DEFAULT_CLR_MAP_XML =
  '<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" ' +
  'accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>';
