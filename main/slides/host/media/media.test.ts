import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { TINY_PNG } from "../../../../pptx-runtime/testing/index.ts";
import { inspectMediaUtilityBytes } from "./policy.ts";
import { PptxMediaUtilitySupervisor } from "./supervisor.ts";

const hex = (text: string) => Buffer.from(text, "hex");
const gltf = (fields: object) => Buffer.from(JSON.stringify({ asset: { version: "2.0" }, ...fields }));
const nested = (depth: number): unknown => (depth === 0 ? 0 : [nested(depth - 1)]);

function png(width: number, height: number): Buffer {
  const bytes = Buffer.from(TINY_PNG);
  bytes.writeUInt32BE(width, 16);
  bytes.writeUInt32BE(height, 20);
  return bytes;
}

test.each([
  ["image", "png", png(16_384, 1464), undefined],
  ["image", "png", png(16_384, 1465), "RESOURCE_LIMIT"],
  ["image", "png", png(16_385, 1), "RESOURCE_LIMIT"],
  ["image", "jpg", png(1, 1), "TYPE_MISMATCH"],
  ["image", "png", png(1, 1).subarray(0, 18), "DECODE_FAILED"],
  ["media", "aac", hex("fff150"), undefined],
  ["media", "mp3", hex("fff150"), "TYPE_MISMATCH"],
  ["media", "mp3", hex("fffb90"), undefined],
  ["media", "mov", hex("0000000866747970"), undefined],
  ["media", "iso", hex("0000000866747970"), "TYPE_MISMATCH"],
  ["model3d", "glb", hex("676c5446020000000c000000"), undefined],
  ["model3d", "glb", hex("676c5446020000000d000000"), "TYPE_MISMATCH"],
  ["model3d", "gltf", gltf({ buffers: [{ uri: "data:,AA" }], deep: nested(63) }), undefined],
  ["model3d", "gltf", gltf({ deep: nested(64) }), "RESOURCE_LIMIT"],
  ["model3d", "gltf", gltf({ buffers: [{ uri: "../secret.bin" }] }), "EXTERNAL_URI"],
  ["model3d", "gltf", Buffer.from("[]"), "DECODE_FAILED"],
])("the policy on %s named .%s (%#)", (kind, extension, bytes, refusal) => {
  const inspect = () => inspectMediaUtilityBytes(kind, extension, bytes);
  if (refusal) expect(inspect).toThrow(`MEDIA_UTILITY_${refusal}`);
  else expect(inspect().byteLength).toBe(bytes.length);
});

const says = (answer: object) => `process.stdout.write(JSON.stringify(${JSON.stringify(answer)}))`;

test.each([
  ["refuses", says({ ok: false, code: "MEDIA_UTILITY_DECODE_FAILED" }), "DECODE_FAILED"],
  ["makes up a code", says({ ok: false, code: "<b>" }), "OUTPUT_INVALID"],
  ["has read something else", says({ ok: true, byteLength: 2 }), "OUTPUT_INVALID"],
  ["passes a giant", says({ ok: true, byteLength: 3, natural: { width: 20_000, height: 1 } }), "OUTPUT_INVALID"],
  ["floods", "process.stdout.write(Buffer.alloc(5 << 20)); setInterval(() => {}, 1000)", "OUTPUT_INVALID"],
  ["crashes", "process.exit(3)", "FAILED"],
  ["hangs", "for (;;);", "TIMEOUT"],
])("a worker that %s fails its inspection and leaves nothing behind", async (_, script, code) => {
  const folder = mkdtempSync(join(tmpdir(), "quorvel-media-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [workerPath, spoolRoot] = [join(folder, "worker.js"), join(folder, "spool")];
  writeFileSync(workerPath, script);
  const policies = { image: { wallMs: code === "TIMEOUT" ? 50 : 60_000 } };
  const supervisor = new PptxMediaUtilitySupervisor({ workerPath, spoolRoot, policies });
  const inspection = supervisor.inspectBytes({ kind: "image", extension: "png", bytes: hex("010203") });
  await expect(inspection).rejects.toThrow(`MEDIA_UTILITY_${code}`);
  expect(readdirSync(spoolRoot)).toEqual([]);
});
