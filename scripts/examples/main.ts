/**
 * Creates the results that the gallery's templates show. `main.ts FOLDER` writes a folder for each, and an
 * `examples.json` that lists them. The program's own engines are used, as by agents.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { extname, join } from "node:path";
import type { Example } from "../../shared/conversation/index.ts";
import { slideStyle } from "../../shared/slide-styles/index.ts";
import { documentCover, workbookCover } from "./covers.ts";
import { composedDeck } from "./deck-pages.ts";
import { DECKS } from "./decks.ts";
import { coverOf, paintDeck } from "./painting.ts";
import { webPageCovers } from "./web-page-covers.ts";
import { workbookFile } from "./workbook-file.ts";
import { WORKBOOKS } from "./workbooks.ts";

const FILES = join(import.meta.dirname, "files");

const [folder] = process.argv.slice(2);
if (!folder) throw new Error("Usage: main.ts FOLDER");

const examples: Record<string, Example> = {};

function write(id: string, name: string, content: Uint8Array | string): void {
  mkdirSync(join(folder ?? "", id), { recursive: true });
  writeFileSync(join(folder ?? "", id, name), content);
}

for (const [id, deck] of Object.entries(DECKS)) {
  const style = slideStyle(deck.style);
  if (!style) throw new Error(`There is no style "${deck.style}"`);
  const pictures = await paintDeck(await composedDeck(deck, style));
  for (const [at, picture] of pictures.entries()) write(id, `page-${at + 1}.webp`, picture);
  const [cover] = pictures;
  const shown = deck.pages.findIndex((page) => "chart" in page || "cards" in page);
  if (cover) write(id, "cover.webp", await coverOf(cover, pictures[shown + 1]));
  examples[id] = { style: deck.style, pages: [deck.title, ...deck.pages.map(({ title }) => title)] };
}
for (const [id, workbook] of Object.entries(WORKBOOKS)) {
  const bytes = await workbookFile(workbook);
  write(id, "example.xlsx", bytes);
  write(id, "cover.webp", await workbookCover(workbook, bytes));
  examples[id] = {};
}
const webPages = new Map<string, string>();
for (const file of readdirSync(FILES)) {
  const id = file.replace(/\.\w+$/, "");
  const text = readFileSync(join(FILES, file), "utf8");
  write(id, `example${extname(file)}`, text);
  if (extname(file) === ".md") write(id, "cover.webp", await documentCover(text));
  if (extname(file) === ".html") webPages.set(id, text);
  examples[id] = {};
}
for (const [id, cover] of await webPageCovers(webPages)) write(id, "cover.webp", cover);
writeFileSync(join(folder, "examples.json"), JSON.stringify(examples));
