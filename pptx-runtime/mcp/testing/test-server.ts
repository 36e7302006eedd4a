/** Runs the server with a real workspace. Its editors are accesses of a person without a window. */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { ended } from "../../../shared/index.ts";
import { FIT_WIDTH, person } from "../../workspace/testing/edits.ts";
import { testHost } from "../../workspace/testing/test-workspace.ts";
import type { AdapterOptions } from "../adapter/records.ts";
import {
  LIVE_MCP_PROCESS_TOKEN_HEADER,
  LiveMcpSessionAdapter,
  type LivePptxMcpServerOptions,
  type OpenedCopyAccess,
  startLivePptxMcpServer,
} from "../index.ts";
import { connectAgent, postJson } from "./agent.ts";

export const PROCESS_TOKEN = "p".repeat(32);
export const AS_BACKEND = { [LIVE_MCP_PROCESS_TOKEN_HEADER]: PROCESS_TOKEN };

type Options = Partial<LivePptxMcpServerOptions> & {
  adapterOptions?: Partial<AdapterOptions>;
  workspaceOptions?: Parameters<typeof testHost>[0];
};

export async function testServer({ adapterOptions, workspaceOptions, ...options }: Options = {}) {
  const host = testHost(workspaceOptions);
  const { workspace, folder } = host;
  const workspaceRoot = join(folder, "work");
  /** The editors by surface id, which is the path of the file. The last one has the focus. */
  const editors = new Map<string, OpenedCopyAccess>();

  async function show(workingPath: string): Promise<OpenedCopyAccess> {
    const { accessToken, documentId } = await workspace.open(person(), { path: workingPath, fitWidthPx: FIT_WIDTH });
    const copy = { sourceAccessToken: accessToken, documentId, workingPath, surface: { surfaceId: workingPath } };
    editors.set(workingPath, copy);
    return copy;
  }

  const adapter = new LiveMcpSessionAdapter({ workspace, now: options.now, ...adapterOptions });
  const server = await startLivePptxMcpServer({
    adapter,
    processToken: PROCESS_TOKEN,
    port: 0,
    env: {},
    resolveSourceAccessToken: (surface) =>
      (surface ? editors.get(surface.surfaceId) : [...editors.values()].at(-1))?.sourceAccessToken,
    openPptxCopy: async (path) => editors.get(path) ?? show(path),
    async switchPptxCopy(path, { expectedDocumentId }, hooks) {
      const previous = [...editors.values()].find(({ documentId }) => documentId === expectedDocumentId);
      const candidate = await show(path);
      await hooks.prepare(candidate);
      hooks.enterCommit();
      await workspace.beginCloseAccess(previous?.sourceAccessToken ?? "");
      hooks.commit();
      return candidate;
    },
    ...options,
  });
  onTestFinished(() => ended(server.close()));

  const post = (route: string, headers: Record<string, string>, body?: unknown) =>
    postJson(server.url, route, headers, body);
  const put = (name: string, content: Uint8Array | string) => host.put(join("work", name), Buffer.from(content));
  await put("output/.keep", "");

  async function connect(capability?: string) {
    const agent = await connectAgent(server.url, capability);
    onTestFinished(agent.close);
    return agent;
  }

  async function lease(fields: object = {}): Promise<string> {
    const { json } = await post("/bootstrap", AS_BACKEND, { allowOpen: true, clientId: "c", workspaceRoot, ...fields });
    return json.capability;
  }

  return { ...server, host, workspace, workspaceRoot, adapter, editors, show, post, put, connect, lease };
}

/** An agent with a lease on a deck, which a person has open as well. */
export async function agentOn(deck: Uint8Array, options?: Options) {
  const server = await testServer(options);
  const path = await server.put("output/deck.pptx", deck);
  const { sourceAccessToken: human } = await server.show(path);
  const token = await server.lease();
  const agent = await server.connect(token);
  await agent.call("open_pptx", { workingPath: path, requestId: "open" });
  const snapshot = () => server.workspace.querySnapshot(human);

  return {
    ...server,
    agent,
    path,
    human,
    token,
    snapshot,
    /** The texts of a page's elements for the person. Runs are separated by "|". */
    texts: (slideIndex: number) =>
      server.workspace
        .querySlideState(human, slideIndex)
        .elements.flatMap(({ paragraphs = [] }) => paragraphs.map(({ runs }) => runs.map(({ text }) => text).join("|")))
        .filter(Boolean),
    async saved(): Promise<Uint8Array> {
      return readFile((await agent.callAtRevision("save_pptx")).json.workingPath);
    },
  };
}
