import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { untilTyped } from "./keep-typing.ts";

let page: EventTarget & { hasFocus(): boolean };

beforeEach(() => {
  vi.useFakeTimers();
  page = Object.assign(new EventTarget(), { hasFocus: () => true });
  vi.stubGlobal("document", page);
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function typing() {
  const at = { isEditing: true };
  const workbook = {
    isCellEditing: () => at.isEditing,
    endEditingAsync: async () => {
      at.isEditing = false;
      return true;
    },
  };
  return { at, typed: untilTyped(workbook) };
}

test("a task waits as long as people are typing", async () => {
  const { at, typed } = typing();
  for (let count = 0; count < 6; count++) {
    await vi.advanceTimersByTimeAsync(10_000);
    page.dispatchEvent(new Event("keydown"));
  }
  expect(at.isEditing).toBe(true);
  at.isEditing = false;
  await vi.advanceTimersByTimeAsync(100);
  expect(await typed).toBe(false);
});

test("after a long pause, typing continues in the same cell, unless the page has lost the focus", async () => {
  const thinking = typing();
  await vi.advanceTimersByTimeAsync(16_000);
  expect([await thinking.typed, thinking.at]).toEqual([true, { isEditing: false }]);

  page.hasFocus = () => false;
  const gone = typing();
  await vi.advanceTimersByTimeAsync(100);
  expect([await gone.typed, gone.at.isEditing]).toEqual([false, false]);
});
