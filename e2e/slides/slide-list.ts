/** Decks in which each slide has a single letter, by which it is recognised in the slide list and in the saved file. */
import { buildDeck, type DeckDescription, shapeXml } from "../../pptx-runtime/testing/index.ts";
import { pointAt, type SlidesEditor } from "../driver/index.ts";

export function letteredDeck(letters: string, rest?: DeckDescription): Uint8Array {
  const slides = [...letters].map((letter) =>
    shapeXml({
      id: 2,
      placeholder: 'type="title"',
      box: [1_270_000, 1_270_000, 5_080_000, 1_270_000],
      paragraphs: `<a:p><a:r><a:t>${letter}</a:t></a:r></a:p>`,
    }),
  );
  return buildDeck({ slides, ...rest });
}

export function thumbnail({ page }: SlidesEditor, number: number) {
  return page.getByRole("treeitem", { name: `幻灯片 ${number}`, exact: true });
}

/** Chooses a slide in an editor that may only just have come into view. */
export async function chooseSlide(editor: SlidesEditor, number: number): Promise<void> {
  await pointAt(thumbnail(editor, number));
  await thumbnail(editor, number).click();
  await editor.page.getByText(`第 ${number} 张，`).waitFor();
}

/** Saves the deck, and reads its slides in order. One without text has the letter "_". */
export async function savedDeck(editor: SlidesEditor) {
  const part = await editor.save();
  const presentation = part("ppt/presentation.xml");
  const rels = part("ppt/_rels/presentation.xml.rels").split("<");
  const slides = [...presentation.matchAll(/<p:sldId id="(\d+)" r:id="(\w+)"/g)].map(([, id, rId]) => {
    const name = rels.find((rel) => rel.includes(`Id="${rId}"`))?.match(/slide\d+\.xml/)?.[0];
    const xml = part(`ppt/slides/${name}`);
    return { id, xml, rels: part(`ppt/slides/_rels/${name}.rels`), letter: xml.match(/<a:t>(\w)</)?.[1] ?? "_" };
  });
  const lettersIn = (xml: string) => slides.flatMap(({ id, letter }) => (xml.includes(`id="${id}"`) ? letter : []));
  const sections = presentation
    .split("<p14:section ")
    .slice(1)
    .map((xml) => `${xml.match(/name="(.*?)"/)?.[1]}:${lettersIn(xml).join("")}`);
  return { part, slides, sections, letters: slides.map(({ letter }) => letter).join("") };
}
