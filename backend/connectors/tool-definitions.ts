/**
 * Shortens the definitions of connectors' tools for the model. Servers write as much as they like, and all of it takes
 * room in each request.
 */
import {
  type AgentToolDef,
  ANYTHING,
  asObject,
  type JsonObject,
  type JsonValue,
  plainSchema,
} from "../../ai-core/index.ts";
import type { ConnectorTool } from "../../shared/conversation/index.ts";

const MAX_DESCRIPTION_LENGTH = 1200;
const MAX_SCHEMA_LENGTH = 8000;

interface Definition {
  readonly definition: AgentToolDef;
  /** The arguments as the tool's server names them. */
  readonly restored: (input: JsonObject) => JsonObject;
}

/**
 * A tool's definition in a form that all providers accept. They refuse a whole request for a single tool with an
 * unusual schema.
 */
export function definitionOf(name: string, tool: ConnectorTool): Definition {
  const { schema, ownNames } = withPlainNames(plainSchema(tool.inputSchema));
  const meanings = Array.from(ownNames, ([plain, own]) => `${plain} is ${own}.`);
  return {
    definition: {
      name,
      description: [shortenedTo(tool.description, MAX_DESCRIPTION_LENGTH) || tool.name, ...meanings].join("\n"),
      inputSchema: briefly(schema),
    },
    restored: (input) =>
      Object.fromEntries(Object.entries(input).map(([name, value]) => [ownNames.get(name) ?? name, value])),
  };
}

const PLAIN_NAME = /^[\w.-]{1,64}$/;

/** Replaces the names of arguments that not all providers accept, such as Chinese ones. */
function withPlainNames(schema: JsonObject): { schema: JsonObject; ownNames: ReadonlyMap<string, string> } {
  const ownNames = new Map<string, string>();
  const plainNames = new Map<string, string>();
  const properties = Object.entries(asObject(schema.properties)).map(([own, value], at): [string, JsonValue] => {
    if (PLAIN_NAME.test(own)) return [own, value];
    const plain = `argument_${at + 1}`;
    ownNames.set(plain, own);
    plainNames.set(own, plain);
    return [plain, value];
  });
  const required = Array.isArray(schema.required) && {
    required: schema.required.map((name) => plainNames.get(String(name)) ?? name),
  };
  return { schema: { ...schema, properties: Object.fromEntries(properties), ...required }, ownNames };
}

export function shortenedTo(text: string, length: number): string {
  const trimmed = text.trim();
  return trimmed.length > length ? `${trimmed.slice(0, length).replace(/[\uD800-\uDBFF]$/, "")}…` : trimmed;
}

function briefly(schema: JsonObject): JsonObject {
  if (JSON.stringify(schema).length <= MAX_SCHEMA_LENGTH) return schema;
  const bare = asObject(withoutWords(schema));
  if (JSON.stringify(bare).length <= MAX_SCHEMA_LENGTH) return bare;
  const names = Object.keys(asObject(schema.properties)).map((name): [string, JsonObject] => [name, ANYTHING]);
  const required = Array.isArray(schema.required) ? schema.required : [];
  return { type: "object", properties: Object.fromEntries(names), required };
}

/** Removes the descriptions from a schema, but not properties with a name like "title". */
function withoutWords(schema: JsonValue): JsonValue {
  if (Array.isArray(schema)) return schema.map(withoutWords);
  if (typeof schema !== "object" || schema === null) return schema;
  const kept = Object.entries(schema).filter(([key]) => !["description", "title", "examples"].includes(key));
  return Object.fromEntries(
    kept.map(([key, value]) => [
      key,
      key === "properties"
        ? Object.fromEntries(Object.entries(asObject(value)).map(([name, inner]) => [name, withoutWords(inner)]))
        : withoutWords(value),
    ]),
  );
}
