/** Compares opening and saving with the minimum that any reader and writer of these files must do. */
import { createHash } from "node:crypto";
import { deflateRawSync } from "node:zlib";
import { readZipSync } from "../../../ooxml/index.ts";
import { printRatio, sideBySide } from "../../../scripts/measure.ts";
import { buildDeck, corpusDecks, shapeXml, unzipParts } from "../../testing/index.ts";
import { buildZip, type OpenedPptx, openPptx, parseSlideFromArchive, savePptx } from "../index.ts";

async function overCorpus(): Promise<void> {
  const decks: { bytes: Uint8Array; opened: OpenedPptx }[] = [];
  for (const { bytes } of corpusDecks()) {
    const opened = await openPptx(bytes).catch(() => undefined);
    if (opened) decks.push({ bytes, opened });
  }
  if (decks.length === 0) return console.log("open and save: no corpus to measure on");

  // The baseline doesn't include the parts that are saved unchanged.
  const deflated = decks.flatMap(({ opened }) => buildZip(opened).filter((entry) => !entry.stored));
  const inflateAndHash = (inflate: (file: Uint8Array) => unknown) => () => {
    for (const { bytes } of decks) {
      createHash("sha256").update(bytes).digest("hex");
      inflate(bytes);
    }
  };
  const times = await sideBySide(7, {
    zlib: inflateAndHash(readZipSync),
    fflate: inflateAndHash(unzipParts),
    async open() {
      for (const { bytes } of decks) await openPptx(bytes);
    },
    deflate() {
      for (const { bytes } of deflated) deflateRawSync(bytes, { level: 6 });
    },
    async save() {
      for (const { opened } of decks) await savePptx(opened);
    },
  });
  printRatio(`opening ${decks.length} decks`, times.open, "inflating with zlib and hashing", times.zlib);
  printRatio(`opening ${decks.length} decks`, times.open, "inflating with fflate and hashing", times.fflate);
  printRatio("saving them unchanged", times.save, "deflating with zlib", times.deflate);
}

async function rereadingOneSlide(): Promise<void> {
  const shapes = Array.from({ length: 10 }, (_, i) => shapeXml({ id: i + 2, text: "Some text" })).join("");
  const rereadIn = async (slideCount: number) => {
    const { archive } = await openPptx(buildDeck({ slides: Array(slideCount).fill(shapes) }));
    return () => {
      for (let i = 0; i < 200; i++) parseSlideFromArchive(archive, "ppt/slides/slide5.xml");
    };
  };
  const times = await sideBySide(9, { small: await rereadIn(10), large: await rereadIn(200) });
  printRatio("reading one slide again in a deck of 200", times.large / 200, "in a deck of 10", times.small / 200);
}

await overCorpus();
await rereadingOneSlide();
