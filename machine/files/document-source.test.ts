import { appendFileSync } from "node:fs";
import files, { mkdir, symlink, writeFile } from "node:fs/promises";
import { syncBuiltinESMExports } from "node:module";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { scratchFolder } from "../../pptx-runtime/testing/scratch.ts";
import { captureDiskStamp, StableDocumentSource } from "../index.ts";

const source = new StableDocumentSource({ maxBytes: 100 });
const COMPOUND_FILE = Buffer.from("d0cf11e0a1b11ae1", "hex");

async function fileWith(content: string | Uint8Array, name = "deck.pptx") {
  const path = join(scratchFolder(), name);
  await writeFile(path, content);
  return { path, identity: await source.identify(path) };
}

it.skipIf(process.platform === "win32")("gives a file the same normalised key for all of its paths", async () => {
  const { path, identity } = await fileWith("deck", "e\u0301.pptx");
  await symlink(path, `${path}.link`);
  expect(await source.identify(`${path}.link`)).toEqual({ ...identity, requestedPath: `${path}.link` });
  expect(identity).toMatchObject({ canonicalPath: path, key: `${identity.volumeId}:${path.normalize("NFC")}` });
});

it("gives a Save As target the key that it will have, in the folder that was asked for", async () => {
  const folder = join(scratchFolder(), "e\u0301");
  const path = join(folder, "e\u0301.pptx");
  await expect(source.identifySaveTarget(path)).rejects.toThrow("The Save As target directory is unavailable");
  await mkdir(folder);
  const { identity, expectedStamp } = await source.identifySaveTarget(path);
  expect([identity.canonicalPath, expectedStamp]).toEqual([join(folder, "\u00e9.pptx"), undefined]);
  await writeFile(identity.canonicalPath, "deck");
  expect(await source.identifySaveTarget(identity.canonicalPath)).toMatchObject({
    identity: { key: identity.key },
    expectedStamp: await captureDiskStamp(identity.canonicalPath),
  });
});

it("reads a file even if Node reports other volume numbers for paths than for open files", async () => {
  const { stat } = files;
  vi.spyOn(files, "stat").mockImplementation(async (...asked) => {
    const status = await stat(...asked);
    return Object.assign(status, { dev: BigInt(status.dev) + 2n ** 32n });
  });
  syncBuiltinESMExports();
  onTestFinished(() => {
    vi.restoreAllMocks();
    syncBuiltinESMExports();
  });
  const { path, identity } = await fileWith("deck");
  await expect(source.readVerified(path, identity)).resolves.toMatchObject({ identity });
  expect((await source.identifySaveTarget(path)).expectedStamp).toEqual(await captureDiskStamp(path));
});

it("reads a file of exactly the limit, with its stamp", async () => {
  const bytes = new Uint8Array(100).fill(7);
  const { path, identity } = await fileWith(bytes);
  expect(await source.readVerified(path, identity)).toEqual({
    identity,
    bytes,
    diskStamp: await captureDiskStamp(path),
  });
});

it.each([
  ["SOURCE_TOO_LARGE", Buffer.alloc(101)],
  ["SOURCE_LEGACY_FORMAT", COMPOUND_FILE],
  ["SOURCE_ENCRYPTED", Buffer.concat([COMPOUND_FILE, Buffer.from("EncryptedPackage", "utf16le")])],
])("refuses a file with %s", async (code, content) => {
  const { path, identity } = await fileWith(content);
  await expect(source.readVerified(path, identity)).rejects.toMatchObject({ name: "DocumentSourceError", code });
});

it("refuses a file that is missing, is another one or changes while it is read", async () => {
  const { path, identity } = await fileWith("deck");
  await expect(source.readVerified(`${path}.gone`, identity)).rejects.toThrow("The source could not be read safely");
  await expect(source.readVerified(path, { ...identity, key: "dev:0:/" })).rejects.toThrow("reserved canonical path");
  const other = await fileWith("other");
  await expect(source.readVerified(other.path, identity)).rejects.toThrow("changed identity during the read");

  // The expected path is consulted just after the first look at the file, which is the moment to change it.
  const meddling = {
    ...identity,
    get canonicalPath() {
      appendFileSync(path, "!");
      return identity.canonicalPath;
    },
  };
  await expect(source.readVerified(path, meddling)).rejects.toMatchObject({ code: "SOURCE_CHANGED" });
});
