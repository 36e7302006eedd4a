/** Measures a call in decks of 200 and 10 slides, and the check of its answer. */
import { printRatio, sideBySide } from "../../scripts/measure.ts";
import { isSlidesWireResponse } from "../contract/index.ts";
import { buildDeck, shapeXml } from "../testing/index.ts";
import { benchWorkspace } from "../workspace/testing/bench-workspace.ts";
import { FIT_WIDTH } from "../workspace/testing/edits.ts";
import { SlidesApiService } from "./index.ts";

const { workspace, put, open, end } = await benchWorkspace();
const { handlers } = new SlidesApiService({ workspace });

/** Returns a function that types the next text. */
async function typist(slideCount: number): Promise<() => Promise<unknown>> {
  const shapes = Array.from({ length: 12 }, (_, index) =>
    shapeXml({ id: index + 2, text: `Point ${index} of the slide\nwith a second line of text` }),
  );
  const accessToken = await open(await put(buildDeck({ slides: Array(slideCount).fill({ shapes }) })));
  const { viewToken } = await workspace.attachView(accessToken, { fitWidthPx: FIT_WIDTH, sink() {} });
  let revision = 0;
  return () => {
    const edit = { slideIndex: revision % 10, sourceId: "e_3", paragraphs: [{ runs: [{ text: `Text ${revision}` }] }] };
    const context = { viewPageId: 1, viewToken, requestId: "request:bench", expectedRevision: revision++ };
    return handlers.editText(accessToken, [edit], context);
  };
}

try {
  const typists = { small: await typist(10), large: await typist(200) };
  const { small, large } = await sideBySide(300, typists);
  printRatio("editText in 200 slides", large, "10 slides", small);

  const slide = Object(await typists.small());
  const { check, stringify } = await sideBySide(2000, {
    // The slide is copied, since the check remembers those that it has seen.
    check: () => isSlidesWireResponse("editText", { ...slide }),
    stringify: () => JSON.stringify(slide),
  });
  printRatio("checking a render slide", check, "JSON.stringify", stringify);
} finally {
  await end();
}
