/** Reads headers and footers. They are described at the beginning of the pages that have them. */
import { resolveTarget } from "../package/index.ts";
import type { XmlElement } from "../xml/index.ts";
import { named, readBlocks } from "./blocks.ts";
import { contentOf } from "./containers.ts";
import { isOn } from "./look.ts";
import { storyOf } from "./story.ts";
import type { WordFile } from "./word-file.ts";

const PLACES = ["header", "footer"] as const;
const PAGES = { first: " of the first page", even: " of even pages", default: "" } as const;

/** For each section, the texts of headers and footers that differ from those of earlier sections. */
export function readHeaders(file: WordFile): string[][] {
  const rels = file.parts.readRels(file.main);
  const hasEven = isOn(file.settings?.child("w:evenAndOddHeaders"));
  const ids = new Map<string, string | undefined>();
  const told = new Map<string, string>();
  return sectionsOf(file.body).map((section) => {
    for (const reference of section.children) {
      const kind = /^w:(header|footer)Reference$/.exec(reference.name)?.[1];
      if (kind) ids.set(`${kind} ${reference.attr("w:type") ?? "default"}`, reference.attr("r:id"));
    }
    const shown = (["first", "default", "even"] as const).filter(
      (page) => page === "default" || (page === "even" ? hasEven : isOn(section.child("w:titlePg"))),
    );
    return shown.flatMap((page) =>
      PLACES.flatMap((place) => {
        // A section uses the headers of the previous one, unless it has its own.
        const target = rels.get(ids.get(`${place} ${page}`) ?? "")?.target;
        const path = target && resolveTarget(file.main, target);
        const root = path ? file.xml(path)?.children[0] : undefined;
        const [text = ""] = path
          ? named(place + PAGES[page], readBlocks(storyOf(file, path, { isOnEveryPage: true }), root))
          : [];
        if (told.get(place + page) === text) return [];
        told.set(place + page, text);
        return text || [];
      }),
    );
  });
}

/**
 * The properties of all sections. Those of the last one are at the end of the body, and the others in the last
 * paragraph of their section.
 */
function sectionsOf(body: XmlElement): XmlElement[] {
  return [...contentOf(body)].flatMap((block) => {
    const section = block.name === "w:sectPr" ? block : sectionEnd(block);
    return section ?? [];
  });
}

export function sectionEnd(block: XmlElement): XmlElement | undefined {
  return block.name === "w:p" ? block.at("w:pPr", "w:sectPr") : undefined;
}
