/** Resolves the path that a model gives to the real one. Outside the project folder, the person has to agree. */
import type { Stats } from "node:fs";
import { stat } from "node:fs/promises";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { unlessMissing } from "../../machine/index.ts";
import { PathSchema } from "../../shared/conversation/index.ts";
import { privateFolder } from "../base/index.ts";
import { liesIn, liesInSiteFolder, realLocation, refuseImpossibleName } from "../files/index.ts";
import { authorize, type Permission, standingAnswer } from "../interactions/index.ts";
import { skillsFolder } from "../skills/index.ts";
import { similarFiles } from "./similar-files.ts";
import type { ToolContext } from "./tool.ts";

export const pathInput = PathSchema.describe("Relative to the project folder, absolute, or from ~/");
/** The schema of paths for tools that can't ask for permission. */
export const projectPathInput = PathSchema.describe("Within the project folder, and relative to it");

const HOW_TO_GET_IT =
  "If the person means a file of their own there, ask them to attach it here, and change that copy. A presentation or workbook that they open in the editor beside the conversation can be changed in place. New files go to output/.";

/** Resolves a path, which need not exist. Without a permission to ask for, paths outside the project folder are refused. */
export function reach(context: ToolContext, path: string, outside?: Permission): Promise<string> {
  return reachPlace(context, path, outside, async () => {});
}

/** Resolves the path of an existing file. The person isn't asked about a path that a model got slightly wrong. */
export function reachExisting(context: ToolContext, path: string, outside: Permission): Promise<string> {
  return reachPlace(context, path, outside, async (place) => {
    const isAsked = standingAnswer(context.backend, context.thread.id, outside, place) === "ask";
    if (!isAsked || isNetworkShare(place) || (await unlessMissing(stat(place)))) return;
    throw await missingFile(context, place, path);
  });
}

async function reachPlace(
  context: ToolContext,
  path: string,
  outside: Permission | undefined,
  beforeAsking: (place: string) => Promise<void>,
): Promise<string> {
  const { backend, thread } = context;
  const admit = async (place: string) => {
    // Text that is written into a skill would be sent to every agent from then on.
    const isPrivate = [privateFolder, skillsFolder].some((folderOf) => liesIn(folderOf(backend.settings), place));
    if (liesIn(thread.projectPath, place) && !isPrivate) return;
    // The person's web pages don't belong to a single conversation, like scheduled tasks.
    if (outside && liesInSiteFolder(backend.settings, place)) return;
    if (isPrivate) throw new Error(`${path} lies outside the project folder, where the program keeps its own files`);
    if (!outside) throw new Error(`${path} lies outside the project folder. ${HOW_TO_GET_IT}`);
    await beforeAsking(place);
    await authorize(context, outside, place);
  };
  const named = /^~([\\/]|$)/.test(path) ? join(homedir(), path.slice(1)) : resolve(thread.projectPath, path);
  // Checking the path would send a request to another computer, and tell it who is asking.
  if (isNetworkShare(named)) await admit(named);
  // Errors about a place outside the project are only for the person, who is asked about the real one; the model learns
  // of them afterwards.
  const real = await realLocation(named).catch(async (error) => {
    await admit(named);
    throw error;
  });
  if (real !== named || !isNetworkShare(named)) await admit(real);
  refuseImpossibleName(real);
  return real;
}

/**
 * Asks for permission to load an address from the web, since that sends all data in it to its host. Returns false if it
 * isn't an address.
 */
export async function allowWebFile(context: ToolContext, address: string): Promise<boolean> {
  if (!/^https?:/i.test(address)) return false;
  if (URL.canParse(address)) await authorize(context, "load-from-web", new URL(address).host, address);
  return true;
}

function isNetworkShare(path: string): boolean {
  return /^[\\/]{2}/.test(path);
}

/** The status of a file. Throws for a folder, a device or a pipe, and if there is nothing. */
export async function fileStatus(context: ToolContext, real: string, asNamed: string): Promise<Stats> {
  const status = await unlessMissing(stat(real));
  if (status?.isFile()) return status;
  if (status) throw new Error(`${asNamed} is not a file`);
  throw await missingFile(context, real, asNamed);
}

async function missingFile(context: ToolContext, real: string, asNamed: string): Promise<Error> {
  const there = await similarFiles(context, real);
  return new Error(`${asNamed} does not exist${there.length > 0 ? `, but there is ${there.join(" and ")}` : ""}`);
}
