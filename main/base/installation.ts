/** The program's location and how it was started. The entry determines this once and passes it on. */
import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import manifest from "../../package.json" with { type: "json" };
import { launchCommandOf } from "./restart-without-console.ts";

export interface Installation {
  readonly system: NodeJS.Platform;
  /** The folder with the scripts, the configuration files and, in an installed build, the release marker. */
  readonly root: string;
  /** The folder with the results of the build: `main/`, `pages/`, `bridges/` and `workers/`. */
  readonly buildFolder: string;
  readonly packaged: boolean;
  readonly version: string;
  /** The program and the arguments that start this entry again. */
  readonly launchCommand: readonly string[];
}

const RELEASE_MARKER = ".quorvel-release.json";
const MAX_FOLDERS_EXAMINED = 6;

/** The built main process is one flat folder inside the build folder. */
const BUILD_FOLDER = dirname(import.meta.dirname);

export function isReleaseRoot(folder: string): boolean {
  return existsSync(join(folder, RELEASE_MARKER));
}

/** The nearest folder with the release marker. In a checkout, the folder that contains the build. */
export function resolveProjectRoot(buildFolder = BUILD_FOLDER): string {
  let folder = buildFolder;
  for (let examined = 0; examined < MAX_FOLDERS_EXAMINED && folder !== "/"; examined++) {
    if (isReleaseRoot(folder)) return folder;
    folder = dirname(folder);
  }
  return dirname(buildFolder);
}

export function describeInstallation(): Installation {
  const root = resolveProjectRoot();
  return {
    system: process.platform,
    root,
    buildFolder: BUILD_FOLDER,
    packaged: isReleaseRoot(root),
    version: manifest.version,
    launchCommand: launchCommandOf(join(BUILD_FOLDER, "main", "entry.js"), process.platform),
  };
}

type Built = Pick<Installation, "buildFolder">;

export function pageFolder({ buildFolder }: Built, name: string): string {
  return join(buildFolder, "pages", name);
}

export function pagePath(installation: Built, name: string): string {
  return join(pageFolder(installation, name), "index.html");
}

/** The program's icon, a PNG. */
export function iconPath(installation: Built): string {
  return join(pageFolder(installation, "splash"), "icon.png");
}

export function bridgePath({ buildFolder }: Built, name: string): string {
  return join(buildFolder, "bridges", `${name}.js`);
}

/** The program built from `NAME.worker.ts`. */
export function workerPath({ buildFolder }: Built, name: string): string {
  return join(buildFolder, "workers", `${name}.js`);
}
