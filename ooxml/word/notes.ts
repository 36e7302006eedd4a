/** Reads footnotes, endnotes and comments. */
import { readBlocks } from "./blocks.ts";
import { type Comment, type Note, type NoteKind, storyOf } from "./story.ts";
import type { WordFile } from "./word-file.ts";

/** Returns a function that formats notes as `[^1]: …`. */
export function noteReader(file: WordFile): (kind: NoteKind, note: Note) => string {
  const sources = { footnote: notesIn(file, "footnote"), endnote: notesIn(file, "endnote") };
  return (kind, { id, mark }) => {
    const { path, elements } = sources[kind];
    return `[^${mark}]: ${readBlocks(storyOf(file, path), elements.get(id)).join(" ")}`;
  };
}

function notesIn(file: WordFile, kind: NoteKind) {
  const path = file.parts.relatedPath(file.main, `/${kind}s`) ?? "";
  const elements = file.xml(path)?.children[0]?.all(`w:${kind}`) ?? [];
  return { path, elements: new Map(elements.map((element) => [element.attr("w:id") ?? "", element])) };
}

/** The comments as they are written next to the commented text. */
export function readComments(file: WordFile): Map<string, Comment> {
  const path = file.parts.relatedPath(file.main, "/comments");
  const done = doneComments(file);
  const comments = new Map<string, Comment>();
  for (const comment of file.xml(path)?.children[0]?.all("w:comment") ?? []) {
    const lines = readBlocks(storyOf(file, path ?? ""), comment);
    const author = comment.attr("w:author");
    const isDone = comment.all("w:p").some((paragraph) => done.has(paragraph.attr("w14:paraId")));
    const head = `comment${author ? ` by ${author}` : ""}${isDone ? ", marked as resolved" : ""}`;
    comments.set(comment.attr("w:id") ?? "", { head, words: lines.join(" ") });
  }
  return comments;
}

/** The ids of resolved comments. The file refers to the last paragraph of each comment. */
function doneComments(file: WordFile): Set<string | undefined> {
  const extended = file.xml(file.parts.relatedPath(file.main, "/commentsExtended"))?.children[0];
  const done = extended?.all("w15:commentEx").filter((comment) => comment.flag("w15:done")) ?? [];
  return new Set(done.map((comment) => comment.attr("w15:paraId")));
}
