import { getAttr, removeAttr, setAttr } from "../../../../ooxml/index.ts";
import type { OpenedPptx } from "../../../file/index.ts";

const FOLDERS = "slides|slideLayouts|slideMasters|theme|charts|diagrams|notesSlides|notesMasters|handoutMasters";
const PART_WITH_TEXT = new RegExp(`^ppt/(?:(?:${FOLDERS})/[^/]+|presentation|tableStyles)\\.xml$`);
const FONT_TAG = /<a:(?:latin|ea|cs|sym|buFont|font)\s[^>]*>/g;
/** They describe the typeface that goes. */
const DESCRIPTION = ["panose", "pitchFamily", "charset"];

/** Gives text in one typeface another, wherever the deck names it: in runs, masters and themes. Counts the places. */
export function replaceTypefaces({ archive }: OpenedPptx, typefaces: Readonly<Record<string, string>>): number {
  const wanted = new Map(Object.entries(typefaces));
  let count = 0;
  for (const path of archive.pathsMatching(PART_WITH_TEXT)) {
    const xml = archive.readText(path) ?? "";
    const rewritten = xml.replace(FONT_TAG, (tag) => {
      const typeface = wanted.get(getAttr(tag, "typeface") ?? "");
      if (!typeface) return tag;
      count++;
      return setAttr(
        DESCRIPTION.reduce((rest, name) => removeAttr(rest, name), tag),
        "typeface",
        typeface,
      );
    });
    if (rewritten !== xml) archive.writeText(path, rewritten);
  }
  return count;
}
