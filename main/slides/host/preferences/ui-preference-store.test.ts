import { existsSync, mkdirSync, readdirSync, rmdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../../../pptx-runtime/testing/scratch.ts";
import { PptxUiPreferenceStore } from "./ui-preference-store.ts";

const DEFAULT = { enabled: true, preferenceVersion: 0, updatedAt: "" };

function newStore() {
  const path = join(scratchFolder(), "preferences.json");
  return { path, store: new PptxUiPreferenceStore(path) };
}

test("only actual changes are written, and of two changes of the same version only the first", async () => {
  const { path, store } = newStore();
  expect(await store.setAutoSaveIfVersion(true, 0)).toEqual({ accepted: true, policy: DEFAULT });
  expect(existsSync(path)).toBe(false);
  const [first, second] = await Promise.all([
    store.setAutoSaveIfVersion(false, 0),
    store.setAutoSaveIfVersion(true, 0),
  ]);
  expect(first).toMatchObject({ accepted: true, policy: { enabled: false, preferenceVersion: 1 } });
  expect(second).toEqual({ accepted: false, policy: first.policy });
  expect(await new PptxUiPreferenceStore(path).getAutoSave()).toEqual(first.policy);
  await expect(store.setAutoSaveIfVersion(true, 1.5)).rejects.toThrow("non-negative safe integer");
});

test("as long as the file can't be read, autosave is off, and the preference isn't lost", async () => {
  const { path, store } = newStore();
  mkdirSync(path);
  await expect(store.setAutoSave(false)).rejects.toThrow();
  expect(await store.getAutoSave()).toMatchObject({ enabled: false });
  rmdirSync(path);
  expect(readdirSync(dirname(path))).toEqual([]);
  expect(await store.setAutoSave(false)).toMatchObject({ enabled: false, preferenceVersion: 1 });
});

test.each([
  [2, 3],
  [1, -1],
])("a file of schema %i and version %i reads as the default", async (schemaVersion, preferenceVersion) => {
  const { path, store } = newStore();
  writeFileSync(
    path,
    JSON.stringify({ schemaVersion, autoSave: { enabled: false, preferenceVersion, updatedAt: "" } }),
  );
  expect(await store.getAutoSave()).toEqual(DEFAULT);
});
