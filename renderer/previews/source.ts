import { type LocalFile, routePath } from "../../shared/conversation/index.ts";

/** A file of a project by its absolute path, or an upload by its address. */
export interface PreviewFile extends LocalFile {
  readonly name: string;
}

/** A file that is there, as a preview gets it. The record keeps its identity until one of its fields changes. */
export interface PreviewSource extends PreviewFile {
  readonly size: number;
  /** Another one whenever the file has changed or the person refreshes. */
  readonly revision: string;
}

export interface PreviewProps {
  readonly source: PreviewSource;
}

/** For an `img`, `audio` or `video`. With a revision, the element loads a changed file again. */
export function fileUrl({ path, projectPath, revision }: LocalFile & { readonly revision?: string }): string {
  const address = routePath("streamFile", { query: { path, projectPath } });
  return revision ? `${address}&revision=${encodeURIComponent(revision)}` : address;
}
