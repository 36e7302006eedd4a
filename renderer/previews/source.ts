import { type LocalFile, routePath } from "../../shared/conversation/index.ts";

/** A file of a project with its absolute path, or an upload with its address. */
export interface PreviewFile extends LocalFile {
  readonly name: string;
}

/** An existing file for a preview. The record keeps its identity until one of its fields changes. */
export interface PreviewSource extends PreviewFile {
  readonly size: number;
  /** Changes whenever the file has changed or the person has refreshed the preview. */
  readonly revision: string;
}

export interface PreviewProps {
  readonly source: PreviewSource;
}

/**
 * The address of a file for an `img`, `audio` or `video`. If the revision changes, the element loads the file again.
 */
export function fileUrl({ path, projectPath, revision }: LocalFile & { readonly revision?: string }): string {
  const address = routePath("streamFile", { query: { path, projectPath } });
  return revision ? `${address}&revision=${encodeURIComponent(revision)}` : address;
}
