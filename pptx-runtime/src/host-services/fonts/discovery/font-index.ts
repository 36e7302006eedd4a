import { statSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../../attempt.ts";
import { fontKey } from "../font-key.ts";
import { type FontFolders, listFolder } from "./font-folders.ts";

/** The machine's font files by name. Making it reads folder listings only, never a font. */
export interface FontIndex {
  /** By the key of the file's stem. */
  readonly files: ReadonlyMap<string, string>;
  /** By the key of the family's folder. */
  readonly cloud: ReadonlyMap<string, readonly string[]>;
  readonly privateDirs: readonly string[];
}

const FONT_EXTENSION_RE = /\.(?:ttf|otf|ttc|otc)$/i;
/** Variable fonts name their axes: "NotoSans[wght].ttf". */
const AXES_RE = /\[[^\]]*\]$/;

export function buildIndex({ flat, cloudRoots, privateDirs }: FontFolders): FontIndex {
  return { files: indexFiles(flat), cloud: indexCloudFamilies(cloudRoots), privateDirs };
}

function fontFileNames(folder: string): string[] {
  return listFolder(folder).filter((name) => FONT_EXTENSION_RE.test(name));
}

function indexFiles(folders: readonly string[]): Map<string, string> {
  const files = new Map<string, string>();
  for (const folder of folders) {
    for (const name of fontFileNames(folder)) {
      const key = fontKey(name.replace(FONT_EXTENSION_RE, "").replace(AXES_RE, ""));
      const path = join(folder, name);
      if (!files.has(key) && attempt(() => statSync(path).isFile())) files.set(key, path);
    }
  }
  return files;
}

function indexCloudFamilies(roots: readonly string[]): Map<string, string[]> {
  const cloud = new Map<string, string[]>();
  for (const root of roots) {
    for (const family of listFolder(root)) {
      const paths = fontFileNames(join(root, family)).map((name) => join(root, family, name));
      const key = fontKey(family);
      if (paths.length > 0) cloud.set(key, [...(cloud.get(key) ?? []), ...paths]);
    }
  }
  return cloud;
}
