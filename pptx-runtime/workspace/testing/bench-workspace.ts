/** A workspace to measure, over real files in a folder of its own. */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { OsDocumentOwnershipGuard, StableDocumentSource } from "../../../machine/index.ts";
import { NodeSlidesRenderResources } from "../../host-services/index.ts";
import { FileWorkspacePersistenceFactory } from "../../persistence/index.ts";
import { NativeSlidesWorkspace } from "../index.ts";
import { FIT_WIDTH, person } from "./edits.ts";

export async function benchWorkspace() {
  const folder = await mkdtemp(join(tmpdir(), "quorvel-bench-"));
  const ownership = new OsDocumentOwnershipGuard({ lockDirectory: join(folder, "locks") });
  const workspace = new NativeSlidesWorkspace({
    source: new StableDocumentSource(),
    ownership,
    persistenceFactory: new FileWorkspacePersistenceFactory({ rootDirectory: join(folder, "recovery"), ownership }),
    renderResources: new NodeSlidesRenderResources(),
  });
  let files = 0;
  return {
    workspace,
    /** Writes a deck to a file, and returns its path. */
    async put(deck: Uint8Array): Promise<string> {
      const path = join(folder, `${files++}.pptx`);
      await writeFile(path, deck);
      return path;
    },
    open: async (path: string) => (await workspace.open(person(), { path, fitWidthPx: FIT_WIDTH })).accessToken,
    async end(): Promise<void> {
      await ownership.dispose();
      await rm(folder, { recursive: true, force: true });
    },
  };
}
