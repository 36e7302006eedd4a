import { compact } from "../../shared/index.ts";
import { parseXml, type XmlElement } from "../xml/index.ts";
import type { PartMap } from "./part-map.ts";
import { relsPathFor, resolveTarget } from "./part-paths.ts";

export interface PackageRelationship {
  readonly id: string;
  /** The full type URI; kinds are recognised by its end. */
  readonly type: string;
  /** The target as it is written, without being resolved or percent-decoded. */
  readonly target: string;
  readonly targetMode?: string;
}

const utf8 = new TextDecoder("utf-8", { ignoreBOM: true });

const NO_RELATIONSHIPS: ReadonlyMap<string, PackageRelationship> = new Map();

/** Part bytes never change in place, so what was read from them holds for as long as anyone keeps the bytes. */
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

  /** A byte-order mark stays in the text, so that writing the text back keeps it. */
  readText(path: string): string | undefined {
    const bytes = this.entries.get(path);
    return bytes && utf8.decode(bytes);
  }

  writeText(path: string, text: string): void {
    this.entries.set(path, new TextEncoder().encode(text));
  }

  /**
   * What `read` makes of a part's text, computed once for each version of the part and shared by all clones; absent
   * for a missing or empty part. `read` is the cache key, so pass a module-level function, and never change its result.
   */
  derive<T>(path: string, read: (text: string) => T): T | undefined {
    const bytes = this.entries.get(path);
    if (!bytes?.length) return undefined;
    const known = readings.get(bytes) ?? new Map();
    readings.set(bytes, known);
    if (!known.has(read)) known.set(read, read(known.get(wholeText) ?? this.readText(path)));
    return known.get(read);
  }

  /** For an archive that is only kept to go back to: frees what was derived from the parts that `successor` replaced. */
  forgetReadings(successor: PartStore): void {
    for (const path of this.entries.changedSince(successor.entries)) {
      const bytes = this.entries.get(path);
      if (bytes) readings.delete(bytes);
    }
  }

  /** The text of a part that many others consult, decoded once for them and for `derive`; absent when it is empty. */
  sharedText(path: string | undefined): string | undefined {
    return path === undefined ? undefined : this.derive(path, wholeText);
  }

  /** The parsed top level of a part that many others consult, with trimmed attribute values. */
  readXml(path: string): XmlElement | undefined {
    return this.derive(path, parseTrimmed);
  }

  readRels(partPath: string): ReadonlyMap<string, PackageRelationship> {
    return this.derive(relsPathFor(partPath), parseRelationships) ?? NO_RELATIONSHIPS;
  }

  /** The target of a part's first relationship whose type ends with `typeEnd` ("/slideLayout"). */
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

/** The relationships in the text of a relationships part, by id; of two with one id the later holds. */
export function parseRelationships(text: string): ReadonlyMap<string, PackageRelationship> {
  const rels = new Map<string, PackageRelationship>();
  for (const rel of parseTrimmed(text).child("Relationships")?.all("Relationship") ?? []) {
    const id = rel.attr("Id") ?? "";
    const targetMode = rel.attr("TargetMode");
    rels.set(id, compact({ id, type: rel.attr("Type") ?? "", target: rel.attr("Target") ?? "", targetMode }));
  }
  return rels;
}
