import { chmod, readdir, readFile, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it } from "vitest";
import { scratchFolder } from "../../pptx-runtime/testing/scratch.ts";
import { captureDiskStamp, sha256 } from "../index.ts";
import { FileReplaceGuard } from "./file-replace.ts";
import { writeFailureCode } from "./obstacles.ts";

const guard = new FileReplaceGuard();
const bytes = Buffer.from("new");

it.skipIf(process.platform === "win32")(
  "makes a new file private and keeps a replaced file's permissions",
  async () => {
    const targetPath = join(scratchFolder(), "deck.pptx");
    await guard.commit(await guard.prepare({ targetPath, bytes }));
    expect((await stat(targetPath)).mode & 0o777).toBe(0o600);
    await chmod(targetPath, 0o666);
    await guard.commit(await guard.prepare({ targetPath, bytes, expectedStamp: await captureDiskStamp(targetPath) }));
    expect((await stat(targetPath)).mode & 0o777).toBe(0o666);
  },
);

it("leaves a write-protected file as it is, also for an administrator", async () => {
  const folder = scratchFolder();
  const targetPath = join(folder, "deck.pptx");
  await writeFile(targetPath, "old");
  await chmod(targetPath, 0o444);
  const refusal = await guard
    .prepare({ targetPath, bytes, expectedStamp: await captureDiskStamp(targetPath) })
    .catch((error) => error);
  expect([writeFailureCode(refusal), await readdir(folder)]).toEqual(["PERMISSION_DENIED", ["deck.pptx"]]);
});

it("overwrites another program's change only when told to, and says so", async () => {
  const targetPath = join(scratchFolder(), "deck.pptx");
  await writeFile(targetPath, "old");
  const request = { targetPath, bytes, expectedStamp: await captureDiskStamp(targetPath) };
  await writeFile(targetPath, "theirs");
  await expect(guard.commit(await guard.prepare(request))).rejects.toMatchObject({
    name: "FileReplaceError",
    message: "The source changed after save preparation",
    replacementMayHaveOccurred: false,
  });
  const result = await guard.commit(await guard.prepare(request), { onExternalModification: "overwrite" });
  expect(result).toMatchObject({ guaranteeLevel: "atomic-overwrite", outputHash: sha256(bytes) });
});

it("writes a file whose name is as long as names can be", async () => {
  const targetPath = join(scratchFolder(), `${"演".repeat(83)}.pptx`);
  await guard.commit(await guard.prepare({ targetPath, bytes }));
  expect(await readFile(targetPath, "utf8")).toBe("new");
});

it("streams chunks, and leaves nothing of a stream that ends early", async () => {
  const folder = scratchFolder();
  const request = { targetPath: join(folder, "deck.pptx"), createStream: () => [bytes, bytes] };
  await expect(guard.prepareStream({ ...request, expectedSize: 7 })).rejects.toMatchObject({
    code: "PERSISTENCE_FAILED",
    cause: { message: "streamed output size mismatch" },
  });
  expect(await readdir(folder)).toEqual([]);
  const prepared = await guard.prepareStream(request);
  expect(prepared).toMatchObject({ outputSize: 6, outputHash: sha256("newnew") });
  expect(await readFile(prepared.tempPath, "utf8")).toBe("newnew");
});
