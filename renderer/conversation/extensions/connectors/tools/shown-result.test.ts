import { expect, test } from "vitest";
import { shownResult } from "./shown-result.ts";

test("pictures are shown instead of their bytes", () => {
  const data = "iVBO".repeat(1024);
  const picture = { type: "image", mimeType: "image/png", data };
  const { json, pictures } = shownResult({
    content: [{ type: "text", text: "好" }, picture, { ...picture, mimeType: "text/html" }],
  });
  expect(pictures).toEqual([`data:image/png;base64,${data}`]);
  expect(json).toContain('"data": "(3 KB)"');
  expect(json).toContain("好");
  expect(json).not.toContain("iVBO");
});
