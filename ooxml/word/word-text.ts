/** Converts Word documents to text as people see it. Other content is named in its place. */
import { readBlocks } from "./blocks.ts";
import { readHeaders, sectionEnd } from "./headers.ts";
import { countNotes } from "./note-marks.ts";
import { noteReader, readComments } from "./notes.ts";
import { type NoteKind, storyOf } from "./story.ts";
import { openWordFile } from "./word-file.ts";

/** `parts` has the parts of the document by their paths. */
export function wordText(parts: ReadonlyMap<string, Uint8Array>): string {
  const file = openWordFile(parts);
  const notes = countNotes(file);
  const noteText = noteReader(file);
  const takeNotes = (kind: NoteKind) => notes.waiting[kind].splice(0).map((note) => noteText(kind, note));
  const headers = readHeaders(file);
  const story = storyOf(file, file.main, { comments: readComments(file), notes });
  const first = headers.shift() ?? [];
  const lines = readBlocks(story, file.body, (block) => [
    ...takeNotes("footnote"),
    ...(sectionEnd(block) ? (headers.shift() ?? []) : []),
  ]);
  return [...first, ...lines, ...takeNotes("endnote")].join("\n");
}
