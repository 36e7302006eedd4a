import { randomBytes, randomUUID } from "node:crypto";
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { describe, expect, test, vi } from "vitest";
import { PPTX_ATTACHMENT_CHANNELS, SLIDES_CHANNELS } from "../../../pptx-runtime/contract/index.ts";
import { MIB } from "../../../shared/index.ts";
import { eventually, testView } from "../testing/test-view.ts";

describe("an upload", () => {
  test("arrives whole, in several chunks", async () => {
    const { runtime, broker, owner } = await testView();
    const pages = [randomBytes(4 * MIB + 1), randomBytes(3)];
    const upload = await runtime.openResourceIngress({ kind: "print", resourceCount: 2, declaredBytes: 4 * MIB + 4 });
    await expect(upload.writeResource(1, Uint8Array.of(1))).rejects.toThrow("Resource index or byte length is invalid");
    await expect(upload.complete()).rejects.toThrow("Not all declared resources were uploaded");
    for (const [index, page] of pages.entries()) await upload.writeResource(index, page);
    const { token } = await upload.complete();
    upload.abort();
    const files = await Promise.all(broker.acquire(token, owner(), "print").paths.map((path) => readFile(path)));
    expect(files.map((file, at) => pages[at]?.equals(file))).toEqual([true, true]);
  });

  test("fails with the main process's code, and leaves nothing when it is given up", async () => {
    const { runtime, folder } = await testView();
    const manifest = { kind: "image", resourceCount: 1, declaredBytes: 2 } as const;
    const first = await runtime.openResourceIngress(manifest);
    await expect(runtime.openResourceIngress(manifest)).rejects.toThrow("RESOURCE_STREAM_VIEW_BUSY");
    first.abort();
    await eventually(async () => expect(await readdir(join(folder, "spool"))).toEqual([]));
    const second = await runtime.openResourceIngress(manifest);
    await expect(second.writeResource(0, Uint8Array.of(1, 2, 3))).rejects.toThrow("RESOURCE_STREAM_CHUNK_INVALID");
  });
});

test("an audience has no uploads, attachments or projects", async () => {
  const { runtime, slidesAttachments, slidesProjects } = await testView({ role: "audience", resume: true });
  const upload = runtime.openResourceIngress({ kind: "image", resourceCount: 1, declaredBytes: 1 });
  await expect(upload).rejects.toThrow("RESOURCE_STREAM_SENDER_REJECTED");
  await expect(slidesAttachments.pickAttachments()).rejects.toMatchObject({ code: "ATTACHMENT_BRIDGE_UNAVAILABLE" });
  await expect(slidesProjects.listProjects()).rejects.toMatchObject({ code: "PROJECT_BRIDGE_UNAVAILABLE" });
});

test("a relayed request keeps its id until it is confirmed or changed", async () => {
  const { runtime, panel } = await testView();
  panel.mockReturnValueOnce("?").mockReturnValueOnce({ ok: true }).mockReturnValue({ ok: false, error: "busy" });
  const answers = [];
  for (const instruction of ["a", "a", "a", "b"]) answers.push(await runtime.requestSelectionEdit(instruction));
  expect(answers.map(({ error }) => error)).toEqual(["无法确认消息发送结果，请重试", undefined, "busy", "busy"]);
  const ids = panel.mock.calls.map(([, request]) => Object(request).requestId);
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2, 3]);
});

test("a dropped file is added once, by a handle that hides its path", async () => {
  const { slidesAttachments, panel } = await testView();
  const token = await slidesAttachments.getPathForFile(new File([], "plan.txt"));
  await slidesAttachments.addAttachmentPaths([token]);
  expect(panel.mock.calls).toEqual([
    [
      PPTX_ATTACHMENT_CHANNELS.registerDrop,
      { token: expect.stringMatching(/^drop:\w{32}$/), path: "/home/ada/plan.txt" },
    ],
    [PPTX_ATTACHMENT_CHANNELS.addDropped, [token]],
  ]);
  await expect(slidesAttachments.addAttachmentPaths([token])).rejects.toThrow("unknown or expired");
});

test("what the page gets wrong is refused before anything is sent", async () => {
  const { api, runtime, slidesAttachments: files, slidesProjects: projects, panel, platform } = await testView();
  const chatId = `chat:${randomUUID()}`;
  const message = { messageId: `message:${randomUUID()}`, role: "user", text: "Hi" } as const;
  const translation = { scope: "selected" as const, targetLanguage: "en", slideIds: ["s", "s"] };
  const cases: [() => unknown, string][] = [
    [() => files.addPastedImage(new Uint8Array(5 * MIB + 1), "png"), "Pasted image is invalid"],
    [() => files.readAttachment(`attachment:${randomUUID()}`, 0, 48_001), "Attachment read request is invalid"],
    [() => projects.appendChat({ chatId, messages: [message] }), "Chat append request is invalid"],
    [() => projects.getTimeline({ projectId: "default", limit: 501 }), "Project timeline request is invalid"],
    [() => projects.renameProject({ id: "default", name: "" }), "Project name is invalid"],
    [
      () => runtime.requestAiPreset({ prompt: "Go", requestId: randomUUID(), slideIndex: 0, translation }),
      "Invalid PPT",
    ],
    [() => runtime.commitPrint({ widthPx: 0, heightPx: 1, streamToken: "t" }), "The streamed print request is invalid"],
    [() => api.openPptxPath("/etc/deck.pptx", 960), "The PPTX path was not granted by getRecentFiles"],
  ];
  for (const [call, refusal] of cases) await expect(call()).rejects.toThrow(refusal);
  expect([panel.mock.calls, platform.invoke.mock.calls]).toEqual([[], []]);
  await files.addPastedImage(new ArrayBuffer(3), "PNG");
  await projects.appendChat({ chatId, ...message });
  expect(panel.mock.calls.map((call) => call.at(-1))).toEqual(["png", { chatId, ...message }]);
});

test("a snapshot request is always answered, and an autosave conflict reaches the page", async () => {
  const { runtime, line, panel } = await testView();
  const reply = async () => {
    panel.mockClear();
    line.toPage(SLIDES_CHANNELS.snapshotRequest, { requestId: "r", slide: {} });
    return eventually(() => panel.mock.calls[0]?.[1] ?? Promise.reject());
  };
  expect(await reply()).toEqual({ requestId: "r", error: "editor window is not open" });
  const removeFirst = runtime.onSnapshotSlide(() => Promise.reject(new Error("no canvas")));
  expect(await reply()).toEqual({ requestId: "r", error: "no canvas" });
  runtime.onSnapshotSlide(() => ({ pngBase64: "AA", width: 4, height: 3 }));
  removeFirst();
  expect(await reply()).toEqual({ requestId: "r", pngBase64: "AA", width: 4, height: 3 });

  const [heard, conflict] = [vi.fn(), { code: "EXTERNAL_MODIFICATION", message: "Changed" }];
  runtime.onAutosaveConflict(heard);
  line.toPage(SLIDES_CHANNELS.autosaveConflict, conflict);
  await eventually(() => expect(heard).toHaveBeenCalledWith(conflict));
});
