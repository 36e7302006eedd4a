import { expect, test } from "vitest";
import { isControlResponseFor } from "../../shared/surfaces/index.ts";
import { HostedSurfaceControlRouter } from "./router.ts";
import { SLOT, testShell } from "./testing/test-shell.ts";

test("one surface of a window is shown, and none while the page holds an overlay", async () => {
  const { manager, open } = testShell();
  const [first, second] = [await open(), await open()];
  expect([first.seen()?.lifecycle, first.editor.visible]).toEqual(["inactive-hidden", false]);
  expect(second.editor).toMatchObject({ visible: true, bounds: SLOT });

  for (const token of ["menu", "menu", "toast"]) manager.acquireOverlay("main", token);
  expect(manager.activate(first.handle)).toMatchObject({ lifecycle: "active-visible", visibility: "occluded" });
  expect(manager.releaseOverlay("main", "menu")).toMatchObject({ occluded: true, activeOverlayCount: 1 });
  expect(first.editor.visible).toBe(false);
  manager.releaseOverlay("main", "toast");
  expect([first.editor.visible, second.editor.visible]).toEqual([true, false]);
});

test("the area of an overlay is cut out of the editor, also while the editor is being closed", async () => {
  const { manager, open } = testShell();
  const { handle, editor } = await open({ dirty: true });
  const cutout = { x: 600, y: 100, width: 160, height: 80, radius: 8, shadow: "none" };
  expect(manager.acquireOverlay("main", "menu", cutout)).toMatchObject({ occluded: false, activeOverlayCount: 1 });
  const moved = { ...cutout, y: 120 };
  manager.acquireOverlay("main", "menu", moved);
  expect(editor).toMatchObject({ visible: true, cutouts: [moved] });
  await manager.beginClose(handle, "tab-close");
  manager.releaseOverlay("main", "menu");
  expect(editor).toMatchObject({ visible: true, cutouts: [] });
});

test("after a reload nothing shows until the new page has attached its slot", async () => {
  const { manager, open, attach, snapshot, events } = testShell();
  const { handle, editor } = await open();
  const old = { rendererEpoch: snapshot().rendererEpoch, revision: 1, bounds: { ...SLOT, x: 0 } };
  expect(manager.attachSlot(handle, old)).toEqual({ kind: "ignored-stale", revision: 1 });

  manager.suspendHost("main");
  manager.releaseOverlay("main", "left behind");
  expect(editor.visible).toBe(false);
  await expect(open()).rejects.toThrow("Host renderer is suspended");
  manager.restoreHost("main");
  expect(() => manager.activate(handle)).toThrow("Surface is not ready to activate");
  expect(manager.attachSlot(handle, { ...old, revision: 9 })).toEqual({ kind: "rejected", reason: "stale-renderer" });
  attach(handle);
  expect(editor).toMatchObject({ visible: true, bounds: SLOT });
  expect(events.map(({ sequence }) => sequence)).toEqual(events.map((_, index) => index + 1));
});

test("a crashed editor comes back under a new epoch, and the others go on", async () => {
  const { manager, open } = testShell();
  const [other, { handle, editor, seen }] = [await open(), await open()];
  await expect(manager.recover(handle, "rebuild-view")).rejects.toThrow("Surface is not recoverable");
  editor.emit({ kind: "renderer-crash-contained", reason: "oom", recovery: editor.handle });
  await manager.recover(handle, "save-recovery-copy");
  expect([seen()?.lifecycle, editor.visible]).toEqual(["failed-recoverable", false]);

  await manager.recover(handle, "rebuild-view");
  expect(seen()).toMatchObject({ lifecycle: "awaiting-handshake", surfaceEpoch: 2 });
  expect(manager.resolveCurrentHandle(handle.surfaceId)).toBeUndefined();
  editor.becomeReady();
  expect(() => manager.activate(handle)).toThrow("Stale surface handle");
  expect(manager.resolveCurrentHandle(handle.surfaceId)).toEqual({ ...handle, surfaceEpoch: 2 });
  expect(manager.activate(other.handle).visibility).toBe("visible");
});

test("a rebuild that fails can be tried again", async () => {
  const { manager, host, open } = testShell();
  const { handle, editor, seen } = await open();
  const { recover } = host;
  editor.emit({ kind: "renderer-crash-contained", reason: "crashed", recovery: editor.handle });
  host.recover = () => Promise.reject(new Error("no view"));
  await expect(manager.recover(handle, "rebuild-view")).rejects.toThrow("no view");
  expect(seen()?.lifecycle).toBe("failed-recoverable");
  host.recover = recover;
  await manager.recover(handle, "rebuild-view");
  editor.becomeReady();
  expect(seen()).toMatchObject({ lifecycle: "ready-hidden", surfaceEpoch: 2 });
});

