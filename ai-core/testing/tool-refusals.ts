/** Imitates the errors for schemas of tools. Providers refuse the whole request if they don't support one of them. */
import { asObject, asObjects, asText, isJsonObject, type JsonObject, type JsonValue } from "../index.ts";

interface OfferedTool {
  readonly name: string;
  readonly schema: JsonObject;
}

type ToolCheck = (tool: OfferedTool, index: number) => string | undefined;

interface Part {
  /** The keywords and field names from the root to this part. */
  readonly path: readonly string[];
  readonly schema: JsonValue;
}

const ALTERNATIVES = ["anyOf", "oneOf", "allOf"];
const LENGTHS = ["minLength", "maxLength", "minItems", "maxItems"];

/** The tools of a request. Each protocol stores them in another field. */
function offeredTools({ tools }: JsonObject): OfferedTool[] {
  const defined = asObjects(tools).flatMap((tool) => {
    if (tool.functionDeclarations) return asObjects(tool.functionDeclarations);
    return tool.function ? [asObject(tool.function)] : [tool];
  });
  return defined.map(({ name, parameters, input_schema, parametersJsonSchema }) => ({
    name: asText(name),
    schema: asObject(parameters ?? input_schema ?? parametersJsonSchema),
  }));
}

/** The parts of a schema, including values that aren't valid schemas. */
function partsOf(schema: JsonValue, path: readonly string[] = []): Part[] {
  if (!isJsonObject(schema)) return [{ path, schema }];
  const { properties, items } = schema;
  const inner: [path: string[], schema: JsonValue][] = [
    ...Object.entries(asObject(properties)).map(([name, field]): [string[], JsonValue] => [
      ["properties", name],
      field,
    ]),
    ...(items === undefined ? [] : [[["items"], items] satisfies [string[], JsonValue]]),
    ...ALTERNATIVES.flatMap((word) =>
      asObjects(schema[word]).map((option, index): [string[], JsonValue] => [[word, `${index}`], option]),
    ),
  ];
  return [{ path, schema }, ...inner.flatMap(([step, part]) => partsOf(part, [...path, ...step]))];
}

function firstFault(schema: JsonObject, find: (part: JsonObject, isObject: boolean) => string | false | undefined) {
  for (const { path, schema: part } of partsOf(schema)) {
    const fault = find(asObject(part), isJsonObject(part));
    if (fault) return { path, fault };
  }
  return undefined;
}

const moonshotFlavored =
  (saysWhatIsRequired: boolean): ToolCheck =>
  ({ schema }) => {
    if (schema.type !== "object") return 'tools.function.parameters.type is required and must be "object"';
    const found = firstFault(schema, ({ type, anyOf, required }, isObject) => {
      if (!isObject) return "property schema must be an object";
      if (anyOf && type) return "when using anyOf, type should be defined in anyOf items instead of the parent schema";
      if (!anyOf && !type) return "type is not defined";
      return saysWhatIsRequired && type === "object" && !Array.isArray(required) && "required must be an array";
    });
    return (
      found &&
      `Invalid request: tools.function.parameters is not a valid moonshot flavored json schema, details: <At path '${found.path.join(".") || "root"}': ${found.fault}>`
    );
  };

const openAi: ToolCheck = ({ name, schema }) => {
  const isPlainObject = schema.type === "object" && ![...ALTERNATIVES, "enum", "not"].some((word) => word in schema);
  if (!isPlainObject) {
    return `Invalid schema for function '${name}': schema must have type 'object' and not have 'oneOf'/'anyOf'/'allOf'/'enum'/'not' at the top level.`;
  }
  if (!schema.properties)
    return `Invalid schema for function '${name}': In context=(), object schema missing properties.`;
  const found = firstFault(schema, ({ type, items, oneOf }) => {
    if (oneOf) return "'oneOf' is not permitted.";
    return type === "array" && !items && "array schema missing items.";
  });
  const context = found?.path.map((step) => `'${step}'`).join(", ");
  return found && `Invalid schema for function '${name}': In context=(${context}), ${found.fault}`;
};

const anthropic: ToolCheck = ({ schema }, index) => {
  const where = `tools.${index}.custom.input_schema`;
  if (ALTERNATIVES.some((word) => word in schema))
    return `${where}: input_schema does not support oneOf, allOf, or anyOf at the top level`;
  return Object.keys(asObject(schema.properties)).every((name) => /^[\w.-]{1,64}$/.test(name))
    ? undefined
    : `${where}.properties: Property keys should match pattern '^[a-zA-Z0-9_.-]{1,64}$'`;
};

const xai: ToolCheck = ({ schema }) =>
  firstFault(schema, (part) => LENGTHS.some((word) => word in part) && "unsupported") &&
  "Invalid arguments passed to the model.";

const CHECKS: Readonly<Record<string, readonly ToolCheck[]>> = {
  "api.moonshot.cn": [moonshotFlavored(true)],
  "api.openai.com": [openAi],
  "api.anthropic.com": [anthropic],
  "api.x.ai": [xai],
};
/**
 * The rules for unknown hosts, which may have any model. They are strict, so that tests check all schemas of the
 * program.
 */
const ANYWHERE = [moonshotFlavored(false), openAi, anthropic];

export function toolRefusal(body: JsonObject, host: string): string | undefined {
  for (const [index, tool] of offeredTools(body).entries()) {
    for (const check of CHECKS[host] ?? ANYWHERE) {
      const refusal = check(tool, index);
      if (refusal) return refusal;
    }
  }
  return undefined;
}
