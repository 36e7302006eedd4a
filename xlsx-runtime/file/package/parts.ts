import type { ListedEntry } from "../../../ooxml/index.ts";
import { parseXml, relsPathFor, resolveTarget, type XmlElement } from "../../../ooxml/portable.ts";
import { getOrCreate } from "../../../shared/index.ts";
import { WorkbookError } from "./errors.ts";
import type { XmlBytes } from "./xml-bytes.ts";

export interface PartLink {
  readonly id: string;
  /** The last word of the type, which is the same in strict and transitional files: "worksheet", "drawing". */
  readonly kind: string;
  /** The path of the part; for a link out of the package, the target as it is written. */
  readonly target: string;
  readonly external: boolean;
}

const PROLOG_BYTES = 4096;

/**
 * The archive of a workbook. It has the functions for decompressing its entries, since these are different in pages and
 * in other processes.
 */
export interface WorkbookArchive {
  readonly entries: ReadonlyMap<string, ListedEntry>;
  readonly inflate: (entry: ListedEntry) => Promise<Uint8Array>;
  readonly inflateSync: (entry: ListedEntry) => Uint8Array;
  /** Prepares an inflated part for reading as XML, without copying it. */
  readonly asXml: (bytes: Uint8Array) => XmlBytes;
}

/** The entries of a workbook's archive. They stay compressed until they are asked for, and never change. */
export class WorkbookParts {
  readonly entries: ReadonlyMap<string, ListedEntry>;
  /** Links may name a part in another letter case, or percent-encoded. */
  readonly #byFoldedPath: ReadonlyMap<string, ListedEntry>;
  readonly #links = new Map<string, PartLink[]>();

  constructor(private readonly archive: WorkbookArchive) {
    this.entries = archive.entries;
    this.#byFoldedPath = new Map([...this.entries].map(([path, entry]) => [folded(path), entry]));
  }

  entry(path: string | undefined): ListedEntry | undefined {
    return path === undefined ? undefined : (this.entries.get(path) ?? this.#byFoldedPath.get(folded(path)));
  }

  /** An XML part in UTF-8, inflated off the calling thread. */
  async xmlBytes(path: string | undefined): Promise<XmlBytes | undefined> {
    const entry = this.entry(path);
    return entry && this.#plainXml(entry.path, await this.archive.inflate(entry));
  }

  text(path: string | undefined): string | undefined {
    const entry = this.entry(path);
    return entry && this.#plainXml(entry.path, this.archive.inflateSync(entry)).toString();
  }

  /** A part's root, with elements named without their prefix. */
  root(path: string | undefined): XmlElement | undefined {
    return parseRoot(this.text(path) ?? "");
  }

  links(path: string): readonly PartLink[] {
    return getOrCreate(this.#links, path, () =>
      (this.root(relsPathFor(path))?.all("Relationship") ?? []).map((link) => {
        const external = link.attr("TargetMode") === "External";
        const written = link.attr("Target") ?? "";
        const target = external ? written : resolveTarget(path, written.replaceAll("\\", "/"));
        const kind = link.attr("Type")?.split("/").at(-1) ?? "";
        return { id: link.attr("Id") ?? "", kind, external, target: (!external && this.entry(target)?.path) || target };
      }),
    );
  }

  /** The parts of a kind that a part links to. */
  linked(path: string, kind: string): string[] {
    return this.links(path).flatMap((link) => (link.kind === kind && !link.external ? [link.target] : []));
  }

  /** The link that an element of a part names in its `r:id` or `r:embed`, whatever the prefix. */
  linkOf(path: string, element: XmlElement | undefined, attribute = "id"): PartLink | undefined {
    const id = element?.attrs().find(([name]) => name.endsWith(`:${attribute}`))?.[1];
    if (id === undefined) return undefined;
    const links = this.links(path);
    return getOrCreate(linksById, links, () => new Map(links.map((link) => [link.id, link]))).get(id);
  }

  #plainXml(path: string, content: Uint8Array): XmlBytes {
    let bytes = content;
    const mark = (content[0] ?? 0) * 256 + (content[1] ?? 0);
    if (mark === 0xfffe || mark === 0xfeff) {
      const text = new TextDecoder(mark === 0xfffe ? "utf-16le" : "utf-16be").decode(content);
      bytes = new TextEncoder().encode(text.replace(/^(<\?xml[^>]*)UTF-16/i, "$1UTF-8"));
    }
    const xml = this.archive.asXml(bytes);
    // Entities are never expanded, so a part that declares some would be read wrongly.
    if (xml.toString("latin1", 0, PROLOG_BYTES).includes("<!ENTITY"))
      throw new WorkbookError("XLSX_UNSAFE", `${path} declares XML entities.`);
    return xml;
  }
}

const linksById = new WeakMap<readonly PartLink[], Map<string, PartLink>>();

export function parseRoot(xml: string): XmlElement | undefined {
  return parseXml(xml, { localNames: true }).children[0];
}

function folded(path: string): string {
  return path.replaceAll("\\", "/").replaceAll("%20", " ").toLowerCase();
}
