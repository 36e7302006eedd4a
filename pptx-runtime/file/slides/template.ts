/**
 * Reads a master or a layout for the slides that use it: its shapes and its settings. This is done only once for all
 * slides.
 */

import {
  attrOfFirst,
  findElements,
  getAttr,
  sliceSpan,
  tryParseXml,
  type XmlElement,
  xmlBoolean,
} from "../../../ooxml/index.ts";
import { sumOf } from "../../../shared/index.ts";
import type { FOOTER_TYPES } from "../model/index.ts";
import type { PackageArchive } from "../package/index.ts";
import { scanSlide } from "../xml/index.ts";
import { hidesMasterShapes } from "./parse-slide.ts";

type FooterType = (typeof FOOTER_TYPES)[number];
type FooterState = "on" | "off" | "unset";

interface TemplateShape {
  /** Whether the shape is a placeholder, or contains one. */
  readonly holdsPlaceholder: boolean;
  /** Parses the shape when it is first needed, since placeholders rarely are. Undefined if it isn't well-formed. */
  readonly node: () => XmlElement | undefined;
}

export interface Template {
  readonly shapes: readonly TemplateShape[];
  /** The cost of the shapes on a slide, relative to simple shapes. */
  readonly weight: number;
  readonly footers: Readonly<Record<FooterType, FooterState>>;
  readonly placeholderTypes: ReadonlySet<string>;
  /** Whether the master's shapes are hidden, which only a layout can do. */
  readonly hidesMasterShapes: boolean;
}

const PLACEHOLDER_RE = /<p:ph[\s/>]/;
const SHAPE_OR_PARAGRAPH_RE = /<(?:p:sp|p:pic|p:cxnSp|p:grpSp|a:tc|a:p)[\s/>]/g;
const CHARACTERS_PER_SHAPE = 2000;

export function readTemplate(archive: PackageArchive, path: string | undefined): Template | undefined {
  return path === undefined ? undefined : archive.derive(path, parseTemplate);
}

function parseTemplate(xml: string): Template {
  const texts = shapeTexts(xml);
  return {
    shapes: texts.map(templateShape),
    weight: sumOf(texts.filter((text) => !PLACEHOLDER_RE.test(text)).map(shapeWeight)),
    footers: { ftr: hfState(xml, "ftr"), sldNum: hfState(xml, "sldNum"), dt: hfState(xml, "dt") },
    placeholderTypes: new Set(findElements(xml, "p:ph").flatMap((ph) => getAttr(xml, "type", ph.start) ?? [])),
    hidesMasterShapes: hidesMasterShapes(xml, "p:sldLayout"),
  };
}

/** The XML of the shapes. A damaged master or layout has none, but its slides can still be opened. */
function shapeTexts(xml: string): string[] {
  try {
    return scanSlide(xml).elements.map((span) => sliceSpan(xml, span));
  } catch {
    return [];
  }
}

function shapeWeight(xml: string): number {
  return (xml.match(SHAPE_OR_PARAGRAPH_RE)?.length ?? 0) + Math.floor(xml.length / CHARACTERS_PER_SHAPE);
}

function templateShape(xml: string): TemplateShape {
  let parsed: XmlElement | undefined;
  return {
    holdsPlaceholder: PLACEHOLDER_RE.test(xml),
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
