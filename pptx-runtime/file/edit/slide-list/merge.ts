/** Adds a generated page: the first slide of another package, with its media, becomes the last one of this deck. */

import {
  addContentTypeOverride,
  ensureDefaultContentType,
  extensionOf,
  isPathTaken,
  type NewRelationship,
  nextPartNumber,
  type PackageRelationship,
  relationshipsXml,
  relativeTarget,
  relsPathFor,
  replaceElements,
  resolveTarget,
  writeRels,
} from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import { fitDesignedPage, LAYOUT_CONTENT_TYPE, MASTER_CONTENT_TYPE, THEME_CONTENT_TYPE } from "../../deck/index.ts";
import type { OpenedPptx, SlideModel } from "../../model/index.ts";
import { nextSlidePath, PackageArchive, type SlideSize } from "../../package/index.ts";
import { IMAGE_MIME } from "../../patch/index.ts";
import { relationshipRefs, renameRelationshipRefs, withoutPointers } from "../relationship-refs.ts";
import { layoutRelationship, registerNewSlide } from "./insert.ts";

interface SourcePart {
  /** The part's path in the source package. */
  readonly path: string;
  readonly bytes: Uint8Array;
}

/** Everything that a merge takes from the other package. It has raw bytes, and so can't be sent to another process. */
export interface MergeSlideSource {
  readonly srcSlidePath: string;
  readonly slideSize: SlideSize;
  readonly slideXml: string;
  readonly rels: readonly PackageRelationship[];
  /** The media, one for each relationship whose part exists. */
  readonly media: readonly SourcePart[];
  /** The layout, the master and the theme, with their relationships parts. */
  readonly layoutChain: readonly (SourcePart & { readonly rels?: Uint8Array })[];
}

const MEDIA_REL_SUFFIXES = ["/image", "/video", "/audio", "/media"];
const MIME_BY_EXT: ReadonlyMap<string, string> = new Map([
  ...IMAGE_MIME,
  ["svg", "image/svg+xml"],
  ["emf", "image/x-emf"],
  ["wmf", "image/x-wmf"],
]);
const CHAIN_CONTENT_TYPES = [LAYOUT_CONTENT_TYPE, MASTER_CONTENT_TYPE, THEME_CONTENT_TYPE];

function isMedia({ type }: PackageRelationship): boolean {
  return MEDIA_REL_SUFFIXES.some((suffix) => type.endsWith(suffix));
}

/** Reads the slide. Null for a presentation without slides. Throws if the bytes are no presentation. */
export async function extractMergeSlideSource(file: Uint8Array): Promise<MergeSlideSource | null> {
  const archive = await PackageArchive.open(file);
  const {
    size: slideSize,
    slidePaths: [srcSlidePath],
  } = archive.readPresentation();
  const slideXml = srcSlidePath && archive.readText(srcSlidePath);
  if (!srcSlidePath || !slideXml) return null;

  const existing = (path: string | undefined): SourcePart[] => {
    const bytes = path && archive.readBytes(path);
    return path && bytes ? [{ path, bytes }] : [];
  };
  const rels = [...archive.readRels(srcSlidePath).values()];
  const media = rels.filter(isMedia).flatMap(({ target }) => existing(resolveTarget(srcSlidePath, target)));
  const { layoutPath, masterPath, themePath } = archive.resolveSlideChain(srcSlidePath);
  const layoutChain = [layoutPath, masterPath, themePath]
    .flatMap(existing)
    .map((part) => compact({ ...part, rels: archive.readBytes(relsPathFor(part.path)) }));
  return { srcSlidePath, slideSize, slideXml, rels, media, layoutChain };
}

/**
 * Adds the slide. It is scaled to the deck's page, and gets the layout of the last slide. Only its media are copied.
 */
export function mergeSlideFromSource(opened: OpenedPptx, source: MergeSlideSource): SlideModel | null {
  const { archive, deck } = opened;
  const anchor = deck.slides.at(-1);
  if (!anchor) return null;
  const path = nextSlidePath(archive);
  const carry = (rel: PackageRelationship): string | undefined => {
    if (isMedia(rel)) return importMedia(archive, source, rel, path);
    if (!rel.type.endsWith("/slideLayout")) return undefined;
    const anchorLayout = layoutRelationship(archive, anchor);
    if (!anchorLayout) importLayoutChain(archive, source);
    return (anchorLayout ?? rel).target;
  };

  const rels: NewRelationship[] = [];
  const newIds = new Map<string, string>();
  for (const rel of source.rels) {
    const target = carry(rel);
    if (target === undefined) continue;
    rels.push({ type: rel.type, target });
    newIds.set(rel.id, `rId${rels.length}`);
  }
  const slideXml = fitDesignedPage(withCarriedRefs(source.slideXml, newIds), source.slideSize, deck.size);
  return registerNewSlide(opened, deck.slides.length - 1, path, slideXml, relationshipsXml(rels));
}

/** Stores a part for a single relationship. Returns the target for the new slide's relationships. */
function importMedia(
  archive: PackageArchive,
  { srcSlidePath, media }: MergeSlideSource,
  { target }: PackageRelationship,
  slidePath: string,
): string | undefined {
  const part = media.find(({ path }) => path === resolveTarget(srcSlidePath, target));
  if (!part) return undefined;
  const extension = /\.[^./]+$/.test(part.path) ? extensionOf(part.path) : "png";
  const path = `ppt/media/merged${nextPartNumber(archive, /^ppt\/media\/merged(\d+)\./)}.${extension}`;
  archive.entries.set(path, part.bytes);
  ensureDefaultContentType(archive, extension, MIME_BY_EXT.get(extension) ?? "application/octet-stream", "first");
  return relativeTarget(slidePath, path);
}

/** Adds a layout with its master. Each part keeps its path, unless that already exists. */
function importLayoutChain(archive: PackageArchive, { layoutChain }: MergeSlideSource): void {
  for (const [index, contentType] of CHAIN_CONTENT_TYPES.entries()) {
    const part = layoutChain[index];
    if (!part || isPathTaken(archive, part.path)) continue;
    archive.entries.set(part.path, part.bytes);
    addContentTypeOverride(archive, part.path, contentType);
    if (part.rels && !archive.has(relsPathFor(part.path))) writeRels(archive, part.path, part.rels);
  }
}

/**
 * Updates the references to relationships. Links and frames with others are removed, since their ids could belong to
 * another relationship now.
 */
function withCarriedRefs(slideXml: string, newIds: ReadonlyMap<string, string>): string {
  const isGone = (id: string) => !newIds.has(id);
  const whole = replaceElements(withoutPointers(slideXml, isGone), "p:graphicFrame", (frame) =>
    relationshipRefs(frame).some(isGone) ? "" : frame,
  );
  return renameRelationshipRefs(whole, (id) => newIds.get(id) ?? "");
}
