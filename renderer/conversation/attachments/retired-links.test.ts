import { expect, test } from "vitest";
import { isRetiredLink, parseWorkspaceFileLink } from "./retired-links.ts";

test.each([
  ["/api/workspace/download?path=%E5%91%A8%E6%8A%A5%2Fa.docx&v=1", true, "周报/a.docx"],
  ["/api/workspace/file/raw?", true, undefined],
  ["/api/workspace/file/raw", false, undefined],
  ["/uploads/1/a.docx?path=b", false, undefined],
])("the link %s is retired: %j", (url, isRetired, path) => {
  expect([isRetiredLink(url), parseWorkspaceFileLink(url)]).toEqual([isRetired, path]);
});
