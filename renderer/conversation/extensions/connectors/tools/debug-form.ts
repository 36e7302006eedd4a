/** Builds a form for a tool's arguments from the schema that its server publishes. */
import {
  asObject,
  asObjects,
  asText,
  isJsonObject,
  type JsonObject,
  type JsonValue,
} from "../../../../../ai-core/index.ts";
import { isOneOf, orElse } from "../../../../../shared/index.ts";
import { t } from "./texts.ts";

const PLAIN_KINDS = ["string", "number", "integer", "boolean"] as const;
const NAMED_TYPES = [...PLAIN_KINDS, "array", "object", "null"] as const;

/** A field of the form. All inputs hold text: for "json" that is JSON, and for "enum" the JSON of the chosen value. */
export interface DebugFormField {
  readonly name: string;
  readonly kind: (typeof PLAIN_KINDS)[number] | "enum" | "json";
  readonly required: boolean;
  readonly schema: JsonObject;
  readonly typeLabel: string;
  readonly description: string;
  readonly initialValue: string;
  readonly enumValues?: readonly JsonValue[];
  readonly minLength?: number;
  /** A field for each type that the value can have. */
  readonly variants?: readonly DebugFormField[];
  readonly initialVariantIndex?: number;
}

export interface DebugForm {
  readonly mode: "fields" | "json";
  readonly fields: readonly DebugFormField[];
  readonly initialJson: string;
}

/**
 * Whether the form must be a single field for JSON. Such schemas say which properties belong together, which separate
 * fields can't show.
 */
function usesRawJsonMode(schema: JsonObject): boolean {
  return ["$ref", "allOf", "anyOf", "oneOf"].some((key) => key in schema);
}

export function buildDebugForm(schema: JsonObject): DebugForm {
  const required = Array.isArray(schema.required) ? schema.required : [];
  const isRequired = (name: string) => required.includes(name);
  const properties = Object.entries(asObject(schema.properties)).map(
    ([name, value]) => [name, asObject(value)] as const,
  );
  const isRaw = usesRawJsonMode(schema);
  if (properties.length === 0) {
    const takesMore = Boolean(schema.additionalProperties) || "patternProperties" in schema;
    return { mode: isRaw || takesMore ? "json" : "fields", fields: [], initialJson: "{}" };
  }
  if (isRaw) {
    const defaults = properties.flatMap(([name, { default: value }]) => (value === undefined ? [] : [[name, value]]));
    return { mode: "json", fields: [], initialJson: JSON.stringify(Object.fromEntries(defaults), undefined, 2) };
  }
  const inOrder = [
    ...properties.filter(([name]) => isRequired(name)),
    ...properties.filter(([name]) => !isRequired(name)),
  ];
  const fields = inOrder.map(([name, property]) => buildDebugField(name, property, isRequired(name)));
  return { mode: "fields", fields, initialJson: "{}" };
}

function kindOf({ type, enum: values }: JsonObject): DebugFormField["kind"] {
  if (Array.isArray(values) && values.length > 0) return "enum";
  return isOneOf(type, PLAIN_KINDS) ? type : "json";
}

function typeLabelOf(schema: JsonObject, kind: DebugFormField["kind"]): string {
  if (kind === "enum") return t.enum();
  return isOneOf(schema.type, NAMED_TYPES) ? t[schema.type]() : t.any();
}

function initialValueOf({ type, default: value }: JsonObject, kind: DebugFormField["kind"]): string {
  if (value === undefined) return type === "null" ? "null" : "";
  if (kind === "enum") return JSON.stringify(value);
  if (kind === "json") return JSON.stringify(value, undefined, 2);
  return typeof value === "object" ? "" : String(value);
}

function plainField(name: string, schema: JsonObject, required: boolean): DebugFormField {
  const kind = kindOf(schema);
  const { enum: enumValues, minLength } = schema;
  return {
    name,
    kind,
    required,
    schema,
    typeLabel: typeLabelOf(schema, kind),
    description: asText(schema.description).trim(),
    initialValue: initialValueOf(schema, kind),
    ...(Array.isArray(enumValues) && { enumValues }),
    ...(typeof minLength === "number" && { minLength }),
  };
}

function variantsOf(schema: JsonObject): JsonObject[] {
  if (Array.isArray(schema.type)) return schema.type.map((type) => ({ ...schema, type }));
  const { anyOf, oneOf, ...common } = schema;
  return asObjects(anyOf ?? oneOf).map((option) => ({ ...common, ...option }));
}

