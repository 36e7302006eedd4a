import { compact } from "../../shared/index.ts";
import { parseXml, type XmlElement } from "../xml/index.ts";
import type { PartMap } from "./part-map.ts";
import { relsPathFor, resolveTarget } from "./part-paths.ts";

export interface PackageRelationship {
  readonly id: string;
  /** The complete URI of the type. Types are identified by its end. */
  readonly type: string;
  /** The target as it is written, without being resolved or percent-decoded. */
  readonly target: string;
  readonly targetMode?: string;
}

const utf8 = new TextDecoder("utf-8", { ignoreBOM: true });

const NO_RELATIONSHIPS: ReadonlyMap<string, PackageRelationship> = new Map();

/** The arrays of parts are never changed, so results that were computed from them stay valid. */
const readings = new WeakMap<Uint8Array, Map<unknown, unknown>>();

/** A package's parts in memory. A part changes only by storing a new array, so packages can share byte arrays. */
export class PartStore {
  constructor(readonly entries: PartMap) {}

  has(path: string): boolean {
    return this.entries.has(path);
  }

  /** The paths in the order of the package. */
  pathsMatching(pattern: RegExp): string[] {
    return [...this.entries.keys()].filter((path) => pattern.test(path));
  }

  readBytes(path: string): Uint8Array | undefined {
    return this.entries.get(path);
  }

  /** A byte order mark is kept, so that it is still there when the text is written. */
  readText(path: string): string | undefined {
    const bytes = this.entries.get(path);
    return bytes && utf8.decode(bytes);
  }

  writeText(path: string, text: string): void {
    this.entries.set(path, new TextEncoder().encode(text));
  }

  /**
   * Computes a result from the text of a part. It is cached for each version of the part and shared by all clones.
   * Undefined if the part is missing or empty. `read` is the key of the cache, so it must be a function of a module,
   * and its result must not be changed.
   */
  derive<T>(path: string, read: (text: string) => T): T | undefined {
    const bytes = this.entries.get(path);
    if (!bytes?.length) return undefined;
    const known = readings.get(bytes) ?? new Map();
    readings.set(bytes, known);
    if (!known.has(read)) known.set(read, read(known.get(wholeText) ?? this.readText(path)));
    return known.get(read);
  }

  /**
   * Frees the cached results for parts that `successor` has replaced. This is for archives that are only kept for undo.
   */
  forgetReadings(successor: PartStore): void {
    for (const path of this.entries.changedSince(successor.entries)) {
      const bytes = this.entries.get(path);
      if (bytes) readings.delete(bytes);
    }
  }

  /** The cached text of a part that many others refer to. Undefined if it is empty. */
  sharedText(path: string | undefined): string | undefined {
    return path === undefined ? undefined : this.derive(path, wholeText);
  }

  /** The cached top level of a part that many others refer to, with trimmed attributes. */
  readXml(path: string): XmlElement | undefined {
    return this.derive(path, parseTrimmed);
  }

  readRels(partPath: string): ReadonlyMap<string, PackageRelationship> {
    return this.derive(relsPathFor(partPath), parseRelationships) ?? NO_RELATIONSHIPS;
  }

  /** The target of the first relationship whose type ends with `typeEnd`, such as "/slideLayout". */
  relatedPath(partPath: string, typeEnd: string): string | undefined {
    for (const { type, target } of this.readRels(partPath).values()) {
      if (type.endsWith(typeEnd)) return resolveTarget(partPath, target);
    }
    return undefined;
  }
}

function wholeText(text: string): string {
  return text;
}

function parseTrimmed(text: string): XmlElement {
  return parseXml(text, { trimAttributes: true });
}

/** Parses a relationships part. If an id occurs twice, the last entry is used. */
export function parseRelationships(text: string): ReadonlyMap<string, PackageRelationship> {
  const rels = new Map<string, PackageRelationship>();
  for (const rel of parseTrimmed(text).child("Relationships")?.all("Relationship") ?? []) {
    const id = rel.attr("Id") ?? "";
    const targetMode = rel.attr("TargetMode");
    rels.set(id, compact({ id, type: rel.attr("Type") ?? "", target: rel.attr("Target") ?? "", targetMode }));
  }
  return rels;
}
