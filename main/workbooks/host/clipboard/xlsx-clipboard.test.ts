import { isDeepStrictEqual } from "node:util";
import { expect, onTestFinished, test, vi } from "vitest";
import { MIB } from "../../../../shared/index.ts";
import { XlsxClipboard } from "./xlsx-clipboard.ts";

const sender = { page: { id: 7 } };

function rig(system: Record<string, Uint8Array | string> = {}) {
  const clock = { now: 0 };
  const focus = { isHere: true };
  const clipboard = new XlsxClipboard(
    {
      read: async (type) => (type in system ? Buffer.from(system[type] ?? "") : undefined),
      write: async (formats) => void Object.assign(system, formats),
      watchWritten() {
        const written = { ...system };
        return async () => isDeepStrictEqual(system, written);
      },
    },
    (_: typeof sender, needs) => {
      if (needs.focus && !focus.isHere) throw new Error("not focused");
    },
    () => clock.now,
  );
  return { clipboard, clock, focus, system };
}

test("each key press or click allows reading the clipboard once, within half a minute", async () => {
  const { clipboard, clock } = rig({ "text/plain": "甲\t乙", "text/html": "", "image/png": Buffer.from([1, 2]) });
  clipboard.recordInput(sender);
  clock.now = 30_000;
  expect(await clipboard.read(sender)).toEqual({ text: "甲\t乙", png: Buffer.from([1, 2]) });
  await expect(clipboard.read(sender)).rejects.toThrow("recent user input");
  clipboard.recordInput(sender);
  clock.now += 30_001;
  await expect(clipboard.read(sender)).rejects.toThrow("recent user input");
});

test.each<[until: string, end: (clipboard: ReturnType<typeof rig>["clipboard"]) => unknown]>([
  ["has ended", (clipboard) => clipboard.recordCopies(8, 0)],
  ["has ended with its page", (clipboard) => clipboard.revoke(8)],
  ["has taken half a minute", () => vi.advanceTimersByTime(1)],
])("a paste waits for the copy that another page is making until that %s", async (_, end) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { clipboard, system } = rig({ "text/plain": "before" });
  for (const count of [1, 2, 1]) clipboard.recordCopies(8, count);
  clipboard.recordInput(sender);
  const pasted = clipboard.read(sender);
  await vi.advanceTimersByTimeAsync(29_999);
  system["text/plain"] = "copied";
  end(clipboard);
  expect(await pasted).toEqual({ text: "copied" });
  clipboard.recordInput(sender);
  expect(await clipboard.read(sender)).toEqual({ text: "copied" });
});

test("a copy can finish after people have switched to another window, and has text and HTML of a limited size", async () => {
  const { clipboard, focus, system } = rig();
  const write = (content: unknown) => {
    clipboard.record(sender.page.id);
    return clipboard.write(sender, content);
  };
  focus.isHere = false;
  await write({ text: "1\t2", html: "<table>" });
  expect(system).toEqual({ "text/plain": "1\t2", "text/html": "<table>" });
  clipboard.record(sender.page.id);
  await expect(clipboard.read(sender)).rejects.toThrow("not focused");
  focus.isHere = true;
  await write({ text: "1", cells: new Uint8Array([7]) });
  clipboard.recordInput(sender);
  expect(await clipboard.read(sender)).toEqual({ isAsWritten: true });
  clipboard.recordInput({ page: { id: 8 } });
  expect(await clipboard.read({ page: { id: 8 } })).toMatchObject({ text: "1", cells: Buffer.from([7]) });
  system["text/plain"] = "2";
  clipboard.recordInput(sender);
  expect(await clipboard.read(sender)).toMatchObject({ text: "2" });
  const half = "文".repeat((16 * MIB) / 3);
  for (const bad of [
    { text: "1", rtf: "" },
    { text: "1", cells: "7" },
    { text: 1 },
    { text: half, html: `${half}......` },
  ]) {
    await expect(write(bad)).rejects.toThrow("Invalid clipboard payload");
  }
});
