/** Finds the files of a project that a page refers to. */
import { folderOf, isAbsolutePath, toProjectRelativePath } from "../../../shared/index.ts";

/**
 * The base of references. Its path is relative to the project, with "/" between its parts, and is empty for the
 * project's own folder.
 */
export interface Place {
  readonly projectPath: string;
  readonly folder: string;
  /** The address of a style sheet from the web. */
  readonly address?: string;
}

/** Matches addresses with a scheme and those of other computers. A drive letter isn't a scheme. */
const ELSEWHERE = /^([a-z][a-z\d+.-]+:|[\\/]{2})/i;

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Undefined if the path leads out of the project. */
function joined(folder: string, path: string): string | undefined {
  const parts: string[] = [];
  for (const part of `${folder}/${path}`.split(/[\\/]/)) {
    if (part === ".." && parts.pop() === undefined) return undefined;
    if (!/^\.{0,2}$/.test(part)) parts.push(part);
  }
  return parts.join("/");
}

/**
 * The possible paths of a reference, the more probable one first. Agents often write paths relative to the folder above
 * their page.
 */
export function candidatesFor(reference: string, { projectPath, folder }: Place): string[] {
  const path = decoded(reference.trim().replace(/[?#].*/s, ""))
    .replace(/^file:\/\/(?=\/)/i, "")
    .replace(/^\/(?=[a-z]:[\\/])/i, "");
  if (!path || ELSEWHERE.test(path)) return [];
  const inProject = isAbsolutePath(path) && toProjectRelativePath(path, projectPath);
  const paths = inProject ? [inProject] : [joined(folder, path), joined(folderOf(folder), path)];
  return [...new Set(paths)].flatMap((one) => (one && !one.includes("\0") && toProjectRelativePath(one)) || []);
}

/** The web address that a reference leads to, if any. */
export function webAddressOf(reference: string, { address }: Pick<Place, "address">): string | undefined {
  const written = reference.trim();
  if (!address && !/^(https?:)?\/\//i.test(written)) return undefined;
  const base = address ?? "https://host";
  const url = URL.canParse(written, base) ? new URL(written, base) : undefined;
  return url && /^https?:$/.test(url.protocol) ? url.href : undefined;
}

/** The base of the references in a file. */
export function placeOf(path: string, projectPath: string): Place {
  return webAddressOf(path, {}) ? { projectPath, folder: "", address: path } : { projectPath, folder: folderOf(path) };
}

/** The base of references if the page has a `base` element. Undefined if that leads to the web. */
export function placeUnder(base: string, place: Place): Place | undefined {
  if (!base || base.endsWith("..")) return base ? placeUnder(`${base}/`, place) : place;
  const [path] = candidatesFor(base.replace(/[^/]*$/, "index.html"), place);
  return path === undefined ? undefined : placeOf(path, place.projectPath);
}
