import { expect, test } from "vitest";
import { openPptx } from "../file/index.ts";
import { buildDeck, buildFont } from "../testing/index.ts";
import { NodeSlidesRenderResources } from "./render-resources.ts";

test("documents share metrics unless they have an id or fonts of their own", async () => {
  const resources = new NodeSlidesRenderResources();
  await resources.ready();
  const [one, two] = [await openPptx(await resources.createBlankPptx()), await openPptx(buildDeck())];
  const data = buildFont({ family: "Own", advance: 700 });
  const embedding = { ...two, embeddedFonts: [{ family: "Own", bold: false, italic: false, data }] };
  const owned = resources.metrics(one, "doc:1");

  expect(resources.metrics(one)).toBe(resources.metrics(two));
  expect(resources.metrics({ ...one }, "doc:1")).toBe(owned);
  expect(resources.metrics(one, "doc:2")).not.toBe(owned);
  expect(
    resources.metrics(embedding).measure("A", { fontFamily: "Own", fontSizePx: 10, bold: true, italic: false }),
  ).toBe(7);
  resources.releaseDocumentFonts("doc:1", false);
  expect(resources.metrics(one, "doc:1")).not.toBe(owned);
});
