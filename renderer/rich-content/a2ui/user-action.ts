import { isRecord, shortened } from "../../../shared/index.ts";
import { toJson } from "./data-model.ts";
import { inputOf, isValidValue, optionsOf, shownValue } from "./inputs.ts";
import { pathOf, type RenderNode, readBound, readText, type Tree } from "./nodes.ts";
import type { Surface } from "./processor.ts";

interface UserAction {
  readonly name: string;
  readonly sourceComponentId: string;
  readonly surfaceId: string;
  readonly context: Readonly<Record<string, unknown>>;
}

const SUMMARY_VALUE_MAX_LENGTH = 200;
const SUMMARY_MAX_LINES = 40;

/** The inputs that are bound to the path or to a place below it. */
function inputsAt({ nodes }: Tree, path: string) {
  return nodes.flatMap((node) => {
    const input = inputOf(node);
    const inputPath = input && pathOf(node.properties[input.property]);
    if (!input || inputPath === undefined) return [];
    return `${inputPath}/`.startsWith(path === "/" ? "/" : `${path}/`) ? { node, input, inputPath } : [];
  });
}

function contextOf({ properties: { action } }: RenderNode) {
  return isRecord(action) && Array.isArray(action.context) ? action.context.filter(isRecord) : [];
}

/** Returns a placeholder for the content of a password field. */
type Hide = (secret: string) => string;

const isSecret = ({ properties }: RenderNode) => properties.textFieldType === "obscured";

/**
 * The value of a context entry. An input may show a default value that isn't in the data, so this returns what the
 * person saw.
 */
function contextValue(surface: Surface, tree: Tree, bound: unknown, hide: Hide): unknown {
  const path = pathOf(bound);
  const stored = toJson(readBound(surface, bound));
  if (path === undefined) return stored ?? null;
  const whole: Record<string, unknown> = { value: stored };
  for (const { node, input, inputPath } of inputsAt(tree, path)) {
    const segments = ["value", ...inputPath.slice(path.length).split("/").filter(Boolean)];
    const shown = shownValue(surface, node, input);
    putInto(whole, segments, isSecret(node) && typeof shown === "string" && shown ? hide(shown) : shown);
  }
  return whole.value ?? null;
}

function putInto(holder: object, [key = "", ...rest]: readonly string[], leaf: unknown): void {
  if (Array.isArray(holder) && !(Number(key) <= holder.length)) return;
  const known: unknown = Object.getOwnPropertyDescriptor(holder, key)?.value;
  const inner = known && typeof known === "object" ? known : {};
  if (rest.length > 0) putInto(inner, rest, leaf);
  // An assignment would fail for the key "__proto__".
  Object.defineProperty(holder, key, { value: rest.length > 0 ? inner : leaf, enumerable: true, configurable: true });
}

/** The message for the agent when the button is clicked. Undefined for a button without an action. */
export function buildUserAction(surface: Surface, tree: Tree, button: RenderNode, hide: Hide): UserAction | undefined {
  const { action } = button.properties;
  if (!isRecord(action) || typeof action.name !== "string") return undefined;
  return {
    name: action.name,
    sourceComponentId: button.id,
    surfaceId: surface.id,
    context: Object.fromEntries(
      contextOf(button).map(({ key, value }) => [String(key), contextValue(surface, tree, value, hide)]),
    ),
  };
}

function inWords(surface: Surface, node: RenderNode, value: unknown): string {
  if (isSecret(node)) return value ? "••••" : "";
  if (typeof value === "boolean") return value ? "✓" : "";
  if (!Array.isArray(value)) return node.type === "DateTimeInput" ? String(value).replace("T", " ") : String(value);
  const options = optionsOf(surface, node);
  return value.map((chosen) => options.find((option) => option.value === chosen)?.label ?? chosen).join("、");
}

/** The fields whose values are sent with the button. */
function fieldsOf(tree: Tree, button: RenderNode) {
  return contextOf(button)
    .flatMap(({ value }) => pathOf(value) ?? [])
    .flatMap((path) => inputsAt(tree, path));
}

/**
 * The names of fields with invalid values. Fields that the button doesn't send are ignored, so that "Cancel" always
 * works.
 */
export function findInvalidFields(surface: Surface, tree: Tree, button: RenderNode): string[] {
  const invalid = fieldsOf(tree, button).filter(
    ({ node, input }) => !isValidValue(node, shownValue(surface, node, input)),
  );
  return [...new Set(invalid.map(({ node }) => readText(surface, node.properties.label) || node.id))];
}

/** The completed fields as text for the thread, since the form itself is empty after a restart. */
export function summarizeFields(surface: Surface, tree: Tree, button: RenderNode): string[] {
  const lines = fieldsOf(tree, button).flatMap(({ node, input }) => {
    const label = readText(surface, node.properties.label);
    const words = inWords(surface, node, shownValue(surface, node, input));
    return label && words ? `${label}：${shortened(words, SUMMARY_VALUE_MAX_LENGTH)}` : [];
  });
  return [...new Set(lines)].slice(0, SUMMARY_MAX_LINES);
}
