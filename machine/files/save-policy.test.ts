import { mkdir, rm, symlink, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { scratchFolder } from "../../pptx-runtime/testing/scratch.ts";
import {
  liesIn,
  OsDocumentOwnershipGuard,
  type SaveGrant,
  StableDocumentSource,
  WorkspaceSavePolicy,
  wayFrom,
} from "../index.ts";

function newPolicy() {
  const root = scratchFolder();
  const ownership = new OsDocumentOwnershipGuard({ lockDirectory: join(root, "locks") });
  const policy = new WorkspaceSavePolicy({ source: new StableDocumentSource(), ownership });
  async function register(name: string, sourceRole: SaveGrant["sourceRole"], grant: Partial<SaveGrant> = {}) {
    const path = join(root, name);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, "deck");
    await policy.registerSource(path, { workspacePath: root, sourceRole, ...grant });
    return path;
  }
  return { root, policy, register };
}

it.each([
  ["deck_20250101_120000.PPTX", "deck"],
  ["deck_20250101_120000 (3).pptx", "deck_20250101_120000 (3)"],
  ["plain", "plain"],
  ["e\u0301.pptx", "\u00e9"],
])("reserves names for %s that no file and no other reservation has", async (name, stem) => {
  vi.setSystemTime(new Date(2025, 2, 4, 5, 6, 7));
  onTestFinished(() => void vi.useRealTimers());
  const { root, policy, register } = newPolicy();
  const source = await register(`input/${name}`, "input");
  await register(`output/${stem}_20250304_050607 (1).pptx`, "output");
  const targets = await Promise.all([policy.reserveTarget(source, "a"), policy.reserveTarget(source, "b")]);
  expect(targets.map(({ targetPath }) => basename(targetPath)).sort()).toEqual([
    `${stem}_20250304_050607 (2).pptx`,
    `${stem}_20250304_050607.pptx`,
  ]);
  expect(dirname(targets[0].targetPath)).toBe(join(root, "output"));
  await policy.assertWritableTarget(targets[0].targetPath);
});

it("protects registered sources, read roots and all input and upload folders, but no results", async () => {
  const { root, policy, register } = newPolicy();
  await register("files/upload.pptx", "upload", { readRoot: join(root, "files") });
  await register("output/product.pptx", "output");
  const isProtected = (name: string) => policy.isProtectedSource(join(root, name));
  const guarded = ["files/upload.pptx", "files/..other.pptx", "a/INPUT/b/c.pptx", "Data/Uploads/a.pptx"];
  const free = [
    "output/product.pptx",
    "files",
    "files-2/a.pptx",
    "output/other.pptx",
    "my-input/a.pptx",
    "uploads/a.pptx",
  ];
  expect([...guarded, ...free].filter(isProtected)).toEqual(guarded);
  await expect(policy.assertWritableTarget(join(root, "files/new.pptx"))).rejects.toThrow(
    "上传存档和input底稿不可覆盖",
  );
  await expect(policy.reserveTarget(join(root, "input/a.pptx"), "a")).rejects.toThrow("缺少此底稿所属会话的保存授权");
});

it("refuses a source that its grant does not cover", async () => {
  const { root, register } = newPolicy();
  await expect(register("a.pptx", "input", { workspacePath: "." })).rejects.toThrow("保存工作区必须是绝对路径");
  await expect(register("a.pptx", "input", { workspacePath: join(root, "a.pptx") })).rejects.toThrow(
    "保存工作区不可用",
  );
  await expect(register("a.pptx", "input")).rejects.toThrow("底稿不属于授权input目录");
  await expect(register("a.pptx", "output")).rejects.toThrow("产物不属于授权output目录");
  await expect(register("a.pptx", "upload")).rejects.toThrow("上传存档缺少授权读取范围");
  await expect(register("a.pptx", "upload", { readRoot: scratchFolder() })).rejects.toThrow(
    "上传存档不属于授权读取范围",
  );

  await register("output/a.pptx", "upload", { readRoot: root, workspacePath: scratchFolder() });
  await expect(register("output/a.pptx", "upload", { readRoot: root })).rejects.toThrow("该源文件已绑定另一保存工作区");
  await register("output/a.pptx", "output");
});

it("recognises a folder whose name begins with a capital letter, if the system ignores case", async () => {
  const { root, policy, register } = newPolicy();
  const source = await register("input/a.pptx", "input");
  await register("Output/b.pptx", "upload", { readRoot: root });
  await register("output/c.pptx", "output");
  expect(dirname((await policy.reserveTarget(source, "a")).targetPath).toLowerCase()).toBe(
    join(root, "output").toLowerCase(),
  );
  const isOutput = (path: string) => liesIn("/Users/a/output", path, "darwin");
  expect(["/Users/a/Output/b.pptx", "/Users/a/output-2/b.pptx", "/Users/a"].map(isOutput)).toEqual([
    true,
    false,
    false,
  ]);
});

it.skipIf(process.platform === "win32")("is not led astray by symbolic links", async () => {
  const { root, policy, register } = newPolicy();
  const source = await register("input/a.pptx", "input");
  await symlink(join(root, "input"), join(root, "output"));
  await expect(policy.reserveTarget(source, "a")).rejects.toThrow("output目录不能经过符号链接");
  await expect(policy.assertWritableTarget(join(root, "output/a.pptx"))).rejects.toThrow("PROTECTED_SOURCE");
  await rm(join(root, "output"));
  expect((await policy.reserveTarget(source, "a")).targetPath).toContain(join(root, "output"));
});

it.each([
  ["D:\\projects\\t1\\a.xlsx", undefined],
  ["\\\\server\\projects\\t1\\a.xlsx", undefined],
  ["C:\\Data\\projects-2\\a.xlsx", undefined],
  ["C:\\Data\\Projects\\t1\\a.xlsx", ["t1", "a.xlsx"]],
  ["C:\\Data\\projects", []],
])("on Windows, the relative path from a folder to %s is %j", (path, names) => {
  expect(wayFrom("C:\\Data\\projects", path, "win32")).toEqual(names);
});
