/**
 * Corrects the listing of folders that are synchronised by a cloud drive. Windows lists all of their entries as links.
 * Vitest only follows links one level deep, and would silently omit most tests. After importing this, the entries have
 * the types that `lstat` returns.
 */
import fs, { type Dirent, type ObjectEncodingOptions, type PathLike } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { join } from "node:path";

type Options = ObjectEncodingOptions & { readonly withFileTypes: true };
type Done = (error: NodeJS.ErrnoException | null, entries: Dirent[]) => void;

const list: (folder: PathLike, options: Options, done: Done) => void = fs.readdir;

function listTruly(folder: PathLike, options: Options, done: Done): void {
  list(folder, options, (error, entries) => {
    for (const entry of options.withFileTypes && entries ? entries : []) {
      if (!entry.isSymbolicLink()) continue;
      const status = fs.lstatSync(join(`${folder}`, entry.name), { throwIfNoEntry: false });
      if (!status) continue;
      entry.isSymbolicLink = () => status.isSymbolicLink();
      entry.isDirectory = () => status.isDirectory();
      entry.isFile = () => status.isFile();
    }
    done(error, entries);
  });
}

if (process.platform === "win32") {
  Object.assign(fs, { readdir: listTruly });
  syncBuiltinESMExports();
}
