/** Paths of parts in a package, and references between them. */

export const CONTENT_TYPES_PATH = "[Content_Types].xml";

/** The path of the relationships of a part. An empty path stands for the package itself. */
export function relsPathFor(partPath: string): string {
  const nameStart = partPath.lastIndexOf("/") + 1;
  return `${partPath.slice(0, nameStart)}_rels/${partPath.slice(nameStart)}.rels`;
}

/** Resolves the target of a relationship of `basePart`. Percent encoding isn't decoded. */
export function resolveTarget(basePart: string, target: string): string {
  if (target.startsWith("/")) return target.slice(1);
  const pieces = foldersOf(basePart);
  for (const piece of target.split("/")) {
    if (piece === "..") pieces.pop();
    else if (piece !== "" && piece !== ".") pieces.push(piece);
  }
  return pieces.join("/");
}

/** The extension of a path in lower case. Empty if it has none. */
export function extensionOf(path: string): string {
  const dot = path.lastIndexOf(".");
  return dot < 0 ? "" : path.slice(dot + 1).toLowerCase();
}

/** The part to which a relationships part belongs. This is the inverse of `relsPathFor`. */
export function sourcePartForRels(relsPath: string): string | undefined {
  if (relsPath === relsPathFor("")) return "";
  const match = /^(.*)\/_rels\/(.*)\.rels$/.exec(relsPath);
  return match ? `${match[1]}/${match[2]}` : undefined;
}

/** The target for a relationship from `basePart` to `targetPart`. This is the inverse of `resolveTarget`. */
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