export function buildDebugField(name: string, schema: JsonObject, required: boolean): DebugFormField {
  const plain = plainField(name, schema, required);
  const schemas = variantsOf(schema);
  if (schemas.length === 0 || "allOf" in schema || "$ref" in schema || plain.kind === "enum") return plain;
  const variants = schemas.map((variant) => buildDebugField(name, variant, required));
  if (new Set(variants.map(({ typeLabel }) => typeLabel)).size < variants.length)
    return { ...plain, kind: "json", initialValue: initialValueOf(schema, "json") };
  const initialVariantIndex = firstShown(variants, schema.default);
  return { ...plain, ...variants[initialVariantIndex], variants, initialVariantIndex };
}

function firstShown(variants: readonly DebugFormField[], value: JsonValue | undefined): number {
  const wanted = Array.isArray(value) ? "array" : value === null ? undefined : typeof value;
  const fits = ({ schema: { type } }: DebugFormField) =>
    type === wanted || (type === "integer" && wanted === "number" && Number.isInteger(value));
  const index = variants.findIndex(
    (field) => fits(field) && !("error" in parseDebugFieldValue(field, field.initialValue)),
  );
  if (index >= 0) return index;
  return Math.max(
    0,
    variants.findIndex(({ schema }) => schema.type !== "null"),
  );
}

/** Without a value, the argument is left out. */
type ParsedValue = { readonly value?: JsonValue } | { readonly error: string };

export function parseDebugFieldValue(field: DebugFormField, text: string): ParsedValue {
  const { name, kind, required, minLength = 0 } = field;
  if (kind === "string" && text !== "")
    return [...text].length < minLength ? { error: t.tooShort({ count: minLength }) } : { value: text };
  if (text === "") return required ? { error: t.required({ name }) } : {};
  if (kind === "boolean") return { value: text === "true" };
  if (kind === "number" || kind === "integer") {
    const value = Number(text);
    // `Number` turns a text of spaces into 0.
    if (!Number.isFinite(value) || text.trim() === "") return { error: t.noNumber() };
    return kind === "integer" && !Number.isInteger(value) ? { error: t.noInteger() } : { value };
  }
  const value = parsedJson(text);
  if (value === undefined) return { error: t.noJson() };
  const error = kind === "enum" ? problemWithChoice(field, text) : problemWithJson(field, value);
  return error ? { error } : { value };
}

function parsedJson(text: string): JsonValue | undefined {
  return orElse<JsonValue | undefined>(() => JSON.parse(text), undefined);
}

function problemWithChoice({ enumValues = [] }: DebugFormField, text: string): string | undefined {
  return enumValues.some((value) => JSON.stringify(value) === text) ? undefined : t.noChoice();
}

function problemWithJson({ schema: { type, properties } }: DebugFormField, value: JsonValue): string | undefined {
  if (type === "array") return Array.isArray(value) ? undefined : t.noList();
  if (type === "object" || (type === undefined && properties)) return isJsonObject(value) ? undefined : t.noObject();
  return type === "null" && value !== null ? t.noNull() : undefined;
}

/** The errors are keyed by field, or by "$root" for the JSON as a whole. */
type DebugArguments =
  | { readonly arguments: JsonObject; readonly errors: Readonly<Record<string, never>> }
  | { readonly errors: Readonly<Record<string, string>> };

export function collectDebugArguments(
  { mode, fields, initialJson }: DebugForm,
  texts: Readonly<Record<string, string>>,
  json = initialJson,
): DebugArguments {
  if (mode === "json") {
    const value = parsedJson(json);
    if (value === undefined) return { errors: { $root: t.noJson() } };
    return isJsonObject(value) ? { arguments: value, errors: {} } : { errors: { $root: t.noObject() } };
  }
  const parsed = fields.map((field) => [field.name, parseDebugFieldValue(field, texts[field.name] ?? "")] as const);
  const errors = parsed.flatMap(([name, result]) => ("error" in result ? [[name, result.error]] : []));
  if (errors.length > 0) return { errors: Object.fromEntries(errors) };
  const values = parsed.flatMap(([name, result]) =>
    "value" in result && result.value !== undefined ? [[name, result.value]] : [],
  );
  return { arguments: Object.fromEntries(values), errors: {} };
}
