/** Splits a folder's path into links to the folders above it. */
import type { FolderListing } from "../../../../../shared/conversation/index.ts";

interface PathCrumb {
  readonly label: string;
  /** The path of the folder to open. Empty for the home folder. */
  readonly path: string;
}

function isWindowsAbsolutePath(path: string): boolean {
  return /^[A-Za-z]:[\\/]/.test(path);
}

export function isWindowsListing(listing: FolderListing | undefined): boolean {
  if (!listing) return false;
  return [listing.current, listing.homePath].some(isWindowsAbsolutePath) || Array.isArray(listing.drives);
}

function stepsFrom(base: string, names: readonly string[], separator: string): PathCrumb[] {
  let path = base;
  return names.map((label) => {
    path += path.endsWith(separator) ? label : separator + label;
    return { label, path };
  });
}

export function buildPathCrumbs(path: string, homePath: string): PathCrumb[] {
  const separator = path.includes("\\") ? "\\" : "/";
  if (isWindowsAbsolutePath(path)) {
    const [drive = "", ...names] = path.split(/[\\/]/).filter(Boolean);
    const root = `${drive}\\`;
    // A path that is written with slashes keeps them after the drive.
    return [{ label: drive, path: root }, ...stepsFrom(separator === "/" ? `${drive}/` : root, names, separator)];
  }
  if (path === homePath || path.startsWith(homePath + separator)) {
    const names = path.slice(homePath.length).split(separator).filter(Boolean);
    return [{ label: "Home", path: "" }, ...stepsFrom(homePath, names, separator)];
  }
  const names = path.split(separator).filter(Boolean);
  if (path.startsWith("/")) return stepsFrom("", names, separator);
  // A network path begins with a computer's name, which isn't a folder that could be opened.
  const [computer = "", ...rest] = names;
  return stepsFrom(path.slice(0, path.indexOf(computer)) + computer, rest, separator);
}
