import { mkdir, realpath, stat } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, parse, resolve } from "node:path";
import { errorCode, twoDigits } from "../../shared/index.ts";
import type { DiskStamp } from "./disk-stamp.ts";
import type { StableDocumentSource } from "./document-source.ts";
import { liesIn, unlessMissing } from "./file-system.ts";
import { type DocumentOwnershipGuard, MAIN_PROCESS_SURFACE, type OwnershipLease } from "./ownership-guard.ts";

export interface SaveGrant {
  /** The folder with an agent's files: the sources in `input`, and the results in `output`. */
  readonly workspacePath: string;
  readonly sourceRole: "input" | "output" | "upload";
  /** The folder that must contain an uploaded file. */
  readonly readRoot?: string | undefined;
  /** The conversation that is told about the results. */
  readonly threadId?: string | undefined;
}

/** The target of "Save As", with its lease. */
export interface SaveAsTarget {
  readonly targetPath: string;
  readonly targetKey: string;
  readonly targetLease: OwnershipLease;
  /** The stamp of the file when it was chosen. Undefined if there was none. */
  readonly expectedStamp?: DiskStamp;
}

const MAX_OUTPUT_NAMES = 10_000;
const ALWAYS_PROTECTED = /(?:^|[\\/])(?:input|data[\\/]uploads)[\\/]/i;
const TRAILING_TIMESTAMP = /_\d{8}_\d{6}$/;

/**
 * Protects the source files of agents. Changes to a protected presentation are saved to a new file with a timestamp, in
 * the `output` folder of its workspace. Files in that folder are edited directly, so that there is only one result. The
 * errors are worded for people.
 */
export class WorkspaceSavePolicy {
  readonly #source: StableDocumentSource;
  readonly #ownership: DocumentOwnershipGuard;
  readonly #workspaceBySource = new Map<string, string>();
  readonly #grants = new Map<string, SaveGrant>();
  readonly #protectedRoots = new Set<string>();

  constructor(options: { source: StableDocumentSource; ownership: DocumentOwnershipGuard }) {
    this.#source = options.source;
    this.#ownership = options.ownership;
  }

