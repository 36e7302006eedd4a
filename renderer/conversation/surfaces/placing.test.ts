import { expect, test, vi } from "vitest";
import { deferred } from "../../../shared/index.ts";
import type { SurfaceClient } from "./client.ts";
import { inOrder, placerOf } from "./placing.ts";

test("if a surface gets another epoch while it is placed, it is placed again with the new one", async () => {
  vi.stubGlobal("devicePixelRatio", 1);
  const sent: unknown[] = [];
  const control = async (request: object) => {
    sent.push(request);
    if (sent.length === 1) throw new Error("Stale surface handle");
  };
  const placer = (surfaceEpoch: number) =>
    placerOf({ control } as Pick<SurfaceClient, "control">, { surfaceId: "s", surfaceEpoch }, "r");
  const busy = deferred();
  const before = inOrder.run(() => busy.promise);
  const bounds = { x: 0, y: 0, width: 800, height: 600 };
  const [first, next] = [placer(1), placer(2)];
  first(bounds);
  next({ ...bounds, width: 700 });
  next(bounds);
  busy.resolve();
  await before;
  await inOrder.run(async () => {});
  expect(sent).toMatchObject([
    { surface: { surfaceEpoch: 1 }, bounds },
    { surface: { surfaceEpoch: 2 }, bounds },
  ]);
  vi.unstubAllGlobals();
});
