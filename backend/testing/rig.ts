/** A backend on an empty data root with a logged-in client and a scripted model. All of it ends with the test. */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished, vi } from "vitest";
import { ScriptedModel } from "../../ai-core/testing/index.ts";
import { StringCipher } from "../../packages/desktop/system/string-cipher.ts";
import { startBackend } from "../start.ts";
import { CAPABILITY, Client } from "./client.ts";

export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "quorvel-backend-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

export function until<T>(check: () => T | Promise<T>): Promise<T> {
  return vi.waitFor(check, { timeout: 30_000, interval: 15 });
}

export function filesHolding(folder: string, text: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && readFileSync(join(entry.parentPath, entry.name)).includes(text))
    .map(({ name }) => name);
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

export async function startRig({ keyStore = true } = {}) {
  const dataRoot = temporaryFolder();
  const pageFolder = join(dataRoot, "page");
  mkdirSync(join(pageFolder, "assets"), { recursive: true });
  writeFileSync(join(pageFolder, "index.html"), '<div id="root"></div>');
  writeFileSync(join(pageFolder, "assets", "main.js"), "start()");

  const settings = { dataRoot, pageFolder, webPort: 0, apiPort: 0, desktopCapability: CAPABILITY };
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

/** The last reply, once the thread is idle. */
export async function answered(client: Client, id: string) {
  await until(async () => {
    if ((await client.call("getThread", { params: { id } })).runStatus === "running") throw new Error("It still runs");
  });
  return (await client.history(id)).at(-1);
}
