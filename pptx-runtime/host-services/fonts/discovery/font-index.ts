import { statSync } from "node:fs";
import { basename, join } from "node:path";
import { getOrCreate, orElse } from "../../../../shared/index.ts";
import { fontKey } from "../font-key.ts";
import { type FontFolders, listFolder } from "./font-folders.ts";

/** The computer's font files by name. Building this only lists folders, without reading any font. */
export interface FontIndex {
  /** The font files by the key of their names without extension. */
  readonly files: ReadonlyMap<string, string>;
  /** The cloud fonts by the key of the family's folder. */
  readonly cloud: ReadonlyMap<string, readonly string[]>;
  /** All font files, in order of precedence. */
  readonly paths: readonly string[];
  readonly privateDirs: readonly string[];
}

const FONT_EXTENSION_RE = /\.(?:ttf|otf|ttc|otc)$/i;
/** Matches the axes in the names of variable fonts, such as "NotoSans[wght].ttf". */
const AXES_RE = /\[[^\]]*\]$/;

export function buildIndex({ flat, cloudRoots, privateDirs }: FontFolders): FontIndex {
  const paths = flat.flatMap(fontFilesIn);
  const cloud = indexCloudFamilies(cloudRoots);
  return { files: indexStems(paths), cloud, paths: paths.concat(...cloud.values()), privateDirs };
}

function fontFilesIn(folder: string): string[] {
  return listFolder(folder)
    .filter((name) => FONT_EXTENSION_RE.test(name))
    .map((name) => join(folder, name))
    .filter((path) => orElse(() => statSync(path).isFile(), false));
}

function indexStems(paths: readonly string[]): Map<string, string> {
  const files = new Map<string, string>();
  for (const path of paths) {
    const key = fontKey(basename(path).replace(FONT_EXTENSION_RE, "").replace(AXES_RE, ""));
    if (!files.has(key)) files.set(key, path);
  }
  return files;
}

function indexCloudFamilies(roots: readonly string[]): Map<string, string[]> {
  const cloud = new Map<string, string[]>();
  for (const root of roots) {
    for (const family of listFolder(root)) {
      getOrCreate(cloud, fontKey(family), () => []).push(...fontFilesIn(join(root, family)));
    }
  }
  return cloud;
}