  async registerSource(sourcePath: string, grant: SaveGrant): Promise<void> {
    if (!isAbsolute(sourcePath) || !isAbsolute(grant.workspacePath)) throw new Error("保存工作区必须是绝对路径");
    const [source, workspace] = await Promise.all([realpath(sourcePath), realpath(grant.workspacePath)]);
    if (!(await stat(workspace)).isDirectory()) throw new Error("保存工作区不可用");
    const input = join(workspace, "input");
    this.#protectedRoots.add(input);

    if (grant.sourceRole === "output") {
      if (!liesInFolder(source, join(workspace, "output"))) throw new Error("产物不属于授权output目录");
      this.#workspaceBySource.delete(source);
      this.#grants.set(source, grant);
      return;
    }
    if (grant.sourceRole !== "input") await this.#protectUpload(source, grant.readRoot);
    else if (!liesInFolder(source, input)) throw new Error("底稿不属于授权input目录");
    if ((this.#workspaceBySource.get(source) ?? workspace) !== workspace) {
      throw new Error("该源文件已绑定另一保存工作区");
    }
    this.#workspaceBySource.set(source, workspace);
    this.#grants.set(source, grant);
  }

  /** The latest grant for this file. */
  grantOf(path: string): SaveGrant | undefined {
    return this.#grants.get(path);
  }

  /**
   * Whether the person has to choose where changes are saved, because the file is protected and belongs to no known
   * conversation.
   */
  lacksWorkspace(path: string): boolean {
    return this.isProtectedSource(path) && !this.#workspaceBySource.has(path);
  }

  /** Whether a file is protected. This only depends on its path, whose links aren't resolved. */
  isProtectedSource(path: string): boolean {
    const absolute = resolve(path);
    return (
      this.#workspaceBySource.has(absolute) ||
      ALWAYS_PROTECTED.test(absolute) ||
      [...this.#protectedRoots].some((root) => liesInFolder(absolute, root))
    );
  }

  async assertWritableTarget(path: string): Promise<void> {
    const target = (await unlessMissing(realpath(path))) ?? join(await realpath(dirname(path)), basename(path));
    if (this.isProtectedSource(target))
      throw new Error("PROTECTED_SOURCE: 上传存档和input底稿不可覆盖，请保存到output");
  }

  /** Finds a free name for the changes to a registered source, and leases it for the caller. The file isn't created. */
  async reserveTarget(sourcePath: string, actorId: string): Promise<SaveAsTarget> {
    const output = await this.outputFolder(sourcePath);
    const stem = parse(sourcePath).name.replace(TRAILING_TIMESTAMP, "").normalize("NFC");
    const name = `${stem}_${outputTimestamp(new Date())}`;
    for (let n = 0; n < MAX_OUTPUT_NAMES; n++) {
      const target = await this.#reserveIfFree(join(output, n === 0 ? `${name}.pptx` : `${name} (${n}).pptx`), actorId);
      if (target) return target;
    }
    throw new Error("无法分配新的output文件名");
  }

  /** The folder for the changes to a registered source. */
  async outputFolder(sourcePath: string): Promise<string> {
    const workspace = this.#workspaceBySource.get(sourcePath);
    if (!workspace) throw new Error("PROTECTED_SOURCE: 缺少此底稿所属会话的保存授权，请从会话中重新打开");
    if ((await realpath(workspace)) !== workspace) throw new Error("保存工作区路径已改变");
    const output = join(workspace, "output");
    await mkdir(output, { recursive: true });
    const real = await realpath(output);
    if (!liesIn(output, real) || !liesIn(real, output)) throw new Error("output目录不能经过符号链接");
    return real;
  }

  async #protectUpload(source: string, readRoot: string | undefined): Promise<void> {
    if (!readRoot) throw new Error("上传存档缺少授权读取范围");
    const root = await realpath(readRoot);
    if (!liesInFolder(source, root)) throw new Error("上传存档不属于授权读取范围");
    this.#protectedRoots.add(root);
  }

  async #reserveIfFree(targetPath: string, actorId: string): Promise<SaveAsTarget | undefined> {
    const { identity, expectedStamp } = await this.#source.identifySaveTarget(targetPath);
    const targetLease = expectedStamp ? undefined : await this.#leaseUnlessOwned(identity.key, actorId);
    if (!targetLease) return undefined;
    let reserved: SaveAsTarget | undefined;
    try {
      const again = await this.#source.identifySaveTarget(targetPath);
      if (again.expectedStamp) return undefined;
      if (again.identity.key !== identity.key || again.identity.canonicalPath !== targetPath) {
        throw new Error("保存目标在分配过程中发生变化");
      }
      reserved = { targetPath, targetKey: identity.key, targetLease };
      return reserved;
    } finally {
      if (!reserved) await this.#ownership.release(targetLease);
    }
  }

  async #leaseUnlessOwned(key: string, actorId: string): Promise<OwnershipLease | undefined> {
    try {
      return await this.#ownership.acquire(key, { processId: process.pid, surface: MAIN_PROCESS_SURFACE, actorId });
    } catch (error) {
      if (errorCode(error) === "DOCUMENT_OWNED_BY_OTHER_PROCESS") return undefined;
      throw error;
    }
  }
}

/** Whether a path is inside a folder. The folder itself doesn't count. */
export function liesInFolder(path: string, folder: string): boolean {
  return liesIn(folder, path) && !liesIn(path, folder);
}

/** The local time in the form YYYYMMDD_HHMMSS. */
function outputTimestamp(time: Date): string {
  const day = [time.getFullYear(), time.getMonth() + 1, time.getDate()];
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()];
  return [day, clock].map((parts) => parts.map(twoDigits).join("")).join("_");
}
