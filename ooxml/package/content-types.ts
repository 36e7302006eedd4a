/** Reads and changes the content-types part as text. If a package has no such part, none is created. */
import {
  appendChild,
  findElement,
  findElements,
  getAttr,
  innerXml,
  replaceElements,
  replaceInner,
  xmlTag,
} from "../xml/index.ts";
import { CONTENT_TYPES_PATH } from "./part-paths.ts";
import type { PartStore } from "./part-store.ts";

export const RELATIONSHIPS_CONTENT_TYPE = "application/vnd.openxmlformats-package.relationships+xml";

interface ContentTypes {
  /** The types by lower-case part names with a leading "/". */
  readonly overrides: ReadonlyMap<string, string>;
  /** The types by lower-case extensions. */
  readonly defaults: ReadonlyMap<string, string>;
}

function readContentTypes(xml: string): ContentTypes {
  // The list is reversed, so that the first of two entries for the same name is used.
  const entries = (name: string, key: string) =>
    findElements(xml, name)
      .map(
        ({ start }) =>
          [getAttr(xml, key, start)?.toLowerCase() ?? "", getAttr(xml, "ContentType", start) ?? ""] as const,
      )
      .reverse();
  return {
    overrides: new Map(entries("Override", "PartName")),
    defaults: new Map(entries("Default", "Extension")),
  };
}

function contentTypes(archive: PartStore): ContentTypes | undefined {
  return archive.derive(CONTENT_TYPES_PATH, readContentTypes);
}

/** The content type that is registered for this part itself. */
export function overrideContentType(archive: PartStore, partPath: string): string | undefined {
  return contentTypes(archive)?.overrides.get(`/${partPath.toLowerCase()}`) || undefined;
}

/** The content type that is registered for an extension, ignoring upper and lower case. */
export function defaultContentType(archive: PartStore, extension: string): string | undefined {
  return contentTypes(archive)?.defaults.get(extension.toLowerCase()) || undefined;
}

/** Registers a part, unless it already has a content type. */
export function addContentTypeOverride(archive: PartStore, partPath: string, contentType: string): void {
  if (contentTypes(archive)?.overrides.has(`/${partPath.toLowerCase()}`)) return;
  addEntry(archive, xmlTag("Override", { PartName: `/${partPath}`, ContentType: contentType }), "last");
}

/**
 * Registers an extension, unless it is already registered. A second `Default` for it would make the package invalid.
 */
export function ensureDefaultContentType(
  archive: PartStore,
  extension: string,
  contentType: string,
  position: "first" | "last" = "last",
): void {
  if (contentTypes(archive)?.defaults.has(extension.toLowerCase())) return;
  addEntry(archive, xmlTag("Default", { Extension: extension, ContentType: contentType }), position);
}

function addEntry(archive: PartStore, entry: string, position: "first" | "last"): void {
  const xml = archive.readText(CONTENT_TYPES_PATH) ?? "";
  const root = findElement(xml, "Types");
  if (!root) return;
  const added =
    position === "last" ? appendChild(xml, root, entry) : replaceInner(xml, root, entry + innerXml(xml, root));
  archive.writeText(CONTENT_TYPES_PATH, added);
}

export function removeContentTypeOverrides(archive: PartStore, removedParts: ReadonlySet<string>): void {
  const xml = removedParts.size > 0 && archive.readText(CONTENT_TYPES_PATH);
  if (!xml) return;
  const removed = new Set(Array.from(removedParts, (path) => path.toLowerCase()));
  const pruned = replaceElements(xml, "Override", (entry) =>
    removed.has(getAttr(entry, "PartName")?.replace(/^\//, "").toLowerCase() ?? "") ? "" : entry,
  );
  if (pruned !== xml) archive.writeText(CONTENT_TYPES_PATH, pruned);
}

/** The root element for a new package, with the defaults that every package needs and these parts. */
export function contentTypesXml(overrides: readonly (readonly [partPath: string, contentType: string])[]): string {
  const entries = [
    xmlTag("Default", { Extension: "rels", ContentType: RELATIONSHIPS_CONTENT_TYPE }),
    xmlTag("Default", { Extension: "xml", ContentType: "application/xml" }),
    ...overrides.map(([path, type]) => xmlTag("Override", { PartName: `/${path}`, ContentType: type })),
  ];
  return xmlTag("Types", { xmlns: "http://schemas.openxmlformats.org/package/2006/content-types" }, entries.join(""));
}
