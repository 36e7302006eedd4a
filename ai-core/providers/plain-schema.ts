/**
 * Converts the schemas of tools to the simple form that every provider supports. A provider may refuse a whole
 * conversation for one schema with a reference, a list without its items or a choice without its type.
 */
import type { JsonObject, JsonValue } from "../messages.ts";
import { asObject, asObjects, isJsonObject } from "./foreign-json.ts";

const LIMITS = ["pattern", "minimum", "maximum", "minLength", "maxLength", "minItems", "maxItems"];
const SIMPLE = ["string", "number", "boolean", "object"].map((type) => ({ type }));
/** A schema for any value. Some providers refuse an empty one. */
export const ANYTHING = { anyOf: [...SIMPLE, { type: "array", items: { anyOf: SIMPLE } }] };

/** The maximum size of a schema. Repeated references could make it huge. */
const MAX_PARTS = 2000;

interface Place {
  readonly root: JsonObject;
  /** The references that have led to this part. */
  readonly within: readonly string[];
  readonly budget: { left: number };
}

/** Converts the schema of an object, whose arguments are in `properties`. */
export function plainSchema(schema: JsonObject): JsonObject {
  const { whole, inside } = resolved(schema, { root: schema, within: [], budget: { left: MAX_PARTS } });
  return { properties: {}, ...plainObject(whole, inside) };
}

/**
 * Restrictions of some providers in addition to the simple form. "unbounded" allows no limits for texts and lists.
 * "explicit" needs a list of required fields for each object, and doesn't allow null.
 */
export type SchemaReading = "unbounded" | "explicit";

const OF_LENGTH = ["pattern", "minLength", "maxLength", "minItems", "maxItems"];

export function schemaFor(reading: SchemaReading | undefined, schema: JsonObject): JsonObject {
  const plain = plainSchema(schema);
  if (reading === "unbounded") return changedThroughout(plain, unbounded);
  return reading === "explicit" ? changedThroughout(plain, explicit) : plain;
}

function unbounded(part: JsonObject): JsonObject {
  return Object.fromEntries(Object.entries(part).filter(([word]) => !OF_LENGTH.includes(word)));
}

function explicit({ anyOf, enum: choices, ...part }: JsonObject): JsonObject {
  const options = asObjects(anyOf).filter(({ type }) => type !== "null");
  const named = Array.isArray(choices) ? choices.filter((choice) => choice !== "") : [];
  return {
    ...(part.type === "object" && { required: [] }),
    ...(options.length === 1 ? options[0] : options.length > 1 && { anyOf: options }),
    ...part,
    ...(named.length > 0 && { enum: named }),
  };
}

/** Changes all parts of a schema, the innermost first. */
function changedThroughout(part: JsonObject, change: (part: JsonObject) => JsonObject): JsonObject {
  return change(changedInside(part, (inner) => changedThroughout(inner, change)));
}

/** Changes the inner parts. Property names must be handled separately, since they can be the same as keywords. */
function changedInside(part: JsonObject, change: (inner: JsonObject) => JsonObject): JsonObject {
  const inner = (value: JsonValue) => change(asObject(value));
  const { properties, items, additionalProperties, anyOf } = part;
  return {
    ...part,
    ...(properties && {
      properties: Object.fromEntries(Object.entries(asObject(properties)).map(([name, value]) => [name, inner(value)])),
    }),
    ...(items && { items: inner(items) }),
    ...(additionalProperties && { additionalProperties: inner(additionalProperties) }),
    ...(anyOf && { anyOf: asObjects(anyOf).map(inner) }),
  };
}

function partsIn({ properties, items, additionalProperties, anyOf }: JsonObject): JsonObject[] {
  return [...Object.values(asObject(properties)), items, additionalProperties, ...asObjects(anyOf)].filter(
    isJsonObject,
  );
}

export function depthOf(schema: JsonObject): number {
  return 1 + Math.max(0, ...partsIn(schema).map(depthOf));
}

/** Removes the fields of objects that are nested too deeply. */
export function withMaxDepth(depth: number, part: JsonObject): JsonObject {
  const fits = (field: JsonObject) => depthToObjects(field) < depth;
  const isWhole = part.type !== "object" || partsIn(part).every(fits);
  return changedInside(isWhole ? part : withFields(part, fits), (inner) => withMaxDepth(depth - 1, inner));
}

function withFields(part: JsonObject, isWanted: (field: JsonObject) => boolean): JsonObject {
  const { properties, additionalProperties: others, required, ...bare } = part;
  const fields = Object.fromEntries(
    Object.entries(asObject(properties)).filter(([, field]) => isWanted(asObject(field))),
  );
  return {
    ...bare,
    ...(Object.keys(fields).length > 0 && { properties: fields }),
    ...(isJsonObject(others) && isWanted(others) && { additionalProperties: others }),
    ...(required && { required: [required].flat().filter((name) => Object.hasOwn(fields, String(name))) }),
  };
}

