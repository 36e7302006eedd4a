/** The files of a skill, in the program or on disk. */
import { lstat, readFile } from "node:fs/promises";
import { join } from "node:path";
import { SKILL_LIMITS, type SkillFileNode, skillFilePath } from "../../shared/conversation/index.ts";
import { entriesBelow, pathFrom } from "../files/index.ts";

interface SkillFile {
  /** The file's path, with "/" as separator. */
  readonly path: string;
  readonly size: number;
}

export interface SkillFiles {
  list(): Promise<SkillFile[]>;
  /** Reads a file. Undefined if it isn't in the list. */
  read(path: string): Promise<Buffer | undefined>;
}

/** The files in a folder. Links are left out, so nothing outside of the folder is read. */
export function filesIn(folder: string): SkillFiles {
  async function list(): Promise<SkillFile[]> {
    const files: SkillFile[] = [];
    for await (const { path, entry } of entriesBelow(folder)) {
      const name = pathFrom(folder, path);
      if (!entry.isFile() || !skillFilePath(name)) continue;
      files.push({ path: name, size: (await lstat(path)).size });
      // The limit also applies to folders that were filled manually.
      if (files.length === SKILL_LIMITS.maxFiles) break;
    }
    return files;
  }
  return {
    list,
    async read(path) {
      const file = (await list()).find((one) => one.path === path);
      return file && file.size <= SKILL_LIMITS.maxFileBytes ? readFile(join(folder, path)) : undefined;
    },
  };
}

export function givenFiles(contents: Readonly<Record<string, string>>): SkillFiles {
  const files = new Map(Object.entries(contents).map(([path, text]) => [path, Buffer.from(text)]));
  return {
    list: async () => Array.from(files, ([path, { length: size }]) => ({ path, size })),
    read: async (path) => files.get(path),
  };
}

/** The files as a tree. Folders come first, and everything is sorted by name. */
export function treeOf(files: readonly SkillFile[], folder = ""): SkillFileNode[] {
  const below = files.filter(({ path }) => path.startsWith(folder));
  const names = new Set(below.map(({ path }) => path.slice(folder.length).split("/", 1)[0] ?? ""));
  const nodes = Array.from(names, (name): SkillFileNode => {
    const path = folder + name;
    const file = below.find((one) => one.path === path);
    return file
      ? { type: "file", name, path, size: file.size }
      : { type: "folder", name, path, children: treeOf(below, `${path}/`) };
  });
  const inOrder = ({ type, name }: SkillFileNode) => `${type === "folder" ? 0 : 1}${name.toLowerCase()}`;
  return nodes.sort((one, other) => (inOrder(one) < inOrder(other) ? -1 : 1));
}
