/** The permissions that people have given for more than one action. */
import { stat } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, join, parse } from "node:path";
import type { Backend } from "../base/index.ts";
import { liesIn, realLocation } from "../files/index.ts";
import { projectsFolder } from "../threads/index.ts";

/** What agents may only do with the person's permission, as requests and settings name it. The store calls it a `deed`. */
export const PERMISSIONS = {
  overwrite: "修改已有文件",
  "read-outside": "读取工作文件夹之外的文件",
  "list-outside": "查看工作文件夹之外的文件夹",
  "write-outside": "写入工作文件夹之外的文件",
  "use-connector": "使用连接器的工具",
  "load-from-web": "加载这个网站上的图片和文件",
  schedule: "安排以后自动运行的任务",
  unschedule: "停用或删除定时任务",
};
export type Permission = keyof typeof PERMISSIONS;

/**
 * The place for permissions to overwrite files in project folders. These are different for each thread, but a folder of
 * the person's own is a place of its own.
 */
const IN_PROJECTS = "";

/** Matches a mounted drive on systems without drive letters. */
const MOUNTED_DRIVE = /^\/(Volumes|mnt|media\/[^/]+|run\/media\/[^/]+)\/[^/]+$/;

export interface Reach {
  /** The place for which permission is granted, with everything below it. */
  readonly place: string;
  /** The place in words, for the person to decide on. */
  readonly inWords: string;
}

/**
 * The place that a lasting permission would cover. For a file that is its folder, unless that holds half of the
 * person's files.
 */
export async function reachOfGrant(backend: Backend, permission: Permission, path: string): Promise<Reach> {
  if (permission === "overwrite" && liesIn(projectsFolder(backend), path))
    return { place: IN_PROJECTS, inWords: "也适用于工作文件夹中的其他文件" };
  if (permission === "load-from-web") return { place: path, inWords: "适用于这个网站上的所有图片和文件" };
  if (permission === "schedule") return { place: path, inWords: "适用于以后安排的所有任务" };
  if (permission === "unschedule") return { place: path, inWords: "适用于所有定时任务" };
  if (permission === "use-connector") return { place: path, inWords: "只适用于这个工具" };
  if (permission === "list-outside" || (await isFolder(path)))
    return { place: path, inWords: "适用于这个文件夹及其子文件夹" };
  const folder = dirname(path);
  return (await isWide(backend, folder))
    ? { place: path, inWords: "只适用于这个文件" }
    : { place: folder, inWords: "适用于它所在的文件夹及其子文件夹" };
}

async function isFolder(path: string): Promise<boolean> {
  // Checking a network path would send a request to another computer.
  return (
    !/^[\\/]{2}/.test(path) &&
    (await stat(path).then(
      (status) => status.isDirectory(),
      () => false,
    ))
  );
}

/** The folders in the home folder where programs store personal data. */
const PROGRAM_DATA = ["", ".config", ".local/share", "Library/Application Support", "AppData/Roaming", "AppData/Local"];

/**
 * Tells whether a folder is too wide to be granted: it holds the browser's profile, other threads' projects, or a whole
 * drive.
 */
export async function isWide(backend: Backend, folder: string): Promise<boolean> {
  const homes = [homedir(), await realLocation(homedir())];
  const held = [
    ...homes.flatMap((home) => PROGRAM_DATA.map((name) => join(home, name))),
    projectsFolder(backend),
    parse(folder).root,
  ];
  return MOUNTED_DRIVE.test(folder) || held.some((inner) => liesIn(folder, inner));
}

export function keepGrant({ store }: Backend, threadId: string | null, permission: Permission, place: string): void {
  store.run(
    "INSERT INTO grants (thread_id, deed, place, given_at) VALUES (?, ?, ?, ?)",
    threadId,
    permission,
    place,
    Date.now(),
  );
}

export function isGranted(backend: Backend, threadId: string, permission: Permission, path: string): boolean {
  return backend.store
    .values("SELECT place FROM grants WHERE deed = ? AND (thread_id IS NULL OR thread_id = ?)", permission, threadId)
    .some((place) => liesIn(place === IN_PROJECTS ? projectsFolder(backend) : String(place), path));
}

/** Tells whether pages may load content from a host, in any thread. */
export function allowsWebHost({ store }: Backend, host: string): boolean {
  const grants = "SELECT 1 FROM grants WHERE deed = 'load-from-web' AND place = ? AND thread_id IS NULL";
  return store.values(grants, host).length > 0;
}
