import { expect, test } from "vitest";
import { buildDeck, pictureXml, shapeXml, TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import { openedDeck } from "./behind-the-page.ts";

/**
 * This needs a real browser, with separate contexts for the page and its bridge script, a security policy, `blob:`
 * addresses and ports.
 */
test("pictures, gestures and uploads cross between the page, its bridge and the main process", async () => {
  const shapes = [pictureXml("rId9", { id: 3 }), shapeXml({ id: 2, preset: "roundRect" })];
  const rels = [{ id: "rId9", type: "image", target: "../media/dot.png" }];
  const { home, editor } = await openedDeck(
    buildDeck({ slides: [{ shapes, rels }], parts: { "ppt/media/dot.png": TINY_PNG } }),
  );

  const picture = await editor.ask(async ({ slidesApi, slidesRuntime }) => {
    const node = (await slidesApi.getRenderSlides())?.[0]?.nodes.find((node) => node.type === "picture");
    const image = Object.assign(new Image(), { src: node?.dataUrl ?? "" });
    await image.decode();
    return { address: image.src, byteLength: (await slidesRuntime.readPicture(image.src))?.length };
  });
  expect(picture).toEqual({ address: expect.stringMatching(/^blob:.*#image\/png$/), byteLength: TINY_PNG.length });

  const adjusted = await editor.ask(async ({ slidesApi }) => {
    const shape = { slideIndex: 0, sourceId: "e_2" };
    await slidesApi.setShapeAdjust({ ...shape, adjust: { adj: 30_000 }, preview: true });
    return slidesApi.setShapeAdjust({ ...shape, adjust: { adj: 40_000 } });
  });
  expect(adjusted?.nodes.at(-1)).toMatchObject({ adjust: { adj: 40_000 } });

  const uploaded = await editor.ask(async ({ slidesRuntime }) => {
    const bytes = new Uint8Array(5 * 2 ** 20).fill(7);
    const upload = await slidesRuntime.openResourceIngress({
      kind: "print",
      resourceCount: 1,
      declaredBytes: bytes.length,
    });
    await upload.writeResource(0, bytes);
    return upload.complete();
  });
  expect(uploaded.hashes).toHaveLength(1);
  expect(home.log).not.toMatch(/\| (ERROR|WARN) \|/);
});
