import { resolve } from "node:path";
import { expect, test } from "vitest";
import { DocumentQueue, decksAmong } from "./document-queue.ts";

test("takes sixteen decks of a launch, each from its own folder, and those that come while it opens", async () => {
  const queue = new DocumentQueue();
  const names = Array.from({ length: 20 }, (_, number) => `${number}.PPTX`);
  await queue.add(decksAmong(["--open-file=x.pptx", "notes.txt", ...names], "/first"));
  const opened: string[] = [];
  await queue.start(async (path) => {
    await Promise.resolve();
    if (opened.push(path) === 1) void queue.add(decksAmong(["../first/3.PPTX", "late.pptx"], "/second"));
  });
  expect(opened).toEqual([...names.slice(0, 16).map((name) => resolve("/first", name)), resolve("/second/late.pptx")]);
  expect(queue.isIdle).toBe(true);
});
