/**
 * Starts the update's executor, a program of the installation that it replaces. So a copy runs from another folder. The
 * copy also has another name, since the installer ends all processes with the application's name.
 */
import type { ChildProcess } from "node:child_process";
import { randomBytes, randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { copyFile, mkdir, open, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { rename } from "@quorvel/service-host/held-files";
import { ended } from "../../../shared/index.ts";
import { type Installation, startDetached } from "../../base/index.ts";
import { updatesFolder } from "./updates-folder.ts";

export interface UpdateExecutorLaunch {
  /** The path of the copied runtime, which runs the copied script. */
  readonly executablePath: string;
  readonly scriptPath: string;
  readonly installerPath: string;
  readonly expectedVersion: string;
}

export interface DeferredUpdateEffect {
  readonly executable: string;
  /** The arguments, of which the first is the script. */
  readonly args: readonly string[];
}

const STAGED_RUNTIME = "LumaroUpdateExecutor.exe";
const BUNDLED_SCRIPT = join("scripts", "update-executor.mjs");

export async function stageUpdateExecutor(
  { root, system }: Pick<Installation, "root" | "system">,
  executorsRoot = join(updatesFolder(), "executors"),
): Promise<Pick<UpdateExecutorLaunch, "executablePath" | "scriptPath">> {
  const runtime = join(root, "tools", "node", system === "win32" ? "node.exe" : join("bin", "node"));
  const script = join(root, BUNDLED_SCRIPT);
  if (!existsSync(runtime)) throw new Error(`bundled update executor runtime missing: ${runtime}`);
  if (!existsSync(script)) throw new Error(`update executor script missing: ${script}`);
  const folder = join(executorsRoot, randomUUID());
  await mkdir(folder, { recursive: true });
  const staged = { executablePath: join(folder, STAGED_RUNTIME), scriptPath: join(folder, basename(script)) };
  await copyFile(runtime, staged.executablePath);
  await copyFile(script, staged.scriptPath);
  return staged;
}

export function deferredUpdateEffect(launch: UpdateExecutorLaunch): DeferredUpdateEffect {
  return {
    executable: launch.executablePath,
    args: [
      launch.scriptPath,
      ...["--installer", launch.installerPath],
      ...["--parent-pid", String(process.pid)],
      ...["--app-exe", process.execPath],
      ...["--expected-version", launch.expectedVersion],
    ],
  };
}

function startExecutor(effect: DeferredUpdateEffect, commitment: UpdateCommitment): Promise<ChildProcess> {
  const { markerPath, effectId, nonce } = commitment;
  const permission = ["--commit-marker", markerPath, "--effect-id", effectId, "--commit-nonce", nonce];
  return startDetached(effect.executable, [...effect.args, ...permission], true);
}

/** Starts an executor that may install as soon as this process has ended. Returns its process id. */
export async function spawnDeferredUpdateExecutor(launch: UpdateExecutorLaunch): Promise<number | undefined> {
  const commitment = createCommitment(launch.scriptPath);
  await publishCommitMarker(commitment);
  return (await startExecutor(deferredUpdateEffect(launch), commitment)).pid;
}

interface ArmedUpdate extends UpdateCommitment {
  readonly child: ChildProcess;
  isCommitted: boolean;
}

/**
 * Manages executors that have started and are waiting. They start early, to show that they can, so that a later commit
 * hardly ever fails.
 */
export class DeferredUpdateController {
  readonly #canCommit: () => boolean;
  readonly #armed = new Map<string, ArmedUpdate>();

  constructor(canCommit = () => true) {
    this.#canCommit = canCommit;
  }

  async arm(effect: DeferredUpdateEffect): Promise<string> {
    const [scriptPath] = effect.args;
    if (!scriptPath) throw new Error("The update executor script path is missing");
    const commitment = createCommitment(scriptPath);
    const child = await startExecutor(effect, commitment);
    const handle = `armed-update:${commitment.effectId}`;
    this.#armed.set(handle, { ...commitment, child, isCommitted: false });
    return handle;
  }

  /** Permits an executor to install. False if that isn't possible any more, in which case the executor was aborted. */
  async commit(handle: string): Promise<boolean> {
    const update = this.#find(handle);
    if (update.isCommitted) return true;
    if (!this.#canCommit()) {
      await this.abort(handle);
      return false;
    }
    await publishCommitMarker(update);
    update.isCommitted = true;
    return true;
  }

  async abort(handle: string): Promise<void> {
    const { child, markerPath, isCommitted } = this.#find(handle);
    if (isCommitted) throw new Error("A committed update effect cannot be aborted");
    this.#armed.delete(handle);
    // If the executor can't be killed, it exits by itself because its marker is missing.
    child.kill();
    await ended(rm(markerPath, { force: true }));
  }

  #find(handle: string): ArmedUpdate {
    const update = this.#armed.get(handle);
    if (!update) throw new Error("Unknown armed update handle");
    return update;
  }
}

/** The file that permits an executor to install. The executor waits for it. */
interface UpdateCommitment {
  readonly effectId: string;
  /** Distinguishes our own marker from one that another program has written. */
  readonly nonce: string;
  readonly markerPath: string;
}

function createCommitment(scriptPath: string): UpdateCommitment {
  const effectId = randomUUID();
  const markerPath = join(dirname(scriptPath), `commit-${effectId}.json`);
  return { effectId, nonce: randomBytes(32).toString("base64url"), markerPath };
}

/** Writes the marker in a single step, so that the executor never reads an incomplete one. */
async function publishCommitMarker({ markerPath, effectId, nonce }: UpdateCommitment): Promise<void> {
  const written = `${markerPath}.${process.pid}.tmp`;
  // An interrupted attempt may have left such a file, possibly with other access rights.
  await rm(written, { force: true });
  const file = await open(written, "wx", 0o600);
  try {
    await file.writeFile(JSON.stringify({ schemaVersion: 1, effectId, nonce, parentPid: process.pid }));
    await ended(file.sync());
  } finally {
    await file.close();
  }
  await rename(written, markerPath);
  if (process.platform !== "win32") await flushFolder(dirname(markerPath));
}

async function flushFolder(path: string): Promise<void> {
  const folder = await open(path);
  try {
    await folder.sync();
  } finally {
    await folder.close();
  }
}
