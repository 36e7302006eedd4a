/** A workspace over real files, locks and recovery data, all in one folder that lasts as long as the test. */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setImmediate as nextTask } from "node:timers/promises";
import { onTestFinished } from "vitest";
import {
  OsDocumentOwnershipGuard,
  type SaveAsTarget,
  StableDocumentSource,
  WorkspaceSavePolicy,
} from "../../../machine/index.ts";
import { compact, deferred, errorCode } from "../../../shared/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { FileWorkspacePersistenceFactory, RecoveryCoordinator } from "../../persistence/index.ts";
import { scratchFolder } from "../../testing/scratch.ts";
import { NativeSlidesWorkspace, type WorkspaceEvent, type WorkspaceOptions } from "../index.ts";
import { deckWithEdges, edgesInFile, edgesShown, FIT_WIDTH, person } from "./edits.ts";

const OWNER = { processId: process.pid, surface: "test" };

export function testHost(options: Partial<WorkspaceOptions> = {}, folder = scratchFolder()) {
  const source = new StableDocumentSource();
  const ownership = new OsDocumentOwnershipGuard({ lockDirectory: join(folder, "locks") });
  onTestFinished(() => ownership.dispose());
  const rootDirectory = join(folder, "recovery");
  const interceptors = new Map<string, () => unknown>();
  const hooks = {
    async before(step: string) {
      const intercept = interceptors.get(step);
      interceptors.delete(step);
      await intercept?.();
    },
  };
  const factory = new FileWorkspacePersistenceFactory({
    rootDirectory,
    legacyRootDirectory: join(folder, "legacy"),
    ownership,
    coordinatorHooks: hooks,
  });
  const persistenceFactory: WorkspaceOptions["persistenceFactory"] = {
    async create(document) {
      const port = await factory.create(document);
      return { ...port, writeCleanClose: () => hooks.before("clean-close").then(port.writeCleanClose) };
    },
  };
  const savePolicy = new WorkspaceSavePolicy({ source, ownership });

  return {
    folder,
    source,
    ownership,
    savePolicy,
    workspace: new NativeSlidesWorkspace({ source, ownership, persistenceFactory, savePolicy, ...options }),
    async put(name: string, bytes: Uint8Array): Promise<string> {
      const path = join(folder, name);
      await mkdir(dirname(path), { recursive: true });
      await writeFile(path, bytes);
      return path;
    },
    async target(name: string): Promise<SaveAsTarget> {
      const { identity, expectedStamp } = await source.identifySaveTarget(join(folder, name));
      const targetLease = await ownership.acquire(identity.key, OWNER);
      return compact({ targetPath: identity.canonicalPath, targetKey: identity.key, targetLease, expectedStamp });
    },
    /** Makes persistence fail the next time that it reaches this step. */
    failAt(step: string, code: string): void {
      interceptors.set(step, () => Promise.reject(Object.assign(new Error(code), { code })));
    },
    /** Pauses persistence the next time that it reaches this step. */
    holdAt(step: string) {
      const [reached, released] = [deferred(), deferred()];
      interceptors.set(step, () => {
        reached.resolve();
        return released.promise;
      });
      return { reached: reached.promise, release: () => released.resolve() };
    },
    /** Returns what the next start would recover for each document after this process has released its locks. */
    async recoverAll() {
      await ownership.dispose();
      const coordinator = new RecoveryCoordinator({ rootDirectory, ownership, owner: OWNER });
      const ids = (await readdir(rootDirectory)).filter((name) => name.startsWith("recovery-"));
      const results = [];
      for (const id of ids) {
        // An opening that never stored anything has nothing to recover.
        results.push(
          await coordinator.recover(id).catch((error) => ({ kind: "failed", code: errorCode(error) }) as const),
        );
        await ownership.dispose();
      }
      return results;
    },
  };
}

/** A person with a view on a deck, by default one whose pages have the edges 10, 20 and 30. */
export async function editing(options: Partial<WorkspaceOptions> & { deck?: Uint8Array; name?: string } = {}) {
  const { deck = deckWithEdges(10, 20, 30), name = "deck.pptx", ...workspaceOptions } = options;
  const host = testHost(workspaceOptions);
  const { workspace } = host;
  const path = await host.put(name, deck);
  const { accessToken: token, documentId } = await workspace.open(person(), { path, fitWidthPx: FIT_WIDTH });
  const events: WorkspaceEvent[] = [];
  const { viewToken } = await workspace.attachView(token, {
    fitWidthPx: FIT_WIDTH,
    sink: (event) => events.push(event),
  });
  const revision = () => workspace.documentMetrics(token).revision;
  /** The events since the last call. */
  const heard = async () => {
    await nextTask();
    return events.splice(0);
  };
  await heard();

  return {
    ...host,
    path,
    token,
    documentId,
    viewToken,
    revision,
    heard,
    edit: (...commands: OpRecord[]) => workspace.mutateBatch(token, { commands, expectedRevision: revision }),
    undo: () => workspace.undo(token, revision),
    redo: () => workspace.redo(token, revision),
    snapshot: () => workspace.querySnapshot(token),
    shown: () => edgesShown(workspace.querySnapshot(token)),
    onDisk: async (file = path) => edgesInFile(await readFile(file)),
  };
}

export function handleOf(status: object): string {
  if ("handle" in status && typeof status.handle === "string") return status.handle;
  throw new Error(`No handle in ${JSON.stringify(status)}`);
}

export function refusal(code: string, message?: string) {
  return compact({ code, message });
}
