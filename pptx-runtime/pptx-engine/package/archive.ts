import { createHash } from "node:crypto";
import { compact } from "../../../shared/index.ts";
import { parseXml, type XmlElement } from "../xml/index.ts";
import { bufferView } from "./bytes.ts";
import { PackageError } from "./errors.ts";
import { PartMap } from "./part-map.ts";
import { PRESENTATION_PATH, relsPathFor, resolveTarget } from "./part-paths.ts";
import { readZip } from "./zip-read.ts";

export interface PackageRelationship {
  readonly id: string;
  /** The full type URI; kinds are recognised by its end. */
  readonly type: string;
  /** As written: not resolved, not percent-decoded. */
  readonly target: string;
  readonly targetMode?: string;
}

/** In EMU. */
export interface SlideSize {
  cx: number;
  cy: number;
}

export interface SlideChain {
  layoutPath?: string;
  masterPath?: string;
  themePath?: string;
}

const DEFAULT_SLIDE_SIZE: SlideSize = { cx: 9144000, cy: 6858000 };
const NO_RELATIONSHIPS: ReadonlyMap<string, PackageRelationship> = new Map();

/** Part bytes never change in place, so what was read from them holds for as long as anyone keeps the bytes. */
const readings = new WeakMap<Uint8Array, Map<unknown, unknown>>();

/** A presentation's parts in memory. Clones share byte arrays: a part changes only by storing a new array. */
export class PackageArchive {
  constructor(
    readonly entries: PartMap,
    /** SHA-256 of the file that the archive was opened from. */
    readonly originalHash: string,
  ) {}

  static async open(bytes: Uint8Array): Promise<PackageArchive> {
    const hash = createHash("sha256").update(bytes).digest("hex");
    return new PackageArchive(new PartMap(await readZip(bytes)), hash);
  }

  clone(): PackageArchive {
    return new PackageArchive(this.entries.clone(), this.originalHash);
  }

  has(path: string): boolean {
    return this.entries.has(path);
  }

  /** In the package's order. */
  pathsMatching(pattern: RegExp): string[] {
    return [...this.entries.keys()].filter((path) => pattern.test(path));
  }

  readBytes(path: string): Uint8Array | undefined {
    return this.entries.get(path);
  }

  /** A byte-order mark stays in the text, so that writing the text back keeps it. */
  readText(path: string): string | undefined {
    const bytes = this.entries.get(path);
    return bytes && bufferView(bytes).toString();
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
  forgetReadings(successor: PackageArchive): void {
    for (const path of this.entries.changedSince(successor.entries)) {
      const bytes = this.entries.get(path);
      if (bytes) readings.delete(bytes);
    }
  }

  /** The text of a part that many slides consult, decoded once for them and for `derive`; absent when it is empty. */
  sharedText(path: string | undefined): string | undefined {
    return path === undefined ? undefined : this.derive(path, wholeText);
  }

  /** The parsed top level of a part that many slides consult, with trimmed attribute values. */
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

  readPresentation(): { size: SlideSize; slidePaths: string[] } {
    const top = this.readXml(PRESENTATION_PATH);
    if (!top) throw new PackageError("PPTX_NOT_A_PRESENTATION", "pptx: missing ppt/presentation.xml");
    const root = presentationChild(top, "presentation");
    if (!root) throw new PackageError("PPTX_NOT_A_PRESENTATION", "pptx: malformed presentation.xml");

    const size = presentationChild(root, "sldSz");
    const rels = this.readRels(PRESENTATION_PATH);
    const slidePaths = (presentationChild(root, "sldIdLst")?.all("p:sldId") ?? []).flatMap((slide) => {
      const id = slide.attr("r:id") ?? slide.attr("id");
      const rel = id ? rels.get(id) : undefined;
      return rel ? [resolveTarget(PRESENTATION_PATH, rel.target)] : [];
    });
    const side = (name: keyof SlideSize) => Math.max(0, size?.int(name) ?? 0) || DEFAULT_SLIDE_SIZE[name];
    return { size: { cx: side("cx"), cy: side("cy") }, slidePaths };
  }

  resolveSlideChain(slidePath: string): SlideChain {
    const layoutPath = this.relatedPath(slidePath, "/slideLayout");
    const masterPath = layoutPath && this.relatedPath(layoutPath, "/slideMaster");
    const themePath = masterPath && this.relatedPath(masterPath, "/theme");
    return compact({ layoutPath, masterPath, themePath });
  }
}

function wholeText(text: string): string {
  return text;
}

function parseTrimmed(text: string): XmlElement {
  return parseXml(text, { trimAttributes: true });
}

function presentationChild(parent: XmlElement, localName: string): XmlElement | undefined {
  return parent.child(`p:${localName}`) ?? parent.child(localName);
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
