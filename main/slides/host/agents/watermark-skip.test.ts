import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../ai/testing/scratch-folder.ts";
import { registerWatermarkSkip, WATERMARK_SKIP_MANIFEST } from "./watermark-skip.ts";

test.each([
  ['{"paths":["A.pptx",7]}', "linux", ["A.pptx", "a.pptx"]],
  ['{"paths":["A.pptx"]}', "win32", ["A.pptx"]],
  ['{"paths":["cut o', "linux", ["a.pptx"]],
] as const)("the manifest %s on %s", (before, system, paths) => {
  const { folder } = scratchFolder();
  const manifest = join(folder, WATERMARK_SKIP_MANIFEST);
  writeFileSync(manifest, before);
  expect(registerWatermarkSkip(join(folder, "a.pptx"), system)).toBe(true);
  expect(JSON.parse(readFileSync(manifest, "utf8"))).toEqual({ paths });
  expect(readdirSync(folder)).toHaveLength(1);
  expect(registerWatermarkSkip(join(folder, "gone", "a.pptx"), system)).toBe(false);
});
