/** Finds the places where people usually look for their files, for the side of a picker. */
import { readdir } from "node:fs/promises";
import { basename, join } from "node:path";
import { ignore, within } from "../base/waiting.ts";
import { fileStatus, listDrives } from "../system/file-checks.ts";
import { userFolder } from "../system/user-folders.ts";

export interface Place {
  readonly label: string;
  readonly path: string;
  readonly kind: "desktop" | "documents" | "downloads" | "drive";
}

const DRIVE_PATIENCE_MS = 300;

/** Checks a drive, with a time limit for disks that are asleep and for unavailable servers. */
const driveStatus = (path: string) => within(DRIVE_PATIENCE_MS, "Looking at a drive", fileStatus(path)).catch(ignore);

const ownPlaces = (): readonly Place[] => [
  { label: "桌面", path: userFolder("desktop"), kind: "desktop" },
  { label: "文档", path: userFolder("documents"), kind: "documents" },
  { label: "下载", path: userFolder("downloads"), kind: "downloads" },
];

/**
 * The name of a folder for people. Their own folders often have other names on disk, which file managers don't show
 * either.
 */
export function folderLabel(path: string): string {
  return ownPlaces().find((place) => place.path === path)?.label ?? basename(path);
}

/** The places that exist. */
export async function usualPlaces(system = process.platform): Promise<Place[]> {
  const places = ownPlaces();
  const [found, drives] = await Promise.all([
    Promise.all(places.map(({ path }) => fileStatus(path))),
    system === "win32" ? listDrives(system, driveStatus) : mountedDrives(system),
  ]);
  return [
    ...places.filter((_, at) => found[at]?.isDirectory()),
    // The backslash at the end is left out, since people write "C:".
    ...drives.map((path) => ({ label: path.replace(/[\\/]$/, "").replace(/.*\//, ""), path, kind: "drive" as const })),
  ];
}

/** The drives that are mounted as folders, such as memory sticks, disks and servers. */
async function mountedDrives(system: NodeJS.Platform): Promise<string[]> {
  // The system's own answer would be an error while a company's directory of users is out of reach.
  const { USER = "" } = process.env;
  const holders = system === "darwin" ? ["/Volumes"] : [`/media/${USER}`, `/run/media/${USER}`];
  const names = await Promise.all(holders.map((holder) => readdir(holder).catch(ignore)));
  return holders.flatMap((holder, at) => (names[at] ?? []).sort().map((name) => join(holder, name)));
}
