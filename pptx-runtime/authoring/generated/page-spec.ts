/**
 * Reads one slide from a model's answer. The JSON may be anywhere in the answer. Invalid elements are dropped with a
 * warning.
 */
import { compact, errorMessage, isOneOf } from "../../../shared/index.ts";
import type { ParagraphModel, TextAnchor } from "../../file/index.ts";
import type { PxRect } from "../../render/index.ts";
import { colorValue, fieldsOf, numberValue, numberWithin, paragraphsValue } from "./page-fields.ts";

export const CANVAS_WIDTH = 1280;
export const CANVAS_HEIGHT = 720;

interface PageLimits {
  readonly elements: number;
  readonly images: number;
  /** The prefix that the addresses of images must have. */
  readonly imageScheme: string;
}
const OF_MODELS: PageLimits = { elements: 48, images: 8, imageScheme: "https://" };
/**
 * The limits for a page measured in a browser. Such a page has an element for each box and text, and contains the data
 * of its pictures.
 */
const OF_PAGES: PageLimits = { elements: 1000, images: 100, imageScheme: "data:image/" };

const LINES = ["line", "lineArrow"];
// biome-ignore format: a table of words
const SHAPES = [
  "rect", "roundRect", "ellipse", "triangle", "rightArrow", "leftArrow", "upArrow", "downArrow", "chevron", "diamond",
  "parallelogram", "trapezoid", "hexagon", "pentagon", "pie", "donut", "star5", "heart", "cloud", ...LINES,
];

interface ImageSpec extends PxRect {
  readonly type: "image";
  readonly url: string;
}

/** A text box is one without a shape, fill or outline. */
export interface ShapeSpec extends PxRect {
  readonly type: "text" | "shape";
  readonly shape?: string;
  /** The corner radius of a "roundRect", in pixels. */
  readonly radius?: number;
  readonly fill?: string;
  readonly stroke?: { readonly color: string; readonly widthPt: number };
  readonly paragraphs?: ParagraphModel[];
  readonly valign?: TextAnchor;
}

/** A page in pixels of the canvas, with its elements in painting order. */
export interface GeneratedPageSpec {
  readonly elements: (ImageSpec | ShapeSpec)[];
  readonly background?: string;
}

export interface PageFailure {
  readonly ok: false;
  readonly error: string;
}

type ParsedPageSpec =
  { readonly ok: true; readonly spec: GeneratedPageSpec; readonly warnings: string[] } | PageFailure;

/** The reason why an element is dropped. */
type Drop = string;

/** Reads a model's answer. It never throws. */
export function parseGeneratedPageSpec(raw: unknown): ParsedPageSpec {
  const text = typeof raw === "string" ? raw : "";
  const [start, end] = [text.indexOf("{"), text.lastIndexOf("}")];
  if (start < 0 || end < start) return { ok: false, error: "no JSON object found in the output" };
  let root: unknown;
  try {
    root = JSON.parse(text.slice(start, end + 1));
  } catch (error) {
    return { ok: false, error: `invalid JSON: ${errorMessage(error)}` };
  }
  return readPage(fieldsOf(root), OF_MODELS);
}

/** Reads a page measured in a browser. It never throws either. */
export function readMeasuredPage(page: unknown): ParsedPageSpec {
  return readPage(fieldsOf(page), OF_PAGES);
}

function readPage({ elements: described, background }: Record<string, unknown>, limits: PageLimits): ParsedPageSpec {
  if (!Array.isArray(described) || described.length === 0)
    return { ok: false, error: 'the "elements" array is missing or empty' };
  const elements: GeneratedPageSpec["elements"] = [];
  const warnings: string[] = [];
  for (const [index, value] of described.entries()) {
    if (elements.length === limits.elements) {
      warnings.push(`element cap ${limits.elements} reached; the rest were dropped`);
      break;
    }
    const imageCount = elements.filter(({ type }) => type === "image").length;
    const element = readElement(fieldsOf(value), imageCount < limits.images ? limits.imageScheme : undefined);
    if (typeof element === "string") warnings.push(`element ${index}: ${element}, dropped`);
    else elements.push(element);
  }
  if (elements.length === 0) return { ok: false, error: `no valid elements (${warnings.join("; ")})` };
  return { ok: true, spec: compact({ elements, background: colorValue(background) }), warnings };
}

/** Reads one element. Without an `imageScheme`, the page has no room for further images. */
function readElement(fields: Record<string, unknown>, imageScheme: string | undefined): ImageSpec | ShapeSpec | Drop {
  const box = readBox(fields);
  if (typeof box === "string") return box;
  const { type } = fields;
  if (type === "image") {
    const url = typeof fields.url === "string" ? fields.url.trim() : "";
    return imageScheme && url.startsWith(imageScheme) ? { type, url, ...box } : "image URL or image count is invalid";
  }
  const paragraphs = paragraphsValue(fields.paragraphs);
  const valign = isOneOf(fields.valign, ["top", "middle", "bottom"]) ? fields.valign : undefined;
  if (type === "text") return paragraphs ? compact({ type, ...box, paragraphs, valign }) : "text element has no text";
  if (type !== "shape") return "unknown type";
  const shape = isOneOf(fields.shape, SHAPES) ? fields.shape : "rect";
  const [fill, stroke] = [colorValue(fields.fill), readStroke(fieldsOf(fields.stroke))];
  if (!fill && !stroke && !LINES.includes(shape)) return "shape has no appearance";
  // Other shapes use the same guide for something else.
  const radius = shape === "roundRect" ? numberWithin(fields.radius, 0, CANVAS_HEIGHT) : undefined;
  return compact({ type, shape, ...box, radius, fill, stroke, paragraphs, valign });
}

/**
 * Reads a box, cut off at the canvas. A shape may be as thin as a line, since rules are often described as boxes
 * without a height.
 */
function readBox(fields: Record<string, unknown>): PxRect | Drop {
  const [x, y, w, h] = [fields.x, fields.y, fields.w, fields.h].map(numberValue);
  if (x === undefined || y === undefined || w === undefined || h === undefined) return "missing/non-numeric x/y/w/h";
  if (x >= CANVAS_WIDTH || y >= CANVAS_HEIGHT || x + w <= 0 || y + h <= 0) return "outside the canvas";
  const cut = (start: number, length: number, extent: number) => {
    const from = Math.min(Math.max(0, start), extent - 1);
    return [from, Math.min(length - Math.abs(from - start), extent - from)] as const;
  };
  const [[left, width], [top, height]] = [cut(x, w, CANVAS_WIDTH), cut(y, h, CANVAS_HEIGHT)];
  const isEmpty = fields.type === "shape" ? Math.max(width, height) < 1 : Math.min(width, height) < 1;
  if (isEmpty) return "empty after clamping";
  const thinnest = isOneOf(fields.shape, LINES) ? 0 : 1;
  return { x: left, y: top, w: Math.max(width, thinnest), h: Math.max(height, thinnest) };
}

/** Removes the transparency, which new outlines don't support. */
function readStroke(stroke: Record<string, unknown>): ShapeSpec["stroke"] {
  const color = colorValue(stroke.color)?.slice(0, 7);
  return color ? { color, widthPt: numberWithin(stroke.widthPt, 0.25, 24) ?? 1 } : undefined;
}
