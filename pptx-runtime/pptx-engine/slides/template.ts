/** A master or a layout as the slides on it see it: its shapes and its settings, read once for all of them. */

import {
  attrOfFirst,
  findElements,
  getAttr,
  sliceSpan,
  tryParseXml,
  type XmlElement,
  xmlBoolean,
} from "../../../ooxml/index.ts";
import type { FOOTER_TYPES } from "../model/index.ts";
import type { PackageArchive } from "../package/index.ts";
import { scanSlide } from "../xml/index.ts";
import { hidesMasterShapes } from "./parse-slide.ts";

type FooterType = (typeof FOOTER_TYPES)[number];
type FooterState = "on" | "off" | "unset";

interface TemplateShape {
  /** Is a placeholder, or has one somewhere inside. */
  readonly holdsPlaceholder: boolean;
  /** Parsed when first asked for, as placeholders seldom are; absent when it isn't well-formed. */
  readonly node: () => XmlElement | undefined;
}

export interface Template {
  readonly shapes: readonly TemplateShape[];
  readonly footers: Readonly<Record<FooterType, FooterState>>;
  readonly placeholderTypes: ReadonlySet<string>;
  /** Only a layout can. */
  readonly hidesMasterShapes: boolean;
}

export function readTemplate(archive: PackageArchive, path: string | undefined): Template | undefined {
  return path === undefined ? undefined : archive.derive(path, parseTemplate);
}

function parseTemplate(xml: string): Template {
  return {
    shapes: shapeTexts(xml).map(templateShape),
    footers: { ftr: hfState(xml, "ftr"), sldNum: hfState(xml, "sldNum"), dt: hfState(xml, "dt") },
    placeholderTypes: new Set(findElements(xml, "p:ph").flatMap((ph) => getAttr(xml, "type", ph.start) ?? [])),
    hidesMasterShapes: hidesMasterShapes(xml, "p:sldLayout"),
  };
}

/** A damaged master or layout shows nothing, but doesn't keep its slides from opening. */
function shapeTexts(xml: string): string[] {
  try {
    return scanSlide(xml).elements.map((span) => sliceSpan(xml, span));
  } catch {
    return [];
  }
}

function templateShape(xml: string): TemplateShape {
  let parsed: XmlElement | undefined;
  return {
    holdsPlaceholder: /<p:ph[\s/>]/.test(xml),
    node() {
      parsed ??= tryParseXml(xml)?.children[0];
      return parsed;
    },
  };
}

function hfState(xml: string, type: FooterType): FooterState {
  const isOn = xmlBoolean(attrOfFirst(xml, "p:hf", type));
  if (isOn === undefined) return "unset";
  return isOn ? "on" : "off";
}
