import { writeFile } from "node:fs/promises";
import { deckOfVersion, openTestDocument } from "./test-document.ts";

export const SAVE_KINDS = ["save", "save-as-new", "save-as-over"];
/** The version of the file that "save-as-over" replaces. */
export const OTHER_VERSION = 77;

/**
 * A document with version 0 on disk, 1 in a checkpoint and 2 in memory, which can be saved in one of the `SAVE_KINDS`.
 */
export async function readyToSave(folder: string, kind: string) {
  const test = await openTestDocument(folder);
  await test.port.checkpoint(test.edit());
  const snapshot = test.edit();
  if (kind === "save-as-over") await writeFile(test.copy, deckOfVersion(OTHER_VERSION));
  const target = kind === "save" ? undefined : await test.target();
  return { ...test, save: () => (target ? test.port.saveAs(target, snapshot) : test.port.save(snapshot)) };
}

/** The steps of a save without errors. Some of them occur several times. */
export async function stepsOf(folder: string, kind: string): Promise<string[]> {
  const test = await readyToSave(folder, kind);
  const steps: string[] = [];
  test.onStep((step) => steps.push(step));
  await test.save();
  return steps;
}
