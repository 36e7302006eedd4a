import { mkdtempSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { smallWorkbook } from "../../testing/small-workbook.ts";
import { type SidecarInvalidation, SidecarSupervisor } from "./supervisor.ts";

function supervise(binaryPath: string): SidecarSupervisor {
  const supervisor = new SidecarSupervisor({ binaryPath });
  onTestFinished(() => supervisor.stop());
  return supervisor;
}

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "quorvel-sidecar-"));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 20 }));
  return folder;
}

test("the sidecar answers requests, and reports errors", async () => {
  const supervisor = supervise(join(import.meta.dirname, "../../testing/sidecar.mjs"));
  const client = supervisor.getRendererClient();
  const path = join(newFolder(), "a.xlsx");
  writeFileSync(path, smallWorkbook([{ rows: '<row r="2"><c r="B2"><v>7</v></c></row>' }]));
  const { file, stamp } = await client.call("openWorkbook", { sessionId: "one", path });
  expect(file).toMatchObject({ sessionId: "one", name: "a.xlsx", path });
  expect(stamp?.size).toBeGreaterThan(0);
  await expect(client.call("openWorkbook", { sessionId: "two", path, expectedSha256: "0" })).rejects.toMatchObject({
    code: "EXTERNAL_MODIFICATION",
  });
  await expect(client.call("closeWorkbook", { sessionId: "two" })).resolves.toBeUndefined();
  await supervisor.stop();
  expect(client.isGone).toBe(true);
  expect(() => supervisor.getRendererClient()).toThrow("was stopped");
});

test("a sidecar that ends is replaced, and the owners of its workbooks are notified", async () => {
  const program = join(newFolder(), "sidecar.mjs");
  const answer =
    "process.on('message', ({ id, method }) => method === 'readRange' ? process.exit(1) : process.send({ id, answer: process.pid }));";
  writeFileSync(program, answer);
  const supervisor = supervise(program);
  supervisor.registerWorkbookSession("book");
  supervisor.registerWorkbookSession("closed");
  supervisor.unregisterWorkbookSession("closed");
  const invalidated = new Promise<SidecarInvalidation>((resolve) => supervisor.onInvalidation(resolve));

  const client = supervisor.getRendererClient();
  const ask = () => supervisor.getRendererClient().call("closeWorkbook", { sessionId: "" });
  const first = await ask();
  expect(await ask()).toBe(first);
  const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 };
  const pending = client.call("readRange", { sessionId: "", sheetId: "", range });
  await expect(pending).rejects.toMatchObject({ code: "XLSX_SIDECAR_GONE" });
  expect(await invalidated).toEqual({ workbookSessionIds: ["book"], newEpoch: 1 });
  await expect(client.call("closeWorkbook", { sessionId: "" })).rejects.toMatchObject({ code: "XLSX_SIDECAR_GONE" });
  expect(await ask()).not.toBe(first);
});
