/** Checks the request for a template family, which comes from an agent. */
import { SCHEME_COLOR_NAMES } from "../../../../ooxml/drawing/portable.ts";
import { isOneOf, isRecord } from "../../../../shared/index.ts";
import type { EmuRect, ParagraphModel } from "../../model/index.ts";
import { customGeometryXml, type NewElementSpec } from "../../patch/index.ts";
import type { ThemeSpec } from "./theme-parts.ts";

export interface TemplateFamilySpec {
  /** The master's name. */
  readonly name: string;
  /** The theme, whose colours begin with "#". */
  readonly theme: ThemeSpec;
  /** Decorations on the master. */
  readonly elements?: readonly NewElementSpec[];
  readonly layouts: readonly TemplateLayoutSpec[];
}

export interface TemplateLayoutSpec {
  readonly name: string;
  /** Decorations that are behind the placeholders. */
  readonly elements?: readonly NewElementSpec[];
  readonly slots: readonly TemplateSlotSpec[];
}

export interface TemplateSlotSpec {
  readonly name: string;
  /** The placeholder's type: one of `TEMPLATE_SLOT_TYPES`. */
  readonly type: string;
  /** The placeholder's index in decimal digits. It must be unique within the layout. */
  readonly idx: string;
  readonly offset: EmuRect;
  /** The prompt text. */
  readonly paragraphs?: ParagraphModel[];
}

export const TEMPLATE_SLOT_TYPES = [
  "title",
  "ctrTitle",
  "body",
  "subTitle",
  "obj",
  "pic",
  "chart",
  "tbl",
  "ftr",
  "sldNum",
  "dt",
] as const;

const MAX_NAME_LENGTH = 256;
const MAX_LAYOUTS = 100;
const MAX_SLOTS = 100;
const MAX_ELEMENTS = 500;
const MAX_IDX = 0xffffffff;

/** Checks the request. Throws on the first error, with a message for the agent. */
export function validateTemplateFamily(family: unknown): asserts family is TemplateFamilySpec {
  const { name, theme, elements, layouts } = fieldsOf(family);
  const { name: themeName, colors } = fieldsOf(theme);
  check(
    isName(name) && isName(themeName) && isRecord(colors) && isList(layouts, MAX_LAYOUTS) && layouts.length > 0,
    "A template family requires name, theme and 1–100 layouts",
  );
  for (const [key, color] of Object.entries(colors)) {
    check(
      isOneOf(key, SCHEME_COLOR_NAMES) && matches(color, /^#[0-9a-f]{6}$/i),
      "Theme colors require native scheme keys and #RRGGBB values",
    );
  }
  validateElements(elements);
  for (const layout of layouts) validateLayout(layout);
}

function validateElements(elements: unknown = []): void {
  check(isList(elements, MAX_ELEMENTS), "Template elements must be a bounded array");
  for (const { kind, offset, customGeometry } of elements.map(fieldsOf)) {
    check(
      matches(kind, /^[A-Za-z0-9]{1,80}$/) && isFrame(offset),
      "Template elements need a native kind and finite positive offset",
    );
    if (customGeometry) customGeometryXml(customGeometry);
    else check(kind !== "freeform", "A freeform requires customGeometry");
  }
}

function validateLayout(layout: unknown): void {
  const { name, elements, slots } = fieldsOf(layout);
  check(isName(name) && isList(slots, MAX_SLOTS), "A layout requires name and a bounded slot array");
  validateElements(elements);
  const used = new Set<number>();
  for (const slot of slots.map(fieldsOf)) {
    const idx = Number(slot.idx);
    check(
      isName(slot.name) &&
        isOneOf(slot.type, TEMPLATE_SLOT_TYPES) &&
        matches(slot.idx, /^\d{1,10}$/) &&
        idx <= MAX_IDX &&
        !used.has(idx) &&
        isFrame(slot.offset),
      "Slots require a native type, unique uint idx and finite positive offset",
    );
    used.add(idx);
  }
}

function check(holds: boolean, message: string): asserts holds {
  if (!holds) throw new Error(message);
}

/** The fields of a value. Empty if it isn't a record. */
function fieldsOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

function isName(value: unknown): boolean {
  return typeof value === "string" && value.length > 0 && value.length <= MAX_NAME_LENGTH;
}

function isList(value: unknown, maxLength: number): value is unknown[] {
  return Array.isArray(value) && value.length <= maxLength;
}

function matches(value: unknown, pattern: RegExp): boolean {
  return typeof value === "string" && pattern.test(value);
}

function isFrame(value: unknown): boolean {
  const { x, y, cx, cy } = fieldsOf(value);
  return [x, y, cx, cy].every(Number.isFinite) && Number(cx) > 0 && Number(cy) > 0;
}
