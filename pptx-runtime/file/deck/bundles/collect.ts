/** Copies a slide from its package. */

import {
  bufferView,
  defaultContentType,
  extensionOf,
  isExternal,
  overrideContentType,
  type PackageRelationship,
  relsPathFor,
  resolveTarget,
} from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import { patchSlideXml } from "../../document/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import type { PackageArchive, SlideSize } from "../../package/index.ts";
import { cSldName } from "../../slides/index.ts";
import { readAuthors } from "../comments/authors.ts";
import { commentListOf } from "../comments/comments.ts";
import { placeOf } from "../links/slide-place.ts";
import { notesTxBody } from "../notes/notes.ts";
import { tableStylesUsedBy } from "../table-styles.ts";
import { textDefaults } from "../text-defaults.ts";
import {
  type BundleRelationship,
  type CarriedParts,
  isSlideLink,
  type LayoutChain,
  type SlideBundle,
} from "./bundle.ts";

export interface CopyOptions {
  /** Whether the slide is being cut. Its notes are then included. */
  readonly isCut?: boolean | undefined;
}

/** Copies a slide with its pending edits. */
export function copySlide(opened: OpenedPptx, slideIndex: number, { isCut }: CopyOptions = {}): SlideBundle | null {
  const { deck, archive } = opened;
  const slide = deck.slides[slideIndex];
  if (!slide) return null;
  return compact({
    ...collectSlideBundle(archive, slide.path, patchSlideXml(slide)),
    notes: isCut ? notesTxBody(archive, slide.path) : undefined,
    place: placeOf(opened, slide.path),
  });
}

export function collectSlideBundle(archive: PackageArchive, slidePath: string, slideXml: string): SlideBundle {
  const rels = bundleRelationships(archive, slidePath).filter(({ type }) => !type.endsWith("/notesSlide"));
  const layout = rels.find((rel) => rel.layout);
  const ownTargets = carriedTargets(rels.filter((rel) => !rel.layout));
  return compact<SlideBundle>({
    slideXml,
    rels,
    ...collectParts(archive, ownTargets),
    layoutName: layout && archive.derive(layout.target, cSldName),
    slideSize: readableSlideSize(archive),
    chain: collectLayoutChain(archive, slidePath),
    commentAuthors: commentListOf(archive, slidePath) && Object.fromEntries(readAuthors(archive)),
    tableStyles: tableStylesUsedBy(archive, slideXml),
    textDefaults: textDefaults(archive),
  });
}

function bundleRelationships(archive: PackageArchive, partPath: string): BundleRelationship[] {
  return [...archive.readRels(partPath).values()].map((rel) => bundleRelationship(partPath, rel));
}

function bundleRelationship(partPath: string, rel: PackageRelationship): BundleRelationship {
  const { id, type, target } = rel;
  if (isExternal(rel)) return { id, type, target, external: true };
  const internal = { id, type, target: resolveTarget(partPath, target) };
  return type.endsWith("/slideLayout") ? { ...internal, layout: true } : internal;
}

function carriedTargets(rels: readonly BundleRelationship[]): string[] {
  return rels.filter(({ external, type }) => !external && !isSlideLink(type)).map(({ target }) => target);
}

function collectLayoutChain(archive: PackageArchive, slidePath: string): LayoutChain | undefined {
  const { layoutPath, masterPath, themePath } = archive.resolveSlideChain(slidePath);
  if (!layoutPath || !masterPath) return undefined;
  return compact({ layoutPath, masterPath, themePath, ...collectParts(archive, [layoutPath]) });
}

/** Collects the parts at `roots` and all parts that they refer to, depth first. Missing ones are left out. */
export function collectParts(archive: PackageArchive, roots: readonly string[]): CarriedParts {
  const parts = new Map<string, string>();
  const contentTypes = new Map<string, string>();
  const collectPart = (path: string): void => {
    const bytes = archive.readBytes(path);
    if (!bytes || parts.has(path)) return;
    parts.set(path, toBase64(bytes));
    const override = overrideContentType(archive, path);
    const contentType = override ?? defaultContentType(archive, extensionOf(path));
    if (contentType) contentTypes.set(override ? path : extensionOf(path), contentType);
    const rels = archive.readBytes(relsPathFor(path));
    if (rels?.length) parts.set(relsPathFor(path), toBase64(rels));
    carriedTargets(bundleRelationships(archive, path)).forEach(collectPart);
  };
  roots.forEach(collectPart);
  return {
    openingId: archive.openingId,
    parts: Object.fromEntries(parts),
    contentTypes: Object.fromEntries(contentTypes),
  };
}

function toBase64(bytes: Uint8Array): string {
  return bufferView(bytes).toString("base64");
}

function readableSlideSize(archive: PackageArchive): SlideSize | undefined {
  try {
    return archive.readPresentation().size;
  } catch {
    return undefined;
  }
}
