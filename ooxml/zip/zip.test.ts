import { randomBytes } from "node:crypto";
import { zipSync } from "fflate";
import { describe, expect, test } from "vitest";
import { unzipParts, zipParts } from "../../pptx-runtime/testing/index.ts";
import { listZip, readZip, readZipSync, writeZip, writeZipInChunks, writeZipSync, type ZipEntry } from "./index.ts";

const text = (value: string) => new TextEncoder().encode(value);

const ENTRIES: ZipEntry[] = [
  { path: "z.xml", bytes: text("<a/>".repeat(100)) },
  { path: "1", bytes: text("") },
  { path: "媒体/图.png", bytes: new Uint8Array(randomBytes(1000)), stored: true },
  { path: "large.bin", bytes: text("0123456789".repeat(30_000)) },
];

/** Comparing texts is much faster than comparing arrays of bytes. */
function inHex(parts: Iterable<[string, Uint8Array]>): [string, string][] {
  return Array.from(parts, ([path, bytes]) => [path, Buffer.from(bytes).toString("hex")]);
}

/** Replaces a 32-bit field in the first directory header of a file. */
function withDirectoryField(file: Uint8Array, offset: number, value: number): Uint8Array {
  const copy = Buffer.from(file);
  copy.writeUInt32LE(value, copy.indexOf("PK\x01\x02") + offset);
  return copy;
}

test("entries are read in their order with the same bytes, also by another program", async () => {
  const file = await writeZip(ENTRIES);
  const expected = inHex(ENTRIES.map(({ path, bytes }) => [path, bytes]));
  expect(inHex(await readZip(file))).toEqual(expected);
  expect(inHex(readZipSync(file))).toEqual(expected);
  expect(new Map(inHex(unzipParts(file)))).toEqual(new Map(expected));
  expect(Buffer.compare(writeZipSync(ENTRIES), file)).toBe(0);
  expect(Buffer.from(file).includes(Buffer.from(ENTRIES[2]!.bytes))).toBe(true);
});

test("an entry that is compressed in several steps can be read as a whole", async () => {
  const bytes = Buffer.alloc(9_000_001, "0123456");
  expect(bytes.equals(readZipSync(await writeZip([{ path: "a", bytes }])).get("a")!)).toBe(true);
});

test("an entry is copied to another archive in its compressed form", async () => {
  const rows = Array.from({ length: 40_000 }, (_, row) => `<row r="${row}" v="${(row * row) % 977}"/>`).join("");
  const short = Array.from({ length: 600 }, (_, at) => [`${at}.xml`, text(`<a n="${at}">${at}</a>`)] as const);
  const video = new Uint8Array(randomBytes(2_500_000));
  // This compression level isn't used by our own writer.
  const file = zipSync(
    { "sheet.xml": text(rows), "a.mp4": [video, { level: 0 }], ...Object.fromEntries(short) },
    { level: 1 },
  );
  const dataOf = (archive: Uint8Array) => inHex(Array.from(listZip(archive), ([path, { data }]) => [path, data]));
  const entries = Array.from(await readZip(file), ([path, bytes]) => ({ path, bytes }));
  const written = await writeZip(entries);
  expect(dataOf(written)).toEqual(dataOf(file));
  expect(Buffer.compare(Buffer.concat(await writeZipInChunks(entries)), written)).toBe(0);
  expect(inHex(unzipParts(written))).toEqual(inHex(unzipParts(file)));
});

test("folders are left out, and an entry that is stored twice is only read once", async () => {
  const part = { path: "a/b.xml", bytes: text("b") };
  const file = writeZipSync([{ path: "/", bytes: text("") }, { path: "a/", bytes: text("") }, part, part]);
  expect([...(await readZip(file)).keys()]).toEqual(["a/b.xml"]);
});

test("sizes in a ZIP64 extra field are read", async () => {
  const plain = Buffer.from(writeZipSync([{ path: "a", bytes: text("hello"), stored: true }]));
  const header = plain.indexOf("PK\x01\x02");
  const extra = Buffer.from([9, 9, 1, 0, 7, 1, 0, 16, 0, 5, 0, 0, 0, 0, 0, 0, 0, 5, 0, 0, 0, 0, 0, 0, 0]);
  plain.fill(0xff, header + 20, header + 28).writeUInt16LE(extra.length, header + 30);
  const file = Buffer.concat([plain.subarray(0, -22), extra, plain.subarray(-22)]);
  expect((await readZip(file)).get("a")).toEqual(text("hello"));
});

describe("a bad archive ends in a clear error", () => {
  const good = zipParts({ "a.xml": "x".repeat(1_000_000) });
  const named = (...paths: string[]) => writeZipSync(paths.map((path, i) => ({ path, bytes: text(String(i)) })));

  test.each([
    ["no archive", text("just some text, long enough to be searched"), "PPTX_NOT_AN_ARCHIVE"],
    ["an empty file", text(""), "PPTX_NOT_AN_ARCHIVE"],
    ["cut short", good.subarray(0, -30), "PPTX_NOT_AN_ARCHIVE"],
    ["a wrong checksum", withDirectoryField(good, 16, 1), "PPTX_ARCHIVE_DAMAGED"],
    ["an entry outside the file", withDirectoryField(good, 42, 1e9), "PPTX_ARCHIVE_DAMAGED"],
    ["a small entry that outgrows its size", withDirectoryField(good, 24, 10), "PPTX_ARCHIVE_DAMAGED"],
    ["a large entry that outgrows its size", withDirectoryField(good, 24, 500_000), "PPTX_ARCHIVE_DAMAGED"],
    ["an entry of gigabytes", withDirectoryField(good, 24, 3e9), "PPTX_ARCHIVE_UNSAFE"],
    ["an entry that runs over the others", withDirectoryField(writeZipSync(ENTRIES), 20, 1e6), "PPTX_ARCHIVE_UNSAFE"],
    ["two contents under one name", named("a", "a"), "PPTX_ARCHIVE_UNSAFE"],
    [
      "thousands of one name",
      writeZipSync(Array(5000).fill({ path: "a", bytes: text(""), stored: true })),
      "PPTX_ARCHIVE_UNSAFE",
    ],
    ["a name that climbs out", named("ppt/../../x"), "PPTX_ARCHIVE_UNSAFE"],
    ["a name that climbs out with backslashes", named("..\\x"), "PPTX_ARCHIVE_UNSAFE"],
    ["an absolute name", named("/etc/x"), "PPTX_ARCHIVE_UNSAFE"],
  ])("%s", async (_, file, code) => {
    await expect(readZip(file)).rejects.toMatchObject({ code });
  });
});
