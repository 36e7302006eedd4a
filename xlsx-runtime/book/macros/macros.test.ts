import { expect, it, test } from "vitest";
import { compressOvba, decompressOvba } from "./compression.ts";
import { buildCaptionControlProps, buildMorphDataControlProps } from "./control-properties.ts";
import { readVbaModuleRecords } from "./modules.ts";

const bytes = (text: string) => new TextEncoder().encode(text);
/** Data that can't be compressed, since no sequence of three bytes is repeated. */
const noise = Uint8Array.from({ length: 4096 }, (_, at) => (at % 2 ? at >> 5 : (at * 7) >> 1));

test.each([
  ["nothing", new Uint8Array()],
  ["a run", new Uint8Array(4096).fill(7)],
  ["two chunks", bytes("Sub A()\r\n  MsgBox 1\r\nEnd Sub\r\n".repeat(170)).subarray(0, 5000)],
  ["noise", noise],
])("packs %s so that it comes back", (_, source) => {
  expect(decompressOvba(compressOvba(source))).toEqual(source);
});

it("unpacks macros that other programs have compressed", () => {
  // The example of the format's own documentation.
  const packed =
    "012fb00023616161626364658266007061676869" + "6a013808616b6c00306d6e6f700671027004107273747576107778797a003c";
  expect(decompressOvba(Buffer.from(packed, "hex"))).toEqual(
    bytes("#aaabcdefaaaaghijaaaaaklaaamnopqaaaaaaaaaaaarstuvwxyzaaa"),
  );
  expect(() => decompressOvba(bytes("x"))).toThrow("bad signature");
  expect(decompressOvba(Uint8Array.of(1, 5, 0xb0, 2, 65, 0xff, 0xff, 66))).toEqual(bytes("A"));
});

it("finds the modules of a project", () => {
  const record = (id: number, data: readonly number[]) => [id, 0, data.length, 0, 0, 0, ...data];
  const stream = [
    ...record(3, [0xa8, 3]),
    ...[9, 0, 4, 0, 0, 0, 1, 2, 3, 4, 5, 6],
    ...[...record(0x19, [0xb1, 0xed]), ...record(0x31, [9, 1, 0, 0]), ...record(0x22, []), ...record(0x2b, [])],
    ...[...record(0x19, [0x4d]), ...record(0x21, []), ...record(0x2b, []), 0x19, 0, 99, 0, 0, 0],
  ];
  expect(readVbaModuleRecords(Uint8Array.from(stream))).toEqual([
    { name: "表", type: "document", offset: 265 },
    { name: "M", type: "standard", offset: 0 },
  ]);
});

it("describes controls", () => {
  const hex = (data: Uint8Array) => Buffer.from(data).toString("hex");
  expect(hex(buildCaptionControlProps({ caption: "Go", width: 10, height: 2 }))).toMatch(
    /^00021400280000000200008\w476f00000401000034000000/,
  );
  expect(hex(buildCaptionControlProps({}))).toMatch(/^00020c00200000005007000070020000/);
  expect(hex(buildMorphDataControlProps({ caption: "是" }))).toMatch(
    /^00021c0001018080000000001b48802c0200000050070000700200002f660000/,
  );
});
