/** File paths of any system, for code without access to a file system. */

const DRIVE_OR_SHARE = /^([a-z]:\/|\/\/)/i;

const withSlashes = (path: string) => path.trim().replaceAll("\\", "/");

export function isAbsolutePath(path: string): boolean {
  return /^([a-z]:)?\//i.test(withSlashes(path));
}

/** Returns the same text for all spellings of a path. It serves as a key, and can't be displayed or opened. */
export function normalizePath(path: string): string {
  const plain = withSlashes(path)
    .replace(/(?<=[^/])\/+(\.\/+)*/g, "/")
    .replace(/(?<=.)\/$/, "");
  return DRIVE_OR_SHARE.test(plain) ? plain.toLowerCase() : plain;
}

export function isSamePath(one: string, other: string): boolean {
  return normalizePath(one) === normalizePath(other);
}

export function fileNameOf(path: string): string {
  return /([^\\/]*)[\\/]*$/.exec(path)?.[1] ?? path;
}

/** The file's name without its extension. */
export function stemOf(path: string): string {
  return fileNameOf(path).replace(/\.[^.]*$/, "");
}

export function folderOf(path: string): string {
  return path.replace(/[\\/]*[^\\/]*[\\/]*$/, "");
}

/** The files that the workbook editor opens. */
export const WORKBOOK_EXTENSIONS: readonly string[] = ["xlsx", "xlsm", "xls", "csv"];

export function isWorkbookPath(path: string): boolean {
  const [, extension = ""] = /[^\\/]\.([^.\\/]+)$/.exec(path) ?? [];
  return WORKBOOK_EXTENSIONS.includes(extension.toLowerCase());
}

/** Formats of documents that nothing here reads. As plain text they would only give gibberish. */
const SUCCESSORS: readonly (readonly [extensions: RegExp, successor: string])[] = [
  [/^(?:doc[mt]?|dot[mx]?|rtf|odt|wps)$/, "docx"],
  [/^(?:pptm?|pps[mx]?|pot[mx]?|odp|dps)$/, "pptx"],
  [/^(?:xlsb|ods|et)$/, "xlsx"],
  [/^ofd$/, "pdf"],
];

/** The format in which a document has to be saved anew before it can be read. */
export function successorOf(extension: string): string | undefined {
  return SUCCESSORS.find(([extensions]) => extensions.test(extension))?.[1];
}

/** The path with "/" between its parts. Undefined for a path that isn't clearly within the project. */
export function toProjectRelativePath(path: string, projectRoot?: string): string | undefined {
  let rest = withSlashes(path);
  if (isAbsolutePath(rest)) {
    const root = `${withSlashes(projectRoot ?? "").replace(/\/+$/, "")}/`;
    if (!projectRoot || !isSamePath(rest.slice(0, root.length), root)) return undefined;
    rest = rest.slice(root.length);
  }
  rest = rest.replace(/^\.\//, "");
  return rest.includes(":") || rest.split("/").some((part) => /^\.{0,2}$/.test(part)) ? undefined : rest;
}

/** Absolute paths are returned as they are. Relative ones must stay within the project. */
export function resolveInProject(path: string, projectRoot?: string): string | undefined {
  if (isAbsolutePath(path)) return path.trim();
  const relative = toProjectRelativePath(path);
  if (!relative || !projectRoot) return undefined;
  const separator = projectRoot.includes("\\") ? "\\" : "/";
  return [projectRoot.replace(/[\\/]+$/, ""), ...relative.split("/")].join(separator);
}
