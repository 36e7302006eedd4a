/** The marks of notes in the text and before the notes. */
import { leadingInt } from "../xml/index.ts";
import { formatNumber } from "./number-formats.ts";
import type { NoteMarks } from "./story.ts";
import type { WordFile } from "./word-file.ts";

/** Creates the marks as on the page: ①②③, which may start again on each page. */
export function countNotes(file: WordFile): NoteMarks {
  const kinds = {
    footnote: { ...numbering(file, "w:footnotePr", "decimal"), count: 0 },
    endnote: { ...numbering(file, "w:endnotePr", "lowerRoman"), count: 0 },
  };
  return {
    waiting: { footnote: [], endnote: [] },
    next(kind) {
      const counted = kinds[kind];
      return formatNumber(counted.start + counted.count++, counted.format);
    },
    pageEnds() {
      if (kinds.footnote.isByPage) kinds.footnote.count = 0;
    },
  };
}

/** The settings of the last section are used for all, since documents rarely have different ones. */
function numbering({ body, settings }: WordFile, name: string, usual: string) {
  const property = (child: string) => (body.at("w:sectPr", name, child) ?? settings?.at(name, child))?.attr("w:val");
  return {
    format: property("w:numFmt") ?? usual,
    start: leadingInt(property("w:numStart")) ?? 1,
    isByPage: property("w:numRestart") === "eachPage",
  };
}
