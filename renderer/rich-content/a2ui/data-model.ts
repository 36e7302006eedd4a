/** The data of a surface: maps, lists and plain values with paths such as "/rows/0/name". */
import { isRecord, parsedJson } from "../../../shared/index.ts";

export type DataMap = Map<string, unknown>;

const segmentsOf = (path: string) => path.split("/").filter((segment) => segment !== "" && segment !== ".");
const isIndex = (segment: string) => /^\d+$/.test(segment);

/** Converts a path to its absolute, normalised form, in which equal places have equal paths. */
export function resolvePath(path: string, dataContext = "/"): string {
  return `/${segmentsOf(path.startsWith("/") ? path : `${dataContext}/${path}`).join("/")}`;
}

function childOf(container: unknown, segment: string): unknown {
  if (container instanceof Map) return container.get(segment);
  return Array.isArray(container) && isIndex(segment) ? container[Number(segment)] : undefined;
}

function put(container: unknown, segment: string, value: unknown): void {
  if (container instanceof Map) container.set(segment, value);
  else if (Array.isArray(container) && isIndex(segment) && Number(segment) <= container.length) {
    container[Number(segment)] = value;
  }
}

export function getDataByPath(root: DataMap, path: string): unknown {
  return segmentsOf(path).reduce(childOf, root);
}

export function setDataByPath(root: DataMap, path: string, value: unknown): void {
  const segments = segmentsOf(path);
  const last = segments.pop();
  if (last === undefined) {
    if (!(value instanceof Map)) {
      console.warn("Cannot set root of DataModel to a non-Map value.");
      return;
    }
    root.clear();
    for (const [key, entry] of value) root.set(key, entry);
    return;
  }
  let container: unknown = root;
  for (const segment of segments) {
    const child = childOf(container, segment);
    const next = child && typeof child === "object" ? child : new Map();
    put(container, segment, next);
    container = next;
  }
  put(container, last, value);
}

/** Converts all objects to maps, so that fields within them can be changed. */
function fromJson(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(fromJson);
  return isRecord(value) ? new Map(Object.entries(value).map(([key, entry]) => [key, fromJson(entry)])) : value;
}

export function toJson(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(toJson);
  return value instanceof Map ? Object.fromEntries([...value].map(([key, entry]) => [key, toJson(entry)])) : value;
}

function valueOfEntry(entry: Record<string, unknown>): unknown {
  const field = Object.keys(entry).find((name) => name.startsWith("value"));
  const value = field && entry[field];
  if (field === "valueMap") return readContents(value);
  return fromJson(typeof value === "string" && /^\s*[{[]/.test(value) ? (parsedJson(value) ?? value) : value);
}

/**
 * Reads the contents of a data update. Entries with keys and values become a map. A single entry with the key "."
 * replaces all data.
 */
export function readContents(contents: unknown): unknown {
  const isEntry = (entry: unknown): entry is Record<string, unknown> => isRecord(entry) && entry.key !== undefined;
  if (!Array.isArray(contents) || (contents.length > 0 && !contents.some(isEntry))) return fromJson(contents);
  const entries = contents.filter(isEntry).map((entry) => ({ key: String(entry.key), value: valueOfEntry(entry) }));
  if (entries.length === 1 && entries[0]?.key === ".") return entries[0].value ?? new Map();
  const map: DataMap = new Map();
  for (const { key, value } of entries) if (value !== undefined) setDataByPath(map, key, value);
  return map;
}

/** Returns the text in a value, if it contains exactly one at any depth. */
export function collapseToSingleText(value: unknown): string | undefined {
  if (["string", "number", "boolean"].includes(typeof value)) return String(value);
  if (Array.isArray(value)) return value.length === 1 ? collapseToSingleText(value[0]) : undefined;
  const texts = value instanceof Map ? [...value.values()].map(collapseToSingleText).filter(Boolean) : [];
  return texts.length === 1 ? texts[0] : undefined;
}
