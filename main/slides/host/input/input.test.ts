import { expect, test, vi } from "vitest";
import { menuShortcuts, pptxMenuCommandForInput } from "./accelerators.ts";
import { PptxTrustedInputBroker } from "./trusted-input.ts";

test.each([
  ["linux", { key: "s", control: true }, "save"],
  ["darwin", { key: "s", control: true }, "save"],
  ["darwin", { key: "S", meta: true, shift: true }, "save-as"],
  ["darwin", { key: "c", meta: true }, "copy"],
  ["darwin", { key: "c", control: true }, undefined],
  ["darwin", { key: "p", control: true }, undefined],
  ["darwin", { key: "p", meta: true }, "print"],
  ["win32", { key: "v", meta: true }, undefined],
  ["win32", { key: "Z", control: true, shift: true }, "redo"],
  ["win32", { key: "+", control: true }, "zoom-in"],
  ["win32", { key: "+", control: true, shift: true }, undefined],
  ["win32", { key: "C", control: true, shift: true }, undefined],
  ["darwin", { key: "V", meta: true, shift: true }, undefined],
  ["linux", { key: "z", control: true, alt: true }, undefined],
  ["linux", { key: "z" }, undefined],
] as const)(
  "on %s, the key %j is the menu command %s, and only then the page doesn't get it",
  (system, key, command) => {
    expect(pptxMenuCommandForInput({ type: "keyDown", ...key }, system)).toBe(command);
    expect(pptxMenuCommandForInput({ type: "keyUp", ...key }, system)).toBeUndefined();
    const kept = expect.arrayContaining([{ shift: false, ...key, key: key.key.toLowerCase() }]);
    expect(kept.asymmetricMatch(menuShortcuts(system))).toBe(command !== undefined);
  },
);

test.each([
  [5000, true],
  [5001, false],
])("an input that is %i ms old permits one action of its own view: %s", (age, admits) => {
  const now = vi.spyOn(Date, "now").mockReturnValue(1000);
  const broker = new PptxTrustedInputBroker();
  broker.record(4);
  now.mockReturnValue(1000 + age);
  const answers = [broker.consume(5), broker.consume(4), broker.consume(4)];
  now.mockRestore();
  expect(answers).toEqual([false, admits, false]);
});

test("two inputs allow two actions, even if both come before the first action", () => {
  const broker = new PptxTrustedInputBroker();
  broker.record(4);
  broker.record(4);
  expect([broker.consume(4), broker.consume(4), broker.consume(4)]).toEqual([true, true, false]);
});
