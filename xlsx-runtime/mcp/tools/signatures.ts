/**
 * Describes operations in a short notation that models understand well. Their complete schemas would fill the context
 * of a small model.
 */
import { z } from "zod";
import { isRecord } from "../../../shared/index.ts";
import { WORKBOOK_OPERATION_GROUPS } from "../../../shared/workbook/index.ts";

export type OperationGroup = keyof typeof WORKBOOK_OPERATION_GROUPS;

type Schema = Readonly<Record<string, unknown>>;

const isSchema = (value: unknown): value is Schema => isRecord(value);
const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** One line for each operation. `notes` adds the descriptions of the fields. */
export function operationLines(group: OperationGroup, notes = false): string[] {
  return WORKBOOK_OPERATION_GROUPS[group].map((operation) => {
    const schema: unknown = z.toJSONSchema(operation, { io: "input", unrepresentable: "any" });
    if (!isSchema(schema) || !isSchema(schema.properties)) throw new Error("An operation is a record");
    const { op, ...fields } = schema.properties;
    const name = isSchema(op) ? String(op.const) : "";
    return `${name} ${recordText({ ...schema, properties: fields }, notes)}${notes ? noteOf(schema) : ""}`;
  });
}

const noteOf = ({ description }: Schema) => (typeof description === "string" ? ` /* ${description} */` : "");

function recordText({ properties, required }: Schema, notes: boolean): string {
  const fields = Object.entries(isSchema(properties) ? properties : {}).map(([name, field]) => {
    if (!isSchema(field)) return name;
    const type = typeText(field, notes);
    const key = listOf(required).includes(name) ? name : `${name}?`;
    // The types of fields are left out if they are texts.
    return `${type === "string" ? key : `${key}: ${type}`}${notes ? noteOf(field) : ""}`;
  });
  return `{${fields.join(", ")}}`;
}

const isUnion = ({ anyOf, oneOf, enum: options, type }: Schema) =>
  [anyOf, oneOf, options, type].some((several) => listOf(several).length > 1);

function typeText(schema: Schema, notes: boolean): string {
  const union = [...listOf(schema.anyOf), ...listOf(schema.oneOf)].filter(isSchema);
  if (union.length > 0) return union.map((one) => typeText(one, notes)).join(" | ");
  if (schema.const !== undefined) return JSON.stringify(schema.const);
  if (schema.enum)
    return listOf(schema.enum)
      .map((value) => JSON.stringify(value))
      .join(" | ");
  if (schema.type === "array" && isSchema(schema.items)) {
    const item = typeText(schema.items, notes);
    return isUnion(schema.items) ? `(${item})[]` : `${item}[]`;
  }
  if (schema.type === "object" && isSchema(schema.properties)) return recordText(schema, notes);
  if (schema.type === "object" && isSchema(schema.additionalProperties))
    return `{[key]: ${typeText(schema.additionalProperties, notes)}}`;
  const type = Array.isArray(schema.type) ? schema.type.join(" | ") : String(schema.type ?? "any");
  return type.replace("integer", "number");
}
