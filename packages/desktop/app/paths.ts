/** The folders for the program's and its users' files. */
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { type UserFolder, userFolder } from "../system/user-folders.ts";
import { appDataFolder } from "./instance-address.mjs";

type PathName = "home" | "temp" | "appData" | "userData" | "executable" | Exclude<UserFolder, "desktop">;
export type AppPaths = Readonly<Record<PathName, string>>;

export function appPaths(appName: string, userData: string | undefined): AppPaths {
  const home = homedir();
  const appData = appDataFolder(home);
  return {
    home,
    temp: tmpdir(),
    appData,
    userData: userData ?? join(appData, appName),
    executable: process.execPath,
    // Windows needs a separate process to find out these folders, so this is only done if necessary.
    get documents() {
      return userFolder("documents");
    },
    get downloads() {
      return userFolder("downloads");
    },
  };
}
