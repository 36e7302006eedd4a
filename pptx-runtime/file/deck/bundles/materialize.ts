/** Writes the parts of a bundle into a package. All of them are new parts, so nothing is reused or overwritten. */
import {
  addContentTypeOverride,
  ensureDefaultContentType,
  freePath,
  getAttr,
  isPathTaken,
  relationshipsXml,
  relationshipType,
  relativeTarget,
  relsPathFor,
  replaceElements,
  resolveTarget,
  setAttr,
  writeRels,
} from "../../../../ooxml/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { adoptComments } from "../comments/comments.ts";
import { presentSlide, readSlideEntries } from "../slide-list.ts";
import { adoptTableStyles } from "../table-styles.ts";
import { type BundleRelationship, type CarriedParts, isSlideLink, partText, type SlideBundle } from "./bundle.ts";

/** The new paths of parts, by those in the source. */
type PathMap = ReadonlyMap<string, string>;

const URI_SCHEME = /^[a-z]+:/i;

/** Writes the parts. Returns the text of the new slide's relationships part, which the caller stores. */
export function materializeSlideBundle(
  archive: PackageArchive,
  bundle: SlideBundle,
  slidePath: string,
  layoutPath: string,
): string {
  const written = writeParts(archive, bundle);
  const comments = bundle.rels.find(({ type }) => type === relationshipType("comments"));
  const commentsPath = comments && written.get(comments.target);
  if (commentsPath && bundle.commentAuthors) adoptComments(archive, commentsPath, bundle.commentAuthors);
  adoptTableStyles(archive, bundle.tableStyles);

  const destination = ({ type, target, layout }: BundleRelationship): string => {
    if (layout) return layoutPath;
    // A link whose slide this deck doesn't have leads to the pasted slide itself, and so nowhere.
    if (isSlideLink(type)) return presentSlide(archive, target, bundle.openingId) ?? slidePath;
    return written.get(target) ?? target;
  };
  return relationshipsXml(
    bundle.rels.map((rel) => (rel.external ? rel : { ...rel, target: relativeTarget(slidePath, destination(rel)) })),
  );
}

export function writeParts(archive: PackageArchive, carried: CarriedParts): PathMap {
  const written = new Map<string, string>();
  for (const [source, base64] of Object.entries(carried.parts)) {
    if (source.includes("/_rels/")) continue;
    const path = isPathTaken(archive, source) ? freePath(archive, source) : source;
    archive.entries.set(path, Buffer.from(base64, "base64"));
    written.set(source, path);
  }
  for (const [source, path] of written) {
    const relsXml = partText(carried, relsPathFor(source));
    if (relsXml) writeRels(archive, path, retarget(archive, relsXml, source, written, carried.openingId));
  }
  ensureContentTypes(archive, carried, written);
  return written;
}

function retarget(
  archive: PackageArchive,
  relsXml: string,
  source: string,
  written: PathMap,
  openingId: string | undefined,
): string {
  return replaceElements(relsXml, "Relationship", (entry) => {
    const target = getAttr(entry, "Target") ?? "";
    if (URI_SCHEME.test(target) || getAttr(entry, "TargetMode") === "External") return entry;
    const named = resolveTarget(source, target);
    const path = isSlideLink(getAttr(entry, "Type") ?? "")
      ? (presentSlide(archive, named, openingId) ?? firstSlide(archive))
      : written.get(named);
    return path ? setAttr(entry, "Target", relativeTarget(written.get(source) ?? source, path)) : entry;
  });
}

/** The slide for links of masters and layouts whose own target isn't in this deck. */
function firstSlide(archive: PackageArchive): string | undefined {
  return readSlideEntries(archive).find((entry) => entry.path)?.path;
}

function ensureContentTypes(archive: PackageArchive, { contentTypes }: CarriedParts, written: PathMap): void {
  for (const [key, contentType] of Object.entries(contentTypes)) {
    const path = written.get(key);
    if (path) addContentTypeOverride(archive, path, contentType);
    else if (!key.includes("/")) ensureDefaultContentType(archive, key, contentType);
  }
}
