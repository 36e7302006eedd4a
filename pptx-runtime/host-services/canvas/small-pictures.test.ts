import { expect, test } from "vitest";
import { pageOf, picture } from "../../analysis/testing/pages.ts";
import type { RenderSlide } from "../../render/index.ts";
import { paintSmall } from "./small-pictures.ts";

test("a picture that can't be decoded is transparent in a small rendering of the page", async () => {
  const page = await pageOf([picture(2, [320, 180, 640, 360])]);
  const withPicture = (dataUrl: string): RenderSlide => ({
    ...page,
    nodes: page.nodes.map((node) => (node.type === "picture" ? { ...node, dataUrl } : node)),
  });
  const metafile = paintSmall(withPicture("data:image/x-wmf;base64,183GmgAA"), 64);
  const alphaAt = (x: number, y: number) => metafile?.rgba[4 * (y * 64 + x) + 3];
  expect(alphaAt(2, 2)).toBe(255);
  expect(alphaAt(32, 18)).toBeLessThan(255);
});
