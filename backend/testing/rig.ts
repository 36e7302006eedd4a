/** A backend on an empty data root with a logged-in client and a scripted model. All of it ends with the test. */
import { lstatSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished, vi } from "vitest";
import type { JsonObject } from "../../ai-core/index.ts";
import { ScriptedModel } from "../../ai-core/testing/index.ts";
import { StringCipher } from "../../packages/desktop/system/string-cipher.ts";
import type { AuthorizationRequest, Send } from "../../shared/conversation/index.ts";
import type { Settings } from "../base/settings.ts";
import { startBackend } from "../start.ts";
import { CAPABILITY, Client } from "./client.ts";

export function temporaryFolder(): string {
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), "quorvel-backend-")));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 20 }));
  return folder;
}

export function until<T>(check: () => T | Promise<T>): Promise<T> {
  return vi.waitFor(check, { timeout: 60_000, interval: 15 });
}

/** In some cloud drives, folders and files are listed as links. `lstat` returns their real type. */
export function filesHolding(folder: string, text: string): string[] {
  return readdirSync(folder).flatMap((name) => {
    const path = join(folder, name);
    const status = lstatSync(path, { throwIfNoEntry: false });
    if (status?.isDirectory()) return filesHolding(path, text);
    return status?.isFile() && readFileSync(path).includes(text) ? [name] : [];
  });
}

export function clientOf(url: string, dataRoot: string): Client {
  const client = new Client(url, readFileSync(join(dataRoot, "backend", "certificate.pem"), "utf8"));
  onTestFinished(() => client.close());
  return client;
}

export async function scriptedModel(): Promise<ScriptedModel> {
  const model = await ScriptedModel.start();
  onTestFinished(() => model.close());
  return model;
}

type RigOptions = Pick<
  Settings,
  "examplesFolder" | "slidesServer" | "workbookServer" | "questionCountdownMs" | "configFolder"
> & {
  keyStore?: boolean;
};

export async function startRig({ keyStore = true, ...options }: RigOptions = {}) {
  const dataRoot = temporaryFolder();
  const pageFolder = join(dataRoot, "page");
  mkdirSync(join(pageFolder, "assets"), { recursive: true });
  writeFileSync(join(pageFolder, "index.html"), '<div id="root"></div>');
  writeFileSync(join(pageFolder, "assets", "main.js"), "start()");

  const settings = {
    dataRoot,
    projectRoot: dataRoot,
    pageFolder,
    webPort: 0,
    apiPort: 0,
    desktopCapability: CAPABILITY,
    ...options,
  };
  const start = () =>
    startBackend(settings, async () => (keyStore ? new StringCipher(Buffer.alloc(32, 7)) : undefined));
  let backend = await start();
  onTestFinished(() => backend.stop());
  const client = clientOf(backend.frontendUrl, dataRoot);
  await client.logIn();
  const restart = async () => {
    await backend.stop();
    backend = await start();
    client.url = backend.frontendUrl;
  };
  return { settings, dataRoot, apiUrl: backend.apiUrl, client, model: await scriptedModel(), restart };
}

export type Call = readonly [name: string, input: JsonObject];

/** An answer of the model that calls tools, all at once. */
export const step = (...calls: readonly Call[]) => ({ toolCalls: calls.map(([name, input]) => ({ name, input })) });

/** Like `startRig`, with a configured model and a thread. */
export async function threadWithModel(options?: RigOptions) {
  const rig = await startRig(options);
  const { client, model } = rig;
  await client.addModel(model.url);
  const { id, projectPath } = await client.newThread();

  /** Begins a turn in which the model makes these calls, and then answers. */
  async function begin(calls: readonly Call[], more?: Partial<Send>, threadId = id): Promise<void> {
    model.script(step(...calls), { text: "好了。" });
    await client.send(threadId, "请动手", more);
  }
  /** The results of the last turn's calls, as the model received them, after the turn has ended. */
  async function outputs(threadId = id): Promise<string[]> {
    const results = (await answered(client, threadId))?.toolEvents?.filter(({ type }) => type === "tool_result");
    return model.requests.at(-1)?.toolOutputs.slice(-(results?.length ?? 0)) ?? [];
  }
  const run = (...calls: Call[]) => begin(calls).then(() => outputs());
  /** Runs calls one after another, so that the model reads each result before the next call. */
  async function runInSteps(calls: readonly Call[], more?: Partial<Send>): Promise<string[]> {
    model.script(...calls.map((call) => step(call)), { text: "好了。" });
    await client.send(id, "请动手", more);
    return outputs();
  }
  return { ...rig, id, params: { id }, projectPath, begin, outputs, run, runInSteps };
}

/** Waits for the next permission that the person is asked for. */
export function nextAuthorization(client: Client): Promise<AuthorizationRequest> {
  return until(async () => {
    const [request] = (await client.call("pendingAuthorizations", {})).pending;
    return request ?? Promise.reject(new Error("Nobody is asked"));
  });
}

/** The last reply, after the thread has become idle. */
export async function answered(client: Client, id: string) {
  await until(async () => {
    if ((await client.call("getThread", { params: { id } })).runStatus === "running") throw new Error("It still runs");
  });
  return (await client.history(id)).at(-1);
}
