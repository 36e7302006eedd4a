/** Helpers for tests of the host. They edit through the page's bridge, and read files and locks. */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, relative } from "node:path";
import {
  readRecoveryDowngradeCheckpoint,
  scanRecoveryDowngradeCandidates,
} from "../../pptx-runtime/persistence/index.ts";
import { buildDeck, shapeXml, unzipParts } from "../../pptx-runtime/testing/index.ts";
import { type Home, nextEditor, type SlidesEditor, startSlides, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { storeIn } from "./recovery-store.ts";

export function deckSaying(text: string): Uint8Array {
  return buildDeck({ slides: [shapeXml({ id: 2, text })] });
}

/** The text of the first slide in the file. */
export function textInFile(path: string): string {
  return textInDeck(readFileSync(path));
}

function textInDeck(bytes: Uint8Array): string {
  const xml = Buffer.from(unzipParts(bytes).get("ppt/slides/slide1.xml") ?? []).toString();
  return [...xml.matchAll(/<a:t>([^<]*)/g)].map(([, text]) => text).join("");
}

/** The number of files that lock an open deck: the lock itself, and the name of its owner. */
export const LOCKS_OF_A_DECK = 2;

/** Leaves out the temporary files through which the program renews a lock every few seconds. */
export function locksIn(home: Home): string[] {
  const folder = join(home.userData, "pptx-document-locks");
  return existsSync(folder) ? readdirSync(folder).filter((name) => !name.endsWith(".tmp")) : [];
}

/** A home folder without autosave, so that a file only changes when the test saves it. */
export function homeWithoutAutosave(): Home {
  const home = testHome();
  const autoSave = { enabled: false, preferenceVersion: 1, updatedAt: "" };
  const path = join(relative(home.folder, home.userData), "pptx-slides-ui-preferences.json");
  home.write(path, JSON.stringify({ schemaVersion: 1, autoSave }));
  return home;
}

/** Starts the program as a person does. Without a deck it asks for one, and it exits when its last window is closed. */
export function start(home: Home, ...args: string[]) {
  return startSlides(home, { args, env: { QUORVEL_PPTX_STANDALONE_NO_PICKER: "" } });
}

export async function openedDeck(deck = deckSaying("Original")) {
  const home = homeWithoutAutosave();
  const path = home.write("deck.pptx", deck);
  const program = await start(home, path);
  return { home, path, program, editor: await nextEditor(program, path) };
}

export async function setText(editor: SlidesEditor, text: string): Promise<void> {
  await editor.ask(({ slidesApi }, text: string) => {
    const paragraphs = [{ runs: [{ text }] }];
    return slidesApi.applyTxn({ ops: [{ op: "setText", target: { slide: 0, el: "e_2" }, paragraphs }] });
  }, text);
}

/** Keeps a text in the page until the host requests it, as if somebody were typing. */
export async function holdText(editor: SlidesEditor, text: string): Promise<void> {
  await editor.ask(async ({ slidesApi, slidesRuntime }, text: string) => {
    const sourceId = (await slidesApi.getRenderSlides())?.[0]?.nodes.at(-1)?.sourceId ?? "";
    const held = [text];
    slidesRuntime.onRendererFlush(async ({ phase }) => {
      if (phase !== "begin" || !held.pop()) return;
      await slidesApi.editText({ slideIndex: 0, sourceId, paragraphs: [{ runs: [{ text }] }] });
    });
  }, text);
}

/** The first slide's render record, as JSON. */
export function shown(editor: SlidesEditor): Promise<string> {
  return editor.ask(async ({ slidesApi }) => JSON.stringify(await slidesApi.query({ kind: "slide", slideIndex: 0 })));
}

/** Waits until the recovery store has the unsaved deck at this revision. */
export async function checkpointed({ program }: SlidesEditor, revision: number): Promise<void> {
  await until(`a checkpoint of revision ${revision}`, async () =>
    (await scanRecoveryDowngradeCandidates(storeIn(program.home))).some(
      (candidate) => candidate.classification === "dirty-export-required" && candidate.revision === revision,
    ),
  );
}

/**
 * Waits until the recovery store has the unsaved deck with this text. Typed text can arrive there in several revisions.
 */
export async function checkpointedText({ program }: SlidesEditor, text: string): Promise<void> {
  const store = storeIn(program.home);
  await until(`a checkpoint with "${text}"`, async () => {
    const [candidate] = await scanRecoveryDowngradeCandidates(store);
    if (candidate?.classification !== "dirty-export-required") return false;
    // It may be replaced by a newer one while it is being read.
    const deck = await readRecoveryDowngradeCheckpoint(store, candidate).catch(() => undefined);
    return deck && textInDeck(deck) === text;
  });
}
