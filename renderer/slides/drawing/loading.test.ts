import { expect, test, vi } from "vitest";
import { nodeScratch } from "../../../pptx-runtime/testing/draw/node-canvas.ts";
import { createFontSync } from "./font-sync.ts";
import { PictureStore } from "./picture-store.ts";

test("pictures are decoded once, kept while they are used, and then removed, the oldest first", async () => {
  const decode = vi.fn(async (url: string) =>
    url === "broken" ? Promise.reject(new Error(url)) : nodeScratch(10, 10).canvas,
  );
  const store = new PictureStore(decode, 150);
  const onArrival = vi.fn();
  const [held, passing] = [store.hold(["a", "broken"], onArrival), store.hold(["a", "b", "c"])];
  await Promise.all([held.ready, passing.ready]);
  expect([decode.mock.calls.length, onArrival.mock.calls.length, store.get("broken")]).toEqual([4, 2, null]);
  passing.release();
  await Promise.resolve();
  expect(["a", "b", "c"].map((url) => store.get(url) !== undefined)).toEqual([true, false, true]);
});

test("a font is requested once, and a synchronisation that starts during another one includes new fonts", async () => {
  const ids = ["broken", "a"];
  const [loaded, announce] = [[] as string[], vi.fn()];
  let second: Promise<void> | undefined;
  const sync = createFontSync({
    list: async () => ids.map((id) => ({ id, family: id, bold: false, italic: false })),
    async load({ id }) {
      loaded.push(id);
      if (id === "broken") throw new Error(id);
      if (id === "a") ids.push("b");
      second ??= sync();
      return true;
    },
    announce,
  });
  await sync();
  await second;
  await sync();
  expect([loaded, announce.mock.calls.length]).toEqual([["broken", "a", "b"], 2]);
});
