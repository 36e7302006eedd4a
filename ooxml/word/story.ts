import type { Field } from "./fields.ts";
import { ListCounter } from "./numbering.ts";
import type { WordFile } from "./word-file.ts";

/** A continuous text of a document: the body, a header or a note. */
export interface Story {
  readonly file: WordFile;
  /** The path of its part. */
  readonly path: string;
  readonly isOnEveryPage: boolean;
  /** Whether the text stands on the paper itself, and not in a box or cell that can have a colour. */
  readonly isOnPaper: boolean;
  /** The open fields, the outermost first. They can extend over several paragraphs. */
  readonly fields: Field[];
  readonly lists: ListCounter;
  /** The comments by their ids. */
  readonly comments: ReadonlyMap<string, Comment>;
  readonly notes: NoteMarks | undefined;
}

export interface Comment {
  /** The beginning of the comment, such as `comment by 王律师`. */
  readonly head: string;
  readonly words: string;
}

export type NoteKind = "footnote" | "endnote";

export interface Note {
  readonly id: string;
  readonly mark: string;
}

export interface NoteMarks {
  /** Returns the next mark. */
  next(kind: NoteKind): string;
  pageEnds(): void;
  /** Notes whose marks were read, but not their texts. */
  readonly waiting: Readonly<Record<NoteKind, Note[]>>;
}

export function storyOf(file: WordFile, path: string, more: Partial<Story> = {}): Story {
  return {
    file,
    path,
    isOnEveryPage: false,
    isOnPaper: true,
    fields: [],
    lists: new ListCounter(file.numbering, file.styles),
    comments: new Map(),
    notes: undefined,
    ...more,
  };
}
