import type { PackageArchive, SlideSize } from "../../package/index.ts";
import type { PictureElement, SlideElement } from "./elements.ts";
import type { FillModel } from "./paint.ts";

/**
 * A slide, or a master or layout that was read by itself. Its XML consists of `bodyPrefix`, the XML of each element
 * with the gap after it, and `bodySuffix`.
 */
export interface SlideModel {
  /** The package path of the part. */
  path: string;
  /** The XML of the part when it was last read or written. */
  originalXml: string;
  bodyPrefix: string;
  bodySuffix: string;
  /** The top-level elements, back to front. */
  elements: SlideElement[];
  layoutPath?: string;
  masterPath?: string;
  /** The slide's own background, or else the inherited one. */
  background?: FillModel;
  /** Whether the slide has a `p:bg` of its own. */
  bgOwn?: boolean;
  /** Whether the slide hides the shapes of its master and layout. */
  masterSpHidden?: boolean;
  /** The shapes of the master and layout on this slide. Undefined if there are none. */
  decorations?: SlideElement[];
  /**
   * The images of the form controls in `bodySuffix`, which are drawn above the elements. Undefined if there are none.
   */
  controls?: PictureElement[];
  /** Whether an edit has changed the list of elements, the prefix, the suffix, a gap or the XML of an element. */
  structureDirty?: boolean;
}

export interface DeckModel {
  /** The slides in the order of the presentation. */
  slides: SlideModel[];
  size: SlideSize;
  /** The SHA-256 of the opened file in lower-case hexadecimal. */
  originalHash: string;
}

export interface EmbeddedFontFace {
  readonly family: string;
  readonly bold: boolean;
  readonly italic: boolean;
  /** A complete font file, which shares the memory of its part. */
  readonly data: Uint8Array;
}

/** An opened document. The archive has the current bytes of all parts, except for slides with pending edits. */
export interface OpenedPptx {
  deck: DeckModel;
  archive: PackageArchive;
  /** The embedded fonts. All versions of the document share one list. */
  embeddedFonts: readonly EmbeddedFontFace[];
  /** The embedded families without any readable font. */
  embeddedFontsSkipped: string[];
}
