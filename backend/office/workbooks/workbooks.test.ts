import { existsSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import type { JsonObject } from "../../../ai-core/index.ts";
import { DESKTOP_CAPABILITY_HEADER } from "../../../shared/conversation/index.ts";
import { deferred } from "../../../shared/index.ts";
import type { TaskUsageSnapshot } from "../../../shared/surfaces/index.ts";
import { blankWorkbook, openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { startRelayXlsxMcp } from "../../../xlsx-runtime/mcp/index.ts";
import { CAPABILITY } from "../../testing/client.ts";
import {
  answered,
  type Call,
  nextAuthorization,
  step,
  temporaryFolder,
  threadWithModel,
  until,
} from "../../testing/rig.ts";

const NEW: Call = ["open_xlsx", { workingPath: "output/预算.xlsx", createIfMissing: true }];
const plan = (...operations: JsonObject[]): Call => ["propose_operations", { summary: "改一改", operations }];
const setCell = { op: "set_cell", sheetId: "s", address: "A1", value: 7 };

interface Desktop {
  path: string | undefined;
  readonly calls: [string, unknown][];
  /** The data about earlier knowledge that the agent's page has received. */
  readonly recalled: unknown[];
  /** The number of requests for the agent's knowledge. */
  looks: number;
  hasGone?: boolean;
  /** Whether the person is being asked about unsaved changes. */
  isClosing?: boolean;
  saves: number;
  /** Whether the page reports changes of the person in its answers. */
  tellsChanges?: boolean;
  /** The answer of the workbook's page to all requests. */
  refusal?: { readonly error: { readonly code: string; readonly message: string }; readonly result?: unknown };
}

/**
 * Runs a backend with the real agents' server. The desktop is simulated: it shows a single workbook, and records all
 * requests.
 */
async function withEditor(isSaveable = true) {
  const desktop: Desktop = { path: undefined, calls: [], recalled: [], looks: 0, saves: 0 };
  const usages: TaskUsageSnapshot[] = [];
  const processToken = "a secret of the desktop's launch";
  const assertOpen = () => {
    if (desktop.path === undefined) throw new Error("Xlsx workbook binding is stale");
  };
  const server = await startRelayXlsxMcp({
    port: 0,
    processToken,
    host: {
      describeWorkbook() {
        if (desktop.path === undefined) throw new Error("Xlsx thread has no active workbook binding");
        return { identity: { handle: "h", generation: 1 }, title: basename(desktop.path), path: desktop.path };
      },
      async callWorkbook(_, tool, input) {
        assertOpen();
        if (desktop.hasGone) throw new Error("The workbook has gone");
        desktop.looks += Number(tool === "remember");
        const reply = { requestId: "r", workbookSessionId: "w", rendererEpoch: 1, startRevision: 0, endRevision: 1 };
        if (tool === "remember") return { ...reply, ok: true, result: { known: `${desktop.calls.length} calls` } };
        if (tool === "recall") return { ...reply, ok: true, result: void desktop.recalled.push(input) };
        desktop.calls.push([tool, input]);
        const { refusal, tellsChanges = false } = desktop;
        if (!refusal) return { ...reply, ok: true, result: `${tool} done`, tellsChanges };
        return { ...reply, ok: false, ...refusal, tellsChanges };
      },
      async saveWorkbook() {
        assertOpen();
        if (desktop.isClosing) throw new Error("XLSX_SURFACE_UNAVAILABLE: host is stopping");
        if (!isSaveable) throw new Error("The workbook was not saved");
        desktop.saves++;
        desktop.path = `${desktop.path}`.replace(/csv$/, "xlsx");
        return desktop.path;
      },
      async openWorkbook(path) {
        if (path.includes("locked")) throw new Error("最多可同时打开 10 份 Excel 工作簿");
        desktop.path = path;
        return { surfaceId: "s", surfaceEpoch: 1 };
      },
      updateTaskUsage: (usage) => usages.push(usage),
    },
  });
  onTestFinished(() => server.close());
  const rig = await threadWithModel({ workbookServer: { url: server.url, processToken } });
  const lastReply = async () => (await answered(rig.client, rig.id))?.extra;
  return { ...rig, server, desktop, usages, lastReply };
}

test("a new workbook is opened, changed, saved and delivered once", async () => {
  const { model, id, projectPath, run, desktop, usages, lastReply } = await withEditor();
  const path = join(projectPath, "output", "预算.xlsx");
  const outputs = await run(NEW, plan(setCell), ["send_file_to_user", { paths: ["output/预算.xlsx"] }], plan(setCell));

  expect(outputs[1]).toBe("propose_operations done");
  expect((await openWorkbookBytes(readFileSync(path), "预算.xlsx")).file.sheets).toHaveLength(1);
  expect(model.requests.map(({ tools }) => tools.includes("propose_operations"))).toEqual([false, true]);
  expect((await lastReply())?.sendFileReady?.events).toMatchObject([{ paths: [path] }]);
  expect(desktop.saves).toBe(2);
  expect(usages.flatMap(({ owners }) => owners)).toContainEqual(expect.objectContaining({ threadId: id }));
  expect(usages.at(-1)?.owners).toEqual([]);
});

test("in the person's own folder, an agent only changes a workbook with permission, and doesn't save it", async () => {
  const { client, desktop, begin, outputs } = await withEditor();
  const folder = temporaryFolder();
  const path = join(folder, "台账.xlsx");
  writeFileSync(path, await blankWorkbook());
  const headers = { [DESKTOP_CAPABILITY_HEADER]: CAPABILITY };
  const { id: workspaceId } = await client.call("addWorkspace", { body: { path: folder } }, headers);
  const { id } = await client.call("createThread", { body: { workspaceId } });
  async function openWith(granted: boolean): Promise<string | undefined> {
    await begin([["open_xlsx", { workingPath: "台账.xlsx" }], plan(setCell)], {}, id);
    const { requestId } = await nextAuthorization(client);
    await client.call("answerAuthorization", { body: { requestId, granted, scope: "once" } });
    return (await outputs(id))[0];
  }
  expect(await openWith(false)).toContain("refused");
  expect(await openWith(true)).toContain("is open");
  expect(desktop.saves).toBe(1);
  // The person already has the workbook open, so there is no question.
  await begin([plan(setCell)], {}, id);
  expect(await outputs(id)).toEqual(["propose_operations done"]);
  expect(desktop.saves).toBe(1);
});

test("the workbook beside the thread is available from the start, and isn't saved if it was only read", async () => {
  const { model, projectPath, run, desktop, lastReply } = await withEditor();
  desktop.path = join(projectPath, "input", "预算.xlsx");
  await run(["read_range", { range: "A1:B2" }]);
  expect(desktop.calls).toEqual([["read_range", { range: "A1:B2" }]]);
  expect(model.requests[0]?.userTexts.at(-1)).toContain("预算.xlsx is open beside the conversation");
  expect([desktop.saves, (await lastReply())?.sendFileReady]).toEqual([0, undefined]);
});

test("an agent's knowledge of a workbook is restored in the next turn, but not for a new workbook", async () => {
  const { run, desktop, restart, projectPath } = await withEditor();
  const look: Call = ["read_range", { range: "A1" }];
  await run(NEW, plan(setCell));
  await restart();
  await run(look, look);
  expect(desktop.recalled).toEqual([{ known: "1 calls", isCertain: true }]);
  const path = join(projectPath, "output", "预算.xlsx");
  desktop.path = join(projectPath, "output", "另存.xlsx");
  await run(look);
  expect(desktop.recalled.at(-1)).toEqual({ known: "3 calls", isCertain: false });
  rmSync(path);
  await run(NEW, look);
  expect(desktop.recalled.at(-1)).toEqual({ known: "4 calls", isCertain: false });
});

test("cells that an agent has written are known, even if its answer never ended", async () => {
  const { client, id, model, run, desktop, restart } = await withEditor();
  model.script({ toolCalls: [NEW, plan(setCell)].map(([name, input]) => ({ name, input })) }, { hold: true });
  await client.send(id, "做预算");
  await until(() => expect(model.requests).toHaveLength(2));
  await until(() => expect(desktop.looks).toBe(1));
  desktop.hasGone = true;
  await restart();
  desktop.hasGone = false;
  await run(["read_range", { range: "A1" }]);
  expect(desktop.recalled).toEqual([{ known: "1 calls", isCertain: true }]);
});

test("the model has to read a report of the person's changes before it can write", async () => {
  const { model, client, id, desktop, outputs, run } = await withEditor();
  await run(NEW);
  const look: Call = ["read_range", { range: "A1:B2" }];
  desktop.tellsChanges = true;
  model.script(step(look, plan(setCell), look), step(plan(setCell), plan(setCell)), { text: "好了。" });
  await client.send(id, "改一改");
  const unread = expect.stringContaining("read that first");
  const [read, written] = ["read_range done", "propose_operations done"];
  expect(await outputs()).toEqual([read, unread, read, written, unread]);
  expect(desktop.calls.map(([tool]) => tool)).toEqual(["read_range", "read_range", "propose_operations"]);
});

test.each([
  ["refused leaves nothing to deliver", undefined, 0],
  ["done in part is delivered", { partiallyApplied: true }, 1],
])("a plan that was %s", async (_, result, saves) => {
  const { run, desktop, lastReply } = await withEditor();
  await run(NEW);
  const before = desktop.saves;
  desktop.refusal = { error: { code: "PLAN_REFUSED", message: "No such sheet" }, ...(result && { result }) };
  const [output] = await run(plan(setCell));
  expect(output).toContain("No such sheet");
  expect(desktop.saves - before).toBe(saves);
  expect((await lastReply())?.sendFileReady?.events ?? []).toHaveLength(saves);
});

test.each([
  ["saved is delivered", true],
  ["not saved is reported", false],
])(
  "a workbook that the person closes during the answer can be opened again, and one that they have %s",
  async (_, isSaved) => {
    const { client, id, model, desktop, lastReply, projectPath } = await withEditor();
    const path = join(projectPath, "output", "预算.xlsx");
    const closed = deferred<void>();
    const ask = async (...more: Parameters<typeof model.script>) => {
      model.script(step(NEW, plan(setCell)), ...more, { text: "好了。" });
      await client.send(id, "做份预算");
      await until(() => expect(desktop.path).toBe(path));
    };
    const close = () => {
      if (isSaved) writeFileSync(path, "the person's answer was to save it");
      else utimesSync(path, 0, 0);
      desktop.path = undefined;
    };
    await ask({ ...step(plan(setCell)), hold: closed.promise }, step(NEW, plan(setCell)));
    await until(() => expect(model.requests).toHaveLength(2));
    close();
    closed.resolve();
    const reply = await lastReply();
    const outputs = model.requests.at(-1)?.toolOutputs.slice(-3);
    expect(outputs).toEqual([
      expect.stringContaining("The person has closed the workbook"),
      expect.stringContaining("is open"),
      "propose_operations done",
    ]);
    expect([desktop.saves, reply?.notices]).toEqual([1, undefined]);
    expect(reply?.sendFileReady?.events).toHaveLength(isSaved ? 2 : 1);

    const last = deferred<void>();
    await ask({ text: "好了。", hold: last.promise });
    await until(() => expect(model.requests).toHaveLength(6));
    desktop.isClosing = true;
    last.resolve();
    await sleep(500);
    close();
    const { notices, sendFileReady } = (await lastReply()) ?? {};
    expect([notices?.length, sendFileReady?.events.length]).toEqual(isSaved ? [undefined, 1] : [1, undefined]);
  },
);

test.each([
  ["the project", "output", 1],
  ["a folder of their own", "..", 0],
])("an agent hears that the person has saved its workbook under another name, in %s", async (_, folder, saves) => {
  const { client, id, model, desktop, lastReply, projectPath } = await withEditor();
  const final = join(projectPath, folder, "终稿.xlsx");
  const saved = deferred<void>();
  const old: Call = ["open_xlsx", { workingPath: "output/预算.xlsx" }];
  model.script(
    step(NEW, plan(setCell)),
    { ...step(plan(setCell), old, plan(setCell)), hold: saved.promise },
    { text: "好了。" },
  );
  await client.send(id, "做份预算");
  await until(() => expect(model.requests).toHaveLength(2));
  desktop.path = final;
  saved.resolve();
  expect((await lastReply())?.sendFileReady?.events).toMatchObject([{ paths: [final] }]);
  const [heard, asked, last] = model.requests.at(-1)?.toolOutputs.slice(-3) ?? [];
  expect(heard).toMatch(/done\n\[System\] 预算\.xlsx has been saved under another name.*终稿\.xlsx/);
  expect(asked).toMatch(/Nothing was opened.*终稿\.xlsx.*open for you/);
  expect([last, desktop.saves]).toEqual(["propose_operations done", saves]);
  // The new file was blank, so it was deleted.
  expect(existsSync(join(projectPath, "output", "预算.xlsx"))).toBe(false);
});

test("an imported file that was edited is delivered as a workbook", async () => {
  const { projectPath, run, lastReply } = await withEditor();
  writeFileSync(join(projectPath, "input", "预算.csv"), "7");
  const path = "input/预算.csv";
  await run(["open_xlsx", { workingPath: path }], plan(setCell), ["send_file_to_user", { paths: [path] }]);
  expect((await lastReply())?.sendFileReady?.events).toMatchObject([{ paths: [join(projectPath, "input/预算.xlsx")] }]);
});

test("a workbook of the person's own is left to them to save", async () => {
  const { run, desktop } = await withEditor();
  desktop.path = "/home/ada/预算.xlsx";
  const outputs = await run(plan(setCell), ["save_xlsx", {}]);
  expect(outputs[1]).toContain("they save it");
  expect(desktop.saves).toBe(0);
});

test("pictures come from where the agent may read, and from the web only if the person agrees", async () => {
  const { client, projectPath, run, begin, outputs, desktop } = await withEditor();
  writeFileSync(join(projectPath, "input", "标志.png"), "");
  const picture = (path: string) => ({ op: "add_image", sheetId: "s", path, anchorCell: "B2" });
  await run(NEW, plan(picture("input/标志.png")));
  const [, input] = desktop.calls[0] ?? [];
  expect(input).toMatchObject({ operations: [picture(join(projectPath, "input", "标志.png"))] });

  const address = "https://pictures.example/1.png?words=of-the-thread";
  await begin([plan(picture(address))]);
  const { requestId, context } = await nextAuthorization(client);
  expect(context).toBe(address);
  await client.call("answerAuthorization", { body: { requestId, granted: false, scope: "once" } });
  expect((await outputs())[0]).toContain("The person refused this");
  expect(desktop.calls).toHaveLength(1);
});

test("failures to open or save a workbook are reported to the model and the person", async () => {
  const { server, run, lastReply, projectPath } = await withEditor(false);
  writeFileSync(join(projectPath, "output", "locked.xlsx"), "");
  const outputs = await run(["open_xlsx", { workingPath: "output/locked.xlsx" }], NEW, plan(setCell));
  expect(outputs[0]).toContain("最多可同时打开");
  expect((await lastReply())?.notices).toMatchObject([{ content: expect.stringContaining("工作簿未能自动保存") }]);
  await server.close();
  expect(await run(NEW)).toEqual([expect.stringContaining("The workbook editor cannot be reached")]);
});
