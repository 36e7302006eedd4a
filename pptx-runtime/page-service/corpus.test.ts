import { describe, expect, test } from "vitest";
import { errorCode } from "../../shared/index.ts";
import { corpusDecks } from "../testing/index.ts";
import { testService } from "./testing/test-service.ts";

const decks = corpusDecks();

const DECK_READS = ["getSlideSize", "getSections", "getLayouts", "getChartColorSchemes"] as const;
// biome-ignore format: a list of names
const SLIDE_READS = [
  "getNotes", "getComments", "getTransition", "getAnimations", "getShapeKeys", "getHeaderFooter", "getSlideLinks",
  "getRunLinks",
] as const;
const ELEMENT_READS = ["getLink", "getChartData", "getMediaData"] as const;

describe.skipIf(decks.length === 0)("every slide of a real presentation and every read of it passes its schema", () => {
  test.each(decks)("$name", { timeout: 60_000 }, async ({ bytes }) => {
    const view = await testService().open(bytes).catch(errorCode);
    if (typeof view !== "object") return expect(view).toBe("DOCUMENT_OPEN_FAILED");
    const { call } = view;
    for (const method of DECK_READS) await call(method);
    for (const [index, { nodes }] of ((await call("getRenderSlides")) ?? []).entries()) {
      for (const method of SLIDE_READS) await call(method, index);
      for (const { sourceId } of nodes) for (const method of ELEMENT_READS) await call(method, index, sourceId);
    }
    // Empty paragraphs are left out. Reading them requires a temporary edit, which would take minutes here.
    const isFull = (runs: readonly string[]) => runs.some((text) => text !== "");
    for (const { address, paragraphs } of (await call("getSearchableTexts")) ?? [])
      if (paragraphs.every(isFull)) await call("getEditableTexts", [address]);
    await call("masterEnter", 640);
  });
});
