/** The folders that a desktop program asks for. */
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";

export type AppPaths = Readonly<
  Record<"home" | "temp" | "appData" | "userData" | "desktop" | "documents" | "downloads" | "executable", string>
>;

export function appPaths(appName: string, userData: string | undefined): AppPaths {
  const home = homedir();
  const appData = appDataFolder(home);
  return {
    home,
    temp: tmpdir(),
    appData,
    userData: userData ?? join(appData, appName),
    desktop: join(home, "Desktop"),
    documents: join(home, "Documents"),
    downloads: join(home, "Downloads"),
    executable: process.execPath,
  };
}

function appDataFolder(home: string): string {
  if (process.platform === "win32") return process.env.APPDATA ?? join(home, "AppData", "Roaming");
  if (process.platform === "darwin") return join(home, "Library", "Application Support");
  return process.env.XDG_CONFIG_HOME || join(home, ".config");
}
