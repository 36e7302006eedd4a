import { expect, test } from "vitest";
import { importProblem } from "./layers.ts";

const ENGINE = "pptx-runtime/file";

test.each([
  [`${ENGINE}/model/fill.ts`, "./records/fill.ts", undefined],
  [`${ENGINE}/model/fill.ts`, "../xml/index.ts", undefined],
  [`${ENGINE}/index.ts`, "./edit/index.ts", undefined],
  [`${ENGINE}/xml/parse.test.ts`, "../../testing/index.ts", undefined],
  [`${ENGINE}/model/fill.ts`, "../xml/slide-scan.ts", `import the public module, ${ENGINE}/xml/index.ts`],
  [`${ENGINE}/model/fill.ts`, "../edit/index.ts", `${ENGINE}/edit is a higher layer than ${ENGINE}/model`],
  [`${ENGINE}/model/fill.ts`, "../index.ts", `${ENGINE} is a higher layer than ${ENGINE}/model`],
  ["pptx-runtime/workspace/open.ts", "../file/model/index.ts", `import the public module, ${ENGINE}/index.ts`],
  ["pptx-runtime/workspace/open.ts", "../testing/index.ts", "that is for tests and tools only"],
  ["packages/desktop/app.ts", "../../shared/index.ts", "a package imports nothing of the project"],
  ["main/services/start.ts", "../../backend/store/index.ts", "the backend is a program of its own"],
  ["elsewhere/thing.ts", "../shared/index.ts", "one of the two belongs to no layer"],
])("%s importing %s", (file, specifier, problem) => {
  expect(importProblem(file, specifier)).toBe(problem);
});