test("a save is reported with its surface, and missed events are recovered", async () => {
  const { open, events } = testShell();
  const { handle, editor, seen } = await open();
  const saved = { documentId: "d", path: "/w/output/a.pptx", revision: 3, threadId: "t", receipt: "r" };
  events.length = 0;
  editor.emit({ kind: "document-saved", ...saved });
  expect(events).toMatchObject([{ kind: "document-saved", ...saved, surface: handle }]);

  editor.generation += 2;
  editor.dirty = true;
  editor.emit({ kind: "display-changed", display: editor.snapshot.display });
  expect(seen()?.dirty).toBe(false);
  for (const deliver of [...editor.subscribers]) {
    deliver({ kind: "resync-required", handle: editor.handle, currentGeneration: 2, reason: "cursor-gap" });
  }
  expect(seen()).toMatchObject({ dirty: true, surfaceEpoch: 2, lifecycle: "ready-hidden" });
  expect(editor.subscribers.size).toBe(1);
});

test("failed surfaces don't count towards the limit, and only the latest are kept", async () => {
  const { manager, host, made, open, snapshot } = testShell(2);
  await manager.openAuthorized("main", { source: "untitled" });
  made[0]?.emit({ kind: "renderer-initialization-failed" });
  expect(made[0]?.history).toEqual(["destroyed"]);
  await open();
  host.createHostedEditor = () => Promise.reject(new Error("refused"));
  for (let tries = 0; tries < 20; tries++) await expect(open()).rejects.toThrow("refused");
  expect(snapshot().surfaces.map(({ lifecycle }) => lifecycle)).toEqual([
    "active-visible",
    ...Array(16).fill("failed-terminal"),
  ]);
});

test("during a quit, the document in question stays visible, and no others are opened until it is cancelled", async () => {
  const { manager, open, attach } = testShell();
  const [other, { handle, editor }] = [await open(), await open()];
  const seen = () => [editor.visible, editor.cutouts?.map(({ veil }) => veil)];
  for (const token of ["closing", "toast"]) manager.acquireOverlay("main", token, { ...SLOT, radius: 0, shadow: "" });
  manager.beginQuiesce();
  manager.releaseOverlay("main", "closing");
  expect(seen()).toEqual([true, [undefined, "transparent"]]);
  await expect(open()).rejects.toThrow("PPT Surface admission is closed");
  expect(() => manager.activate(other.handle)).toThrow("Surface is not ready to activate");
  manager.cancelQuiesce();
  expect(editor.visible).toBe(true);
  attach(handle);
  expect(seen()).toEqual([true, [undefined]]);

  manager.beginQuiesce();
  manager.suspendHost("main");
  expect(editor.visible).toBe(false);
  manager.cancelQuiesce();
  manager.restoreHost("main");
  attach(handle);
  expect(seen()).toEqual([true, []]);
  expect(manager.commitQuiesce).toThrow("PPT Surface Manager is not quiescing");
  manager.beginQuiesce();
  manager.commitQuiesce();
  expect(manager.beginQuiesce).toThrow("PPT Surface Manager is closed");
});

const SHELL = { page: { id: 7 }, url: "https://127.0.0.1:4000/thread/1" };
const surface = { surfaceId: "nobody", surfaceEpoch: 1 };

test.each([
  ["another page", { ...SHELL, page: { id: 8 } }, { kind: "snapshot" }, "UNTRUSTED_SENDER"],
  ["another address", { ...SHELL, url: "https://example.com/" }, { kind: "snapshot" }, "UNTRUSTED_SENDER"],
  ["no record", SHELL, ["snapshot"], "INVALID_REQUEST"],
  ["an inherited name", SHELL, { kind: "constructor" }, "INVALID_REQUEST"],
  ["a key too many", SHELL, { kind: "activate", surface, reason: "tab-hidden" }, "INVALID_REQUEST"],
  ["a kind that nobody serves", SHELL, { kind: "hide-close-dialog", requestId: "a" }, "INVALID_REQUEST"],
  ["a failing operation", SHELL, { kind: "activate", surface }, "CONTROL_REJECTED"],
  ["what fails at length", SHELL, { kind: "recover", surface, action: "rebuild-view" }, "CONTROL_REJECTED"],
  ["an open at the limit", SHELL, { kind: "open-artifact", attestation: "a" }, "LIMIT"],
])("the router refuses %s", async (_, sender, request, code) => {
  const { manager, open } = testShell(1);
  manager.reserveSending((await open()).handle, "main", "send", true);
  const allowsFrameUrl = (url: string) => url === SHELL.url;
  const handlers = { recover: () => Promise.reject(new Error("no such path ".repeat(99))) };
  const options = { manager, host: "main", noun: "PPT", shellPageId: 7, allowsFrameUrl, handlers };
  const router = new HostedSurfaceControlRouter(options);
  const reply = await router.invoke(sender, request);
  expect(reply).toMatchObject({ protocolVersion: 1, ok: false, code });
  expect(isControlResponseFor({ kind: "snapshot" }, reply)).toBe(true);
});
