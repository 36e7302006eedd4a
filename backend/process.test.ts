import { spawn } from "node:child_process";
import { once } from "node:events";
import { closeSync, openSync, statSync, writeSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { Store } from "./store/store.ts";
import { API_KEY, CAPABILITY } from "./testing/client.ts";
import { answered, clientOf, filesHolding, scriptedModel, temporaryFolder, until } from "./testing/rig.ts";

async function startProcess(dataRoot: string) {
  const textFiles = new URL("testing/text-files.mjs", import.meta.url).href;
  const main = join(import.meta.dirname, "main.ts");
  const child = spawn(process.execPath, ["--import", "tsx", "--import", textFiles, main], {
    // Without a PATH, there is no key store, so the computer's own one isn't changed.
    env: {
      PATH: "",
      QUORVEL_DATA_DIR: dataRoot,
      QUORVEL_WEB_PORT: "0",
      QUORVEL_API_PORT: "0",
      QUORVEL_DESKTOP_CAPABILITY_TOKEN: CAPABILITY,
    },
  });
  const exited = once(child, "exit");
  let log = "";
  for (const stream of [child.stdout, child.stderr]) stream.on("data", (text) => (log += text));
  const end = (signal: NodeJS.Signals) => {
    child.kill(signal);
    return exited;
  };
  onTestFinished(async () => void (await end("SIGKILL")));
  await until(() => expect(log).toMatch(/listening .*\n/));
  return { url: String(/"frontendUrl":"(.+?)"/.exec(log)?.[1]), end, exited, log: () => log };
}

test("after a kill during a turn, the login is valid, and the history complete for the person and the model", async () => {
  const dataRoot = temporaryFolder();
  const model = await scriptedModel();
  const first = await startProcess(dataRoot);
  const client = clientOf(first.url, dataRoot);
  await client.logIn();
  const added = await client.addModel(model.url);
  const { id } = await client.newThread();
  model.script(
    { text: "第一答" },
    { text: "看一下", toolCalls: [{ name: "list_files" }] },
    { text: "说到一半", hold: true },
    { text: "第三答" },
  );
  await client.send(id, "一");
  await client.send(id, "二");
  await until(() => expect(filesHolding(dataRoot, "说到一半")).not.toEqual([]));
  // This is only answered after the previous write was committed.
  await client.history(id);
  await first.end("SIGKILL");

  const second = await startProcess(dataRoot);
  client.url = second.url;
  expect(await client.history(id)).toMatchObject([
    { content: "一" },
    { content: "第一答" },
    { content: "二" },
    { content: "看一下\n\n说到一半", isStreaming: false, extra: { stream: { interrupted: true } } },
    { type: "system", content: expect.stringContaining("服务重启") },
  ]);
  await client.call("changeModel", { params: added, body: { apiKey: API_KEY } });
  await client.send(id, "三");
  expect((await answered(client, id))?.content).toBe("第三答");
  expect(model.requests.at(-1)).toMatchObject({
    userTexts: ["一", "二", "三"],
    assistantTexts: ["第一答", "看一下", expect.stringMatching(/^说到一半/)],
    toolOutputs: ["input/\noutput/"],
  });

  const [exitCode] = await second.end("SIGTERM");
  if (process.platform !== "win32") expect(exitCode).toBe(0);
  for (const secret of [API_KEY, client.token, CAPABILITY]) {
    expect(first.log() + second.log()).not.toContain(secret);
    expect(filesHolding(dataRoot, secret)).toEqual([]);
  }
});

test("a backend that comes upon a damaged database ends, and the next one has what can be read of it", async () => {
  const dataRoot = temporaryFolder();
  const store = await Store.open(join(dataRoot, "backend"));
  for (let number = 0; number < 400; number++)
    store.run("INSERT INTO sites VALUES (?, ?, NULL, NULL)", `s${number}`, JSON.stringify({ name: "x".repeat(900) }));
  await store.close();
  const path = join(dataRoot, "backend", "store.db");
  const file = openSync(path, "r+");
  writeSync(file, Buffer.alloc(20_000, 0xff), 0, 20_000, Math.floor(statSync(path).size / 2));
  closeSync(file);

  const first = await startProcess(dataRoot);
  const client = clientOf(first.url, dataRoot);
  await client.logIn();
  await client.call("sites", {}).catch(() => {});
  expect((await first.exited)[0]).toBe(1);
  const second = await startProcess(dataRoot);
  client.url = second.url;
  await client.newThread();
});

const PDF = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 100]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>> endobj
4 0 obj <</Length 40>> stream
BT /F 12 Tf 10 50 Td (Invoice 88) Tj ET
endstream endobj
5 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj
trailer <</Root 1 0 R>>`;

// This runs in a separate process, since the PDF reader changes global objects.
test("an attached PDF is read by its pages", async () => {
  const dataRoot = temporaryFolder();
  const model = await scriptedModel();
  const client = clientOf((await startProcess(dataRoot)).url, dataRoot);
  await client.logIn();
  await client.addModel(model.url);
  const { id } = await client.newThread();
  model.script({ toolCalls: [{ name: "read_file", input: { path: "input/a.pdf" } }] }, { text: "读完了" });
  await client.send(id, "读一下", { attachments: [await client.upload("a.pdf", PDF)] });
  await answered(client, id);
  expect(model.requests[1]?.toolOutputs).toEqual(["## Page 1\nInvoice 88"]);
});
