/** Builds the tree of a surface's components. */
import { isRecord, mapValues } from "../../../shared/index.ts";
import { collapseToSingleText, getDataByPath, resolvePath } from "./data-model.ts";
import type { ComponentEntry, Surface } from "./processor.ts";

/**
 * The maximum number of nodes. Without a limit, components that refer to each other repeatedly could make a huge tree.
 */
const MAX_NODES = 5000;

export class RenderNode {
  constructor(
    /** The id, with a suffix for each surrounding template. */
    readonly id: string,
    readonly type: string,
    readonly weight: number | undefined,
    /** The properties, in which children are nodes and each `path` is absolute. */
    readonly properties: ComponentEntry["properties"],
  ) {}
}

interface Place {
  readonly dataContext: string;
  readonly suffix: string;
  readonly ancestors: readonly string[];
}

/**
 * Within a template, paths start at the current element. Models also call the element itself "item", "text" or "label".
 */
function absolutePath({ dataModel }: Surface, path: string, { dataContext }: Place): string {
  if (dataContext === "/") return resolvePath(path);
  let rest = path.replace(/^\.\//, "/");
  for (const alias of ["/item", "/text", "/label"]) {
    const isField = getDataByPath(dataModel, dataContext + alias) !== undefined;
    if (!isField && `${rest}/`.startsWith(`${alias}/`)) rest = rest.slice(alias.length);
  }
  return resolvePath(`./${rest}`, dataContext);
}

export interface Tree {
  readonly root?: RenderNode;
  readonly nodes: readonly RenderNode[];
}

export function buildTree(surface: Surface): Tree {
  const nodes: RenderNode[] = [];
  let budget = MAX_NODES;

  function build(id: unknown, place: Place): RenderNode | undefined {
    const entry = surface.components.get(String(id));
    if (!entry || place.ancestors.includes(String(id)) || budget-- <= 0) return undefined;
    const inner = { ...place, ancestors: [...place.ancestors, String(id)] };
    const properties = mapValues(entry.properties, (value, key) => resolve(value, key, inner));
    const node = new RenderNode(String(id) + place.suffix, entry.type, entry.weight, properties);
    nodes.push(node);
    return node;
  }

  function children(value: unknown, place: Place): (RenderNode | undefined)[] {
    const listed = isRecord(value) ? value.explicitList : value;
    if (Array.isArray(listed)) return listed.map((id) => build(id, place));
    if (!isRecord(value) || !isRecord(value.template)) return [];
    const { componentId, dataBinding } = value.template;
    const path = resolvePath(String(dataBinding), place.dataContext);
    const data = getDataByPath(surface.dataModel, path);
    const keys = data instanceof Map || Array.isArray(data) ? [...data.keys()] : [];
    return keys.map((key) =>
      build(componentId, { ...place, dataContext: `${path}/${key}`, suffix: `${place.suffix}:${key}` }),
    );
  }

  function resolve(value: unknown, key: string, place: Place): unknown {
    if (key === "children") return children(value, place).filter(Boolean);
    if (key === "child" || key.endsWith("Child")) return build(value, place);
    if (key === "path" && typeof value === "string") return absolutePath(surface, value, place);
    if (Array.isArray(value)) return value.map((item) => resolve(item, "", place));
    return isRecord(value) ? mapValues(value, (item, name) => resolve(item, name, place)) : value;
  }

  return { root: build(surface.rootId, { dataContext: "/", suffix: "", ancestors: [] }), nodes };
}

export function pathOf(bound: unknown): string | undefined {
  return isRecord(bound) && typeof bound.path === "string" ? bound.path : undefined;
}

/** The data at the path of a bound value, or else its literal. A plain value is its own literal. */
export function readBound({ dataModel }: Surface, bound: unknown): unknown {
  if (!isRecord(bound)) return bound;
  const path = pathOf(bound);
  const literal = Object.entries(bound).find(([name]) => name.startsWith("literal"))?.[1];
  return (path === undefined ? undefined : getDataByPath(dataModel, path)) ?? literal;
}

export function readText(surface: Surface, bound: unknown): string {
  return collapseToSingleText(readBound(surface, bound)) ?? "";
}
