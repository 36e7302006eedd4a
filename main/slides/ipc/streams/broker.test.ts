import { readdir, readFile } from "node:fs/promises";
import type { BridgePort } from "@quorvel/desktop";
import { expect, onTestFinished, test } from "vitest";
import { sha256 } from "../../../../machine/index.ts";
import { createPortTable } from "../../../../packages/desktop/bridge/ports.page.ts";
import { scratchFolder } from "../../../../pptx-runtime/testing/scratch.ts";
import { deferred, MIB } from "../../../../shared/index.ts";
import { PptxResourceStreamBroker } from "../index.ts";

const GIB = 1024 * MIB;
const ownerOf = (webContentsId: number, workspaceId = "doc") => ({ webContentsId, viewToken: "view", workspaceId });
const OWNER = ownerOf(1);

function setUp(freeBytes = 1000 * GIB) {
  const spoolRoot = scratchFolder();
  const clock = { now: 0 };
  const measureVolume = async () => ({ bavail: freeBytes, blocks: freeBytes, bsize: 1 });
  const broker = new PptxResourceStreamBroker({ spoolRoot, now: () => clock.now, measureVolume });
  onTestFinished(() => broker.dispose());
  const open = (owner = OWNER, declaredBytes = 6, port = pagePort().port) =>
    broker.open(owner, { kind: "media", resourceCount: 1, declaredBytes }, port);
  return { broker, clock, open, spooled: () => readdir(spoolRoot) };
}

/** A port, with the broker at one end and the test in place of the page at the other. */
function pagePort() {
  const heard: Record<string, unknown>[] = [];
  const closed = deferred();
  const table = createPortTable((sent) => ("message" in sent ? heard.push(Object(sent.message)) : closed.resolve()));
  const port: BridgePort = table.create(1);
  const post = (message: unknown) => table.receive({ kind: "port-message", port: 1, message });
  return { port, heard, post, closed: closed.promise };
}

const start = { type: "resource-start", index: 0, byteLength: 6 };
const chunk = (sequence: number, length = 1) => ({ type: "chunk", index: 0, sequence, bytes: new Uint8Array(length) });
const end = (length: number) => ({ type: "resource-end", index: 0, sha256: sha256(new Uint8Array(length)) });

test.each([
  ["MESSAGE_INVALID", [[]]],
  ["RESOURCE_INVALID", [{ ...start, index: 1 }]],
  ["CHUNK_INVALID", [start, chunk(1)]],
  ["CHUNK_INVALID", [start, chunk(0, 7)]],
  ["RESOURCE_INCOMPLETE", [start, chunk(0), end(1)]],
  ["HASH_MISMATCH", [start, chunk(0, 6), end(5)]],
  ["JOB_INCOMPLETE", [start, { type: "complete" }]],
  ["BACKPRESSURE_VIOLATION", [start, ...[0, 1, 2, 3, 4].map((sequence) => chunk(sequence))]],
  ["ABORTED", [start, chunk(0), { type: "abort" }]],
])("an upload ends with %s and leaves no file", async (code, records) => {
  const { broker, open, spooled } = setUp();
  const { port, post, heard, closed } = pagePort();
  await open(OWNER, 6, port);
  records.forEach(post);
  await closed;
  await broker.sweep();
  expect(heard.at(-1)).toEqual({ type: "error", code: `RESOURCE_STREAM_${code}` });
  expect(await spooled()).toEqual([]);
});

test("simultaneous uploads share the limits", async () => {
  const { open } = setUp();
  const outcomes = await Promise.allSettled([1, 1, 2, 3].map((id) => open(ownerOf(id))));
  expect(outcomes.map((outcome) => outcome.status === "rejected" && outcome.reason.message)).toEqual([
    false,
    "RESOURCE_STREAM_VIEW_BUSY",
    false,
    "RESOURCE_STREAM_WORKSPACE_BUSY",
  ]);
});

test("quotas count finished jobs too, and the disk keeps its reserve", async () => {
  const { broker, open } = setUp();
  await broker.admitBytes(OWNER, "image", Uint8Array.of(1));
  await expect(open(OWNER, 2 * GIB)).rejects.toThrow("RESOURCE_STREAM_VIEW_QUOTA");
  await open(ownerOf(2), 2 * GIB);
  await expect(open(ownerOf(3), 2 * GIB)).rejects.toThrow("RESOURCE_STREAM_WORKSPACE_QUOTA");

  const tight = setUp(5 * GIB + 6);
  await expect(tight.open(OWNER, 7)).rejects.toThrow("RESOURCE_STREAM_DISK_RESERVATION_FAILED");
  await tight.open(OWNER, 6);

  // An export needs space for its pages and for the file.
  const pages = { kind: "export-pdf", resourceCount: 1, declaredBytes: 7 } as const;
  await setUp(14).broker.open(OWNER, pages, pagePort().port);
  await expect(setUp(13).broker.open(OWNER, pages, pagePort().port)).rejects.toThrow("DISK_RESERVATION_FAILED");
});

test("a grant can be used once, by its owner, for its kind, and until it expires", async () => {
  const { broker, clock, spooled } = setUp();
  const admit = () => broker.admitBytes(OWNER, "image", Buffer.from("picture"));
  const [token, late] = [await admit(), await admit()];
  const invalid = "RESOURCE_STREAM_GRANT_INVALID";
  expect(() => broker.acquire(token, { ...OWNER, viewToken: "other" }, "image")).toThrow(invalid);
  expect(() => broker.acquire(token, OWNER, "print")).toThrow(invalid);
  expect(() => broker.commitIngress(token, OWNER, [sha256("other")])).toThrow("RESOURCE_STREAM_COMMIT_INVALID");
  const lease = broker.acquire(token, OWNER, "image");
  expect([await readFile(lease.paths[0] ?? "", "utf8"), lease.hashes]).toEqual(["picture", [sha256("picture")]]);
  expect(() => broker.acquire(token, OWNER, "image")).toThrow(invalid);
  await lease.release();

  clock.now = 15 * 60_000;
  expect(() => broker.acquire(late, OWNER, "image")).toThrow(invalid);
  await broker.sweep();
  expect(await spooled()).toEqual([]);
});

test("a download waits for each confirmation of its own view, and ends with the view", async () => {
  const { broker } = setUp();
  const { port, heard } = pagePort();
  const streaming = broker.streamEgress(OWNER, "render-slides", new Uint8Array(8 * MIB + 1), port);
  const token = String(heard[0]?.token);
  expect(() => broker.ackEgress(2, token, 0)).toThrow("RESOURCE_EGRESS_ACK_INVALID");
  expect(() => broker.ackEgress(1, token, 1)).toThrow("RESOURCE_EGRESS_ACK_INVALID");
  broker.ackEgress(1, token, 0);
  const second = broker.streamEgress(OWNER, "render-slides", Uint8Array.of(1), pagePort().port);
  await expect(second).rejects.toThrow("RESOURCE_EGRESS_VIEW_BUSY");
  await expect.poll(() => heard.length).toBe(3);
  void broker.revokeView(1);
  await expect(streaming).rejects.toThrow("RESOURCE_EGRESS_ABORTED");
  expect(heard.map(({ type, code }) => code ?? type)).toEqual([
    "ready",
    "chunk",
    "chunk",
    "RESOURCE_EGRESS_VIEW_REVOKED",
  ]);
});
