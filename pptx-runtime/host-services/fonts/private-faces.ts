/**
 * Stores the faces that the editing page can't load by their family names. The page requests their list and their
 * bytes, and registers each under the family name that is used in the layout. There is one store for the process.
 */

import { LruCache, orElse } from "../../../shared/index.ts";
import { type FaceLocation, readFaceBytes } from "./font-file.ts";
import { type FaceStyle, styleCode } from "./font-key.ts";
import { sharedRegistry } from "./font-registry.ts";
import { extractFace } from "./sfnt/extract-face.ts";

/**
 * A face that a document embeds. Two documents can have different subsets of a family, so it is identified by its
 * digest.
 */
interface EmbeddedLocation {
  readonly data: Uint8Array;
  readonly offset: number;
  readonly digest: string;
}

export type PrivateFace = FaceStyle & (FaceLocation | EmbeddedLocation) & { readonly family: string };

export interface PrivateFaceInfo {
  /** The id for requests of the page. */
  id: string;
  family: string;
  bold: boolean;
  italic: boolean;
}

export interface FontRegistryStats {
  parsed: number;
  /** The number of font files whose lists of faces are cached. */
  faceDirs: number;
  privateFaces: number;
}

const MAX_PRIVATE_FACES = 96;

const privateFaces = new LruCache<string, { face: PrivateFace; owners: Set<string> }>(MAX_PRIVATE_FACES);

/** Registers a face. `owner` is the id of a document that needs it, in addition to earlier ones. */
export function registerPrivateFace(face: PrivateFace, owner?: string): void {
  const id = `${face.family}|${styleCode(face)}${"digest" in face ? `|${face.digest}` : ""}`;
  const owners = privateFaces.get(id)?.owners ?? new Set();
  if (owner !== undefined) owners.add(owner);
  privateFaces.set(id, { face, owners });
}

/** Lists the faces, the least recently used first. */
export function listPrivateFontFaces(): PrivateFaceInfo[] {
  return privateFaces
    .entries()
    .map(([id, { face }]) => ({ id, family: face.family, bold: face.bold, italic: face.italic }));
}

export function getPrivateFontData(id: string): Uint8Array | undefined {
  const face = privateFaces.get(id)?.face;
  if (!face) return undefined;
  return "data" in face ? orElse(() => extractFace(face.data, face.offset), undefined) : readFaceBytes(face);
}

/** Removes a document from the owners of faces. Those without any other owner are deleted. */
export function releaseDocumentPrivateFontFaces(documentId: string): void {
  for (const [id, { owners }] of privateFaces.entries()) {
    if (owners.delete(documentId) && owners.size === 0) privateFaces.delete(id);
  }
}

export function releasePrivateFontFaces(): void {
  privateFaces.clear();
}

export function fontRegistryStats(): FontRegistryStats {
  return { ...sharedRegistry.stats(), privateFaces: privateFaces.size };
}
