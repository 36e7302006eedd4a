import * as crypto from "node:crypto";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { sha256 } from "../../machine/index.ts";
import {
  issuePptxSaveReceipt,
  verifyPptxArtifactAttestation,
  verifyXlsxArtifactAttestation,
} from "../../shared/office-tokens/index.ts";
import { threadWithModel } from "../testing/rig.ts";

const SECRET = "s".repeat(32);
const slidesServer = { url: "http://127.0.0.1:0", processToken: SECRET };

test("the attestation of a presentation contains its thread, and the role of its folder", async () => {
  const { client, id: threadId, projectPath } = await threadWithModel({ slidesServer });
  const attest = async (filePath: string, thread = threadId) => {
    const { attestation } = await client.call("attestPptx", { body: { threadId: thread, filePath, projectPath } });
    return verifyPptxArtifactAttestation(crypto, SECRET, attestation);
  };
  for (const name of ["input/a.pptx", "output/a.PPTX", "a.pptx", "a.txt"])
    writeFileSync(join(projectPath, name), "deck");
  const saves = { threadId, saveWorkspacePath: projectPath };

  expect(await attest("input/a.pptx")).toMatchObject({ ...saves, sourceRole: "input", projectPath });
  const filePath = join(projectPath, "output", "a.PPTX");
  expect(await attest(filePath)).toMatchObject({ ...saves, sourceRole: "output", filePath });
  expect(await attest("a.pptx")).not.toHaveProperty("sourceRole");
  const upload = await attest((await client.upload("b.pptx", "deck")).url);
  expect(upload).toMatchObject({ ...saves, sourceRole: "upload", projectPath: dirname(upload.filePath) });
  await expect(attest("a.txt")).rejects.toThrow("NOT_A_PRESENTATION");
  await expect(attest(filePath, (await client.newThread()).id)).rejects.toThrow("OUTSIDE_PROJECT");
});

test("the attestation of a workbook contains its thread, and that of an upload its folder", async () => {
  const workbookServer = { url: "http://127.0.0.1:0", processToken: SECRET };
  const { client, id: threadId, projectPath } = await threadWithModel({ workbookServer });
  const attest = async (filePath: string) => {
    const { attestation } = await client.call("attestXlsx", { body: { threadId, filePath } });
    return verifyXlsxArtifactAttestation(crypto, SECRET, attestation);
  };
  for (const name of ["a.CSV", "a.txt"]) writeFileSync(join(projectPath, name), "1,2");
  const filePath = join(projectPath, "a.CSV");
  expect(await attest("a.CSV")).toMatchObject({ threadId, projectPath, filePath });
  const upload = await attest((await client.upload("b.xlsx", "workbook")).url);
  expect(upload).toMatchObject({ threadId, projectPath: dirname(upload.filePath) });
  await expect(attest("a.txt")).rejects.toThrow("NOT_A_WORKBOOK");
});

test("the baseline only advances with authentic receipts, and with an expired one only if its file is unchanged", async () => {
  const { client, id, params, projectPath } = await threadWithModel({ slidesServer });
  const path = join(projectPath, "output", "a.pptx");
  writeFileSync(path, "second");
  const confirm = (savedAt: number, content: string, change = {}, secret = SECRET) => {
    const saved = { documentId: "d", path, sourceRevision: 1, stateId: "s", outputHash: sha256(content), savedAt };
    const receipt = issuePptxSaveReceipt(crypto, secret, id, { ...saved, ...change });
    return client.call("confirmPptxSaved", { body: { receipt } });
  };
  await expect(confirm(1000, "first")).rejects.toThrow("SAVE_RECEIPT_STALE");
  const { baseline, advanced } = await confirm(2000, "second");
  expect([advanced, baseline]).toMatchObject([true, { path: "output/a.pptx", savedAt: 2000 }]);
  expect(await confirm(1000, "first")).toEqual({ threadId: id, advanced: false, baseline });
  await expect(confirm(3000, "second", {}, "t".repeat(32))).rejects.toThrow("SAVE_RECEIPT_INVALID");
  await expect(confirm(3000, "second", { path: join(projectPath, "input", "a.pptx") })).rejects.toThrow(
    "SAVE_RECEIPT_INVALID",
  );
  expect((await client.call("getThread", { params })).pptxLastModified).toEqual(baseline);
  expect(await confirm(Date.now() + 600_000, "overtaken already")).toMatchObject({ advanced: true });
});

test("a co-writing thread is only created once, and its copy can be restored as long as the source is unchanged", async () => {
  const { client, id, projectPath } = await threadWithModel();
  const upload = (name: string, content: string, idempotencyKey = "one") =>
    client.call("coWriteUpload", { body: { idempotencyKey, file: new File([content], name) } });
  const [made, again] = await Promise.all([upload("年报.pptx", "deck"), upload("年报.pptx", "deck")]);
  expect(again).toEqual(made);
  expect(made.thread).toMatchObject({
    title: "年报",
    origin: "ai-co-writing",
    coWriting: { requestId: "one", copyPath: "input/年报.pptx" },
  });
  expect(await client.history(made.threadId)).toMatchObject([
    {
      id: made.messageId,
      extra: { coWritingRequestId: "one", sendFileReady: { events: [{ paths: [made.copy.path] }] } },
    },
  ]);
  await expect(upload("a.ppt", "deck", "two")).rejects.toThrow("NOT_A_PRESENTATION");
  await expect(upload("a.pptx", "", "two")).rejects.toThrow("EMPTY_FILE");

  const sourcePath = join(projectPath, "output", "a.pptx");
  writeFileSync(sourcePath, "artifact");
  const body = { idempotencyKey: "three", sourceThreadId: id, sourcePath, sourceKind: "pptx" } as const;
  const { threadId, copy } = await client.call("coWriteArtifact", { body });
  const restore = () => client.call("restoreCopy", { body: { threadId, requestId: "three", confirmed: true } });
  rmSync(copy.path);
  expect(await restore()).toMatchObject({ reused: true, copyPath: copy.path, size: 8 });
  rmSync(copy.path);
  writeFileSync(sourcePath, "changed");
  await expect(restore()).rejects.toThrow("SOURCE_CHANGED");
  expect((await client.call("listThreads", {})).threads).toHaveLength(3);
});

test("an attachment has one copy in a thread, and a restore never overwrites it", async () => {
  const { client, id: threadId } = await threadWithModel();
  const { url: attachmentUrl } = await client.upload("预算.xlsx", "book");
  const copy = (idempotencyKey: string) =>
    client.call("copyAttachment", { body: { threadId, attachmentUrl, idempotencyKey } });
  const { copyPath, binding } = await copy("one");
  expect(binding).toMatchObject({
    documentType: "xlsx",
    requestId: "one",
    source: { kind: "upload", path: attachmentUrl },
  });
  expect(await copy("two")).toMatchObject({ reused: true, requestId: "one", copyPath });

  writeFileSync(copyPath, "edited");
  await client.call("restoreCopy", { body: { threadId, requestId: "one", confirmed: true } });
  expect(readFileSync(copyPath, "utf8")).toBe("edited");
  rmSync(copyPath);
  await expect(copy("three")).rejects.toThrow("COPY_MISSING");
});
