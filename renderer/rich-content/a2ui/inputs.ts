/** The current values of a surface's inputs. */
import { RE2JS } from "re2js";
import { clamp, isRecord } from "../../../shared/index.ts";
import { collapseToSingleText } from "./data-model.ts";
import { type MomentParts, readMoment, readTypedMoment } from "./moments.ts";
import { type RenderNode, readBound, readText } from "./nodes.ts";
import type { Surface } from "./processor.ts";

const numberOr = (value: unknown, fallback: number) =>
  Number.isFinite(Number(value ?? Number.NaN)) ? Number(value) : fallback;

export function sliderRange({ properties }: RenderNode) {
  const min = numberOr(properties.minValue, 0);
  const stated = numberOr(properties.maxValue, 100);
  const max = stated > min ? stated : min + 100;
  return { min, max, step: numberOr(properties.step, 0) > 0 ? Number(properties.step) : max - min <= 1 ? 0.01 : 1 };
}

export function optionsOf(surface: Surface, { properties }: RenderNode): { value: string; label: string }[] {
  return (Array.isArray(properties.options) ? properties.options : []).map((option: unknown) => {
    const value = readText(surface, isRecord(option) ? (option.value ?? option.label) : option);
    return { value, label: (isRecord(option) && readText(surface, option.label)) || value };
  });
}

interface Input<Value> {
  /** The name of the bound property. */
  readonly property: string;
  readonly read: (stored: unknown, node: RenderNode) => Value;
}

const text = (stored: unknown) => collapseToSingleText(stored) ?? "";

export const INPUTS = {
  TextField: { property: "text", read: text },
  DateTimeInput: { property: "value", read: text },
  CheckBox: { property: "value", read: (stored: unknown) => stored === true || stored === "true" },
  Slider: {
    property: "value",
    read(stored: unknown, node: RenderNode) {
      const { min, max } = sliderRange(node);
      return clamp(numberOr(stored, min), min, max);
    },
  },
  MultipleChoice: {
    property: "selections",
    read: (stored: unknown) =>
      (stored instanceof Map ? [...stored.values()] : [stored].flat()).map(text).filter(Boolean),
  },
} satisfies Record<string, Input<unknown>>;
export type { Input };

export function inputOf({ type }: RenderNode): Input<unknown> | undefined {
  return new Map<string, Input<unknown>>(Object.entries(INPUTS)).get(type);
}

/**
 * The pattern comes from the agent, so it is run by an engine that works in linear time. An invalid pattern is ignored.
 */
function isValidText({ properties: { validationRegexp } }: RenderNode, value: string): boolean {
  try {
    return typeof validationRegexp !== "string" || !value || RE2JS.compile(validationRegexp).matcher(value).find();
  } catch {
    return true;
  }
}

export function momentPartsOf({ properties: { enableDate, enableTime } }: RenderNode): MomentParts {
  const time = enableTime === true;
  return { time, date: !time || enableDate !== false };
}

/** Parses a time that the agent or the person has written. */
export function momentOf(node: RenderNode, value: string): Date | undefined {
  return readMoment(value) ?? readTypedMoment(value, momentPartsOf(node));
}

/** An empty field is valid, since components can't be marked as required. */
export function isValidValue(node: RenderNode, value: unknown): boolean {
  if (typeof value !== "string" || value === "") return true;
  if (node.type === "TextField") return isValidText(node, value);
  return node.type !== "DateTimeInput" || momentOf(node, value) !== undefined;
}

export function shownValue<Value>(surface: Surface, node: RenderNode, { property, read }: Input<Value>): Value {
  const { unbound } = surface;
  return read(unbound.has(node.id) ? unbound.get(node.id) : readBound(surface, node.properties[property]), node);
}