function depthToObjects(part: JsonObject): number {
  return part.type === "object" ? 1 : 1 + Math.max(0, ...partsIn(part).map(depthToObjects));
}

function plain(value: JsonValue | undefined, place: Place): JsonObject {
  if (!isJsonObject(value) || place.budget.left-- <= 0) return ANYTHING;
  const { whole, inside } = resolved(value, place);
  if (whole.properties || whole.type === "object") return plainObject(whole, inside);

  const words = wordsOf(whole);
  const { anyOf, oneOf, enum: choices, const: only, type, description: _, default: __, ...rest } = whole;
  const options = alternativesOf(whole);
  if (options.length > 0) {
    // Keywords next to alternatives apply to each of them.
    const common = { ...rest, ...(type && { type }), ...(choices && { enum: choices }) };
    return { ...words, anyOf: options.map((option) => plain({ ...common, ...option }, inside)) };
  }
  const values = only === undefined ? choices : [only];
  if (Array.isArray(values) && values.length > 0) return { ...words, ...choiceOf(values) };
  const types = [type].flat().filter(Boolean);
  if (types.length > 1) return { ...words, anyOf: types.map((one = "") => plain({ ...rest, type: one }, inside)) };
  const named = types[0] ?? (whole.items && "array");
  if (!named) return { ...ANYTHING, ...words };
  if (named === "null") return { type: named };
  const limits = Object.fromEntries(Object.entries(whole).filter(([name]) => LIMITS.includes(name)));
  return { ...words, type: named, ...limits, ...(named === "array" && { items: plain(itemOf(whole), inside) }) };
}

/**
 * An object without alternatives. It allows the fields of all of them, and the tool's server checks which can be
 * combined.
 */
function plainObject(schema: JsonObject, place: Place): JsonObject {
  const parts = [...alternativesOf(schema).map((option) => resolved(option, place).whole), schema];
  const fields = Object.entries(joined(parts.map((part) => asObject(part.properties))));
  const properties = Object.fromEntries(fields.map(([name, value]) => [name, plain(value, place)]));
  const required = [schema.required]
    .flat()
    .filter((name) => typeof name === "string" && Object.hasOwn(properties, name));
  const { additionalProperties: others } = schema;
  return {
    ...wordsOf(schema),
    type: "object",
    // An empty list of properties would mean an object without any fields.
    ...(fields.length > 0 && { properties }),
    ...(required.length > 0 && { required: required.map(String) }),
    ...(isJsonObject(others) && { additionalProperties: plain(others, place) }),
  };
}

/** Resolves a reference within the schema, and merges all parts of `allOf`. */
function resolved({ $ref, allOf, ...own }: JsonObject, place: Place): { whole: JsonObject; inside: Place } {
  const parts = asObjects(allOf);
  let inside = place;
  if (typeof $ref === "string") {
    // A recursive type, such as a folder in a folder, is only described once.
    if (place.within.includes($ref)) return { whole: { type: "object", ...own }, inside };
    inside = { ...place, within: [...place.within, $ref] };
    parts.push(referredTo($ref, place.root));
  }
  const wholes = [...parts.map((part) => resolved(part, inside).whole), own];
  const properties = joined(wholes.map((whole) => asObject(whole.properties)));
  const required = wholes.flatMap((whole) => whole.required ?? []);
  return {
    inside,
    whole: {
      ...joined(wholes),
      ...(Object.keys(properties).length > 0 && { properties }),
      ...(required.length > 0 && { required }),
    },
  };
}

function referredTo(reference: string, root: JsonObject): JsonObject {
  const steps = reference.replace(/^#\/?/, "").split("/").filter(Boolean);
  const names = steps.map((step) => step.replaceAll("~1", "/").replaceAll("~0", "~"));
  return asObject(names.reduce<JsonValue | undefined>((at, name) => asObject(at)[name], root));
}

function alternativesOf({ anyOf, oneOf }: JsonObject): JsonObject[] {
  return [...asObjects(anyOf), ...asObjects(oneOf)];
}

/** Different types for the items of a tuple are combined. */
function itemOf({ items, prefixItems }: JsonObject): JsonValue | undefined {
  const row = Array.isArray(items) ? items : asObjects(prefixItems);
  return row.length > 0 ? { anyOf: row } : items;
}

function wordsOf({ description, default: value }: JsonObject): JsonObject {
  return {
    ...(typeof description === "string" && { description }),
    ...(value !== undefined && value !== null && { default: value }),
  };
}

/** A choice has a single type, so its values are grouped by their types. */
function choiceOf(values: readonly JsonValue[]): JsonObject {
  const types = ["string", "number", "boolean"];
  const options = types.flatMap((type): JsonObject[] => {
    const choices = values.filter((value) => typeof value === type);
    return choices.length > 0 ? [{ type, enum: choices }] : [];
  });
  if (values.includes(null)) options.push({ type: "null" });
  return options.length > 1 ? { anyOf: options } : (options[0] ?? ANYTHING);
}

function joined(objects: readonly JsonObject[]): JsonObject {
  return Object.assign({}, ...objects);
}
