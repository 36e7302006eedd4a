/** Paths of parts in a package, and references between them. */

export const CONTENT_TYPES_PATH = "[Content_Types].xml";

/** The relationships part of a part; the empty path names the package's own. */
export function relsPathFor(partPath: string): string {
  const nameStart = partPath.lastIndexOf("/") + 1;
  return `${partPath.slice(0, nameStart)}_rels/${partPath.slice(nameStart)}.rels`;
}

/** The package path that a relationship target of `basePart` names. The target is not percent-decoded. */
export function resolveTarget(basePart: string, target: string): string {
  if (target.startsWith("/")) return target.slice(1);
  const pieces = foldersOf(basePart);
  for (const piece of target.split("/")) {
    if (piece === "..") pieces.pop();
    else if (piece !== "" && piece !== ".") pieces.push(piece);
  }
  return pieces.join("/");
}

/** The lower-cased text after a path's last full stop; empty when it has none. */
export function extensionOf(path: string): string {
  const dot = path.lastIndexOf(".");
  return dot < 0 ? "" : path.slice(dot + 1).toLowerCase();
}

/** The part that a relationships part belongs to; the inverse of `relsPathFor` for the package and parts in folders. */
export function sourcePartForRels(relsPath: string): string | undefined {
  if (relsPath === relsPathFor("")) return "";
  const match = /^(.*)\/_rels\/(.*)\.rels$/.exec(relsPath);
  return match ? `${match[1]}/${match[2]}` : undefined;
}

/** The relationship target by which `basePart` names `targetPart`; the inverse of `resolveTarget`. */
export function relativeTarget(basePart: string, targetPart: string): string {
  const folders = foldersOf(basePart);
  const pieces = targetPart.split("/").filter(Boolean);
  let shared = 0;
  while (shared < folders.length && folders[shared] === pieces[shared]) shared++;
  return [...folders.slice(shared).map(() => ".."), ...pieces.slice(shared)].join("/");
}

function foldersOf(partPath: string): string[] {
  return partPath.split("/").slice(0, -1).filter(Boolean);
}
