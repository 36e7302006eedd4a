/** Turns a project's list of files into the rows of a tree. */
import type { ProjectEntry } from "../../../../shared/conversation/index.ts";
import { folderOf, groupBy, isFoundIn, normalizePath } from "../../../../shared/index.ts";

interface TreeRow extends ProjectEntry {
  readonly depth: number;
  readonly isExpanded: boolean;
}

const NAMES = new Intl.Collator("zh", { numeric: true });

export function nameMatches({ name }: { readonly name: string }, query: string): boolean {
  return isFoundIn([name], query);
}

/** The path itself, and all folders between it and the project's root. */
function ancestry(path: string, projectRoot: string): string[] {
  const paths: string[] = [];
  const rootLength = normalizePath(projectRoot).length;
  for (let one = normalizePath(path); one.length > rootLength; one = folderOf(one)) paths.push(one);
  return paths;
}

/** Filters the tree by a search: entries that match, the folders above them, and everything in matching folders. */
export function filterFileTree(entries: readonly ProjectEntry[], query: string, projectRoot: string): ProjectEntry[] {
  const matching = new Set(entries.filter((entry) => nameMatches(entry, query)).map(({ path }) => normalizePath(path)));
  const leading = new Set([...matching].flatMap((path) => ancestry(path, projectRoot)));
  return entries.filter(
    ({ path }) => leading.has(normalizePath(path)) || ancestry(path, projectRoot).some((one) => matching.has(one)),
  );
}

/** The visible rows from top to bottom. Folders come first. */
export function treeRows(
  entries: readonly ProjectEntry[],
  projectRoot: string,
  isOpen: (folder: ProjectEntry, depth: number) => boolean,
): TreeRow[] {
  const byFolder = groupBy(entries, ({ path }) => normalizePath(folderOf(path)));
  const rowsIn = (folder: string, depth: number): TreeRow[] =>
    (byFolder.get(normalizePath(folder)) ?? [])
      .toSorted(
        (one, other) => Number(other.isDirectory) - Number(one.isDirectory) || NAMES.compare(one.name, other.name),
      )
      .flatMap((entry) => {
        const isExpanded = entry.isDirectory && isOpen(entry, depth);
        return [{ ...entry, depth, isExpanded }, ...(isExpanded ? rowsIn(entry.path, depth + 1) : [])];
      });
  return rowsIn(projectRoot, 0);
}
