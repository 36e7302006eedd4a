import type { RenderNode, ShapeRenderNode } from "../../render/portable.ts";

/** A shape's text, or with `row` and `col` that of one table cell. */
export interface EditedText {
  readonly sourceId: string;
  readonly row?: number;
  readonly col?: number;
}

/** Options for painting something other than a finished slide. Each applies to the children of groups, too. */
export interface PaintOptions {
  /** Whether the surrounding groups mirror the node an odd number of times: see `isMirrored`. */
  readonly inMirror?: boolean;
  /** The text that is being edited. It isn't painted, since an editor covers it. */
  readonly editedText?: EditedText | undefined;
  /** Leaves out the buttons on videos and sounds. */
  readonly onPaper?: boolean;
  /** The prompt that an empty placeholder shows, if any. */
  readonly promptOf?: (node: ShapeRenderNode) => string | undefined;
  readonly showsNode?: (node: RenderNode) => boolean;
  /** Whether a paragraph is painted. The index counts as in `paragraphsOf`. */
  readonly showsParagraph?: (node: ShapeRenderNode, index: number) => boolean;
}
