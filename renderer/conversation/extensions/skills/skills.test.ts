import { beforeEach, expect, test, vi } from "vitest";
import { writeZipSync } from "../../../../ooxml/index.ts";
import {
  locateSkillManifest,
  readFrontMatterField,
  SKILL_LIMITS,
  type SkillFileNode,
  splitFrontMatter,
} from "../../../../shared/conversation/index.ts";
import { resolveSkillFileLink } from "./file-links.ts";
import { importSelectedSkillFiles, type PickedFile } from "./upload/intake.ts";
import { sameNameConflictDialog, uploadConflictDialog } from "./upload/name-conflict.ts";

const context = { showToast: vi.fn(), syncUploadState: vi.fn(), setImportMethod: vi.fn() };
beforeEach(() => void vi.clearAllMocks());

const file = (path: string, content: string | Uint8Array = "x"): PickedFile => ({
  path,
  file: new File([Buffer.from(content)], path.split("/").at(-1) ?? ""),
});

test.each<[string[], string | undefined]>([
  [["my-skill/SKILL.md", "my-skill/scripts/run.py"], "my-skill/SKILL.md"],
  [["SKILL.md", "elsewhere/a.md"], "SKILL.md"],
  [["my-skill\\SKILL.md", "__MACOSX/a"], "my-skill/SKILL.md"],
  [["a/SKILL.md", "b/readme.md"], undefined],
  [["a/SKILL.md", "b/SKILL.md"], undefined],
  [["a/SKILL.md", "readme.md"], undefined],
  [["a/x/SKILL.md"], undefined],
  [["skill.md"], undefined],
])("the document of %j is %s", (paths, document) => {
  expect(locateSkillManifest(paths)).toBe(document);
});

test("the fields of a header are read in all usual forms", () => {
  const { header, body } = splitFrontMatter(
    [
      "---",
      "name: 'it''s'",
      'title: "a \\"b\\""',
      "folded: >-",
      "  one",
      "",
      "  two",
      "literal: |",
      "  one",
      "\ttwo",
      "empty:",
      "  name: inner",
      "---",
      "",
      "Text",
      "---",
      "More",
    ].join("\r\n"),
  );
  const keys = ["name", "title", "folded", "literal", "empty", "inner", "na"];
  expect(keys.map((key) => readFrontMatterField(header, key))).toEqual([
    "it's",
    'a "b"',
    "one two",
    "one\ntwo",
    "",
    "",
    "",
  ]);
  expect(body).toBe("Text\r\n---\r\nMore");
  expect(splitFrontMatter("No header\n---\nname: a\n---").header).toBe("");
});

test("a document, a folder and an archive are uploaded completely, and a failure doesn't change the dialog", async () => {
  const bytes = Uint8Array.of(0, 255, 10);
  await importSelectedSkillFiles([file("周报.md", "text")], "file", context);
  await importSelectedSkillFiles([file("a/SKILL.md"), file("a/x.bin", bytes), file("a/.DS_Store")], "folder", context);
  const entries = [
    { path: "b/SKILL.md", bytes: Buffer.from("x".repeat(5000)) },
    { path: "b/a.txt", bytes: Buffer.from("a") },
  ];
  await importSelectedSkillFiles([file("b.zip", writeZipSync(entries))], "file", context);
  const [single, folder, archive] = context.syncUploadState.mock.calls.map(([files]) => files);
  expect(single).toMatchObject([{ path: "SKILL.md", size: 4 }]);
  expect(folder).toEqual([expect.anything(), { path: "a/x.bin", size: 3, content: bytes }]);
  expect(archive).toMatchObject([{ path: "b/a.txt" }, { path: "b/SKILL.md", size: 5000 }]);
  expect(context.setImportMethod.mock.calls.flat()).toEqual(["file", "folder", "archive"]);
  expect(context.showToast).not.toHaveBeenCalled();

  vi.clearAllMocks();
  const gone = file("a/gone.md");
  vi.spyOn(gone.file, "arrayBuffer").mockRejectedValue(new Error("NotFoundError"));
  const large = { path: "big/SKILL.md", bytes: Buffer.alloc(SKILL_LIMITS.maxFileBytes + 1) };
  const refused: [PickedFile[], "file" | "folder", string][] = [
    [[], "file", "请选择文件"],
    [[file("a.zip"), file("b.zip")], "file", "一次只能添加一个"],
    [[file("a.zip"), file("SKILL.md")], "file", "不能和其他文件一起"],
    [[file("a.zip", "no archive")], "file", "已损坏"],
    [[file("a.zip", writeZipSync([large]))], "file", "单个文件不能超过"],
    [[file("a.txt"), file("b.txt")], "file", "请选择 SKILL.md"],
    [[file("a/readme.md")], "folder", "根目录中没有 SKILL.md"],
    [[file("a/SKILL.md"), gone], "folder", "无法读取文件“a/gone.md”"],
  ];
  for (const [picked, method, text] of refused) {
    await importSelectedSkillFiles(picked, method, context);
    expect(context.showToast).toHaveBeenLastCalledWith("error", expect.stringContaining(text));
  }
  expect(context.syncUploadState).not.toHaveBeenCalled();
});

test("links between a skill's files are found despite other cases, separators and folders", () => {
  const leaf = (path: string): SkillFileNode => ({ type: "file", name: path.split("/").at(-1) ?? "", path, size: 1 });
  const docs = {
    type: "folder",
    name: "docs",
    path: "docs",
    children: [leaf("docs/Changelog.md"), leaf("docs/guide.md")],
  };
  const tree = [docs as SkillFileNode, leaf("CHANGELOG.md"), leaf("guide.md")];
  const links = ["guide.md", "docs\\Guide.MD", "old/CHANGELOG.md", " ./docs/guide.md ", "absent.md", " ", "/"];
  expect(links.map((link) => resolveSkillFileLink(tree, link))).toEqual([
    "guide.md",
    "docs/guide.md",
    "CHANGELOG.md",
    "docs/guide.md",
    undefined,
    undefined,
    undefined,
  ]);
});

test("before a skill is replaced, its source is shown", () => {
  const { message } = sameNameConflictDialog("周报", "vevizura", "local", false);
  expect(message).toContain("本地已从“技能广场（VevizUra）”安装了同名技能“周报”，现在要从“本地上传”安装同名技能。");
  const titleFor = (source: string, author?: string) =>
    uploadConflictDialog({ displayName: "周报", source, ...(author && { author }) }, "小王").title;
  expect([titleFor("built-in"), titleFor("local", "小李"), titleFor("local", "小王"), titleFor("local")]).toEqual([
    "同名技能来自不同来源",
    "同名技能来自不同发布者",
    "已有同名技能",
    "已有同名技能",
  ]);
});
