/** Which files of the project a page may mean by what it writes. */
import { folderOf, isAbsolutePath, toProjectRelativePath } from "../../../shared/index.ts";

/** Paths in this folder are relative to the project, with "/" between their parts; "" is the project itself. */
export interface Place {
  readonly projectPath: string;
  readonly folder: string;
  /** Of a style sheet from the web. */
  readonly address?: string;
}

/** An address with a scheme, or of another machine. A drive letter is no scheme. */
const ELSEWHERE = /^([a-z][a-z\d+.-]+:|[\\/]{2})/i;

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Nothing when it climbs out of the project. */
function joined(folder: string, path: string): string | undefined {
  const parts: string[] = [];
  for (const part of `${folder}/${path}`.split(/[\\/]/)) {
    if (part === ".." && parts.pop() === undefined) return undefined;
    if (!/^\.{0,2}$/.test(part)) parts.push(part);
  }
  return parts.join("/");
}

/** The likelier one first. Agents often write a path as seen from the folder above their page. */
export function candidatesFor(reference: string, { projectPath, folder }: Place): string[] {
  const path = decoded(reference.trim().replace(/[?#].*/s, ""))
    .replace(/^file:\/\/(?=\/)/i, "")
    .replace(/^\/(?=[a-z]:[\\/])/i, "");
  if (!path || ELSEWHERE.test(path)) return [];
  const inProject = isAbsolutePath(path) && toProjectRelativePath(path, projectPath);
  const paths = inProject ? [inProject] : [joined(folder, path), joined(folderOf(folder), path)];
  return [...new Set(paths)].flatMap((one) => (one && !one.includes("\0") && toProjectRelativePath(one)) || []);
}

/** What a reference means on the web, if it does. */
export function webAddressOf(reference: string, { address }: Pick<Place, "address">): string | undefined {
  const written = reference.trim();
  if (!address && !/^(https?:)?\/\//i.test(written)) return undefined;
  const base = address ?? "https://host";
  const url = URL.canParse(written, base) ? new URL(written, base) : undefined;
  return url && /^https?:$/.test(url.protocol) ? url.href : undefined;
}

/** Where the references in a file start, or in a style sheet from the web. */
export function placeOf(path: string, projectPath: string): Place {
  return webAddressOf(path, {}) ? { projectPath, folder: "", address: path } : { projectPath, folder: folderOf(path) };
}

/** Where they start under a `base` element; nowhere in the project, if that names the web. */
export function placeUnder(base: string, place: Place): Place | undefined {
  if (!base || base.endsWith("..")) return base ? placeUnder(`${base}/`, place) : place;
  const [path] = candidatesFor(base.replace(/[^/]*$/, "index.html"), place);
  return path === undefined ? undefined : placeOf(path, place.projectPath);
}
