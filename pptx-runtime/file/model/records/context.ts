import type { ColorContext, ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import type { MasterTextStyles, PlaceholderMap, TextStyle } from "./inheritance.ts";
import type { GroupFill } from "./paint.ts";

/** The package paths of images by relationship id. */
export type MediaRels = ReadonlyMap<string, string>;

/** The target of a video or sound: a package path, or the address of an external one. */
export interface AvTarget {
  target: string;
  external?: true;
}

/**
 * The data that are needed to read a slide's elements, besides their own XML. To change a value for a part of the
 * slide, a function passes on a copy. Unless noted otherwise, maps have the slide's relationship ids as keys. A missing
 * map counts as empty.
 */
export interface SlideParseContext extends ColorContext {
  /** The theme, with the slide's colour map. */
  readonly theme?: ThemeModel;
  readonly themeMediaRels?: MediaRels;
  readonly layoutPlaceholders?: PlaceholderMap;
  /** The whole text of the layout part. */
  readonly layoutBg?: string;
  readonly layoutMediaRels?: MediaRels;
  readonly masterPlaceholders?: PlaceholderMap;
  readonly masterTextStyles?: MasterTextStyles;
  /** The whole text of the master part. */
  readonly masterBg?: string;
  readonly masterMediaRels?: MediaRels;
  readonly defaultTextStyle?: TextStyle;
  /** The images of the part whose XML is being read. */
  readonly mediaRels?: MediaRels;
  readonly chartXmls?: ReadonlyMap<string, string>;
  readonly chartMediaRels?: ReadonlyMap<string, MediaRels>;
  readonly chartUserShapes?: ReadonlyMap<string, { readonly xml: string; readonly mediaRels: MediaRels }>;
  /** The charts that have a chart-style part. */
  readonly chartStyleRels?: ReadonlySet<string>;
  /** The XML of the theme that a chart has from another document. */
  readonly chartThemeOverrides?: ReadonlyMap<string, string>;
  /** Called with the size of each chart and diagram, in points. It can throw an error to stop reading. */
  readonly weighFrame?: (weight: number) => void;
  /** The targets of links as written, or "slide:" and the position of a slide. */
  readonly hlinkRels?: ReadonlyMap<string, string>;
  readonly avRels?: ReadonlyMap<string, AvTarget>;
  /** The drawings by the id of the diagram's data relationship, as in `diagramMediaRels`. */
  readonly diagramDrawings?: ReadonlyMap<string, string>;
  readonly diagramDatas?: ReadonlyMap<string, string>;
  readonly diagramMediaRels?: ReadonlyMap<string, MediaRels>;
  readonly diagramLayouts?: ReadonlyMap<string, string>;
  readonly diagramColors?: ReadonlyMap<string, string>;
  readonly diagramStyles?: ReadonlyMap<string, string>;
  /** The package paths of preview images by VML shape id. */
  readonly vmlPreviews?: ReadonlyMap<string, string>;
  /** The text of the table styles part. */
  readonly tableStyles?: string;
  /** The fill of the surrounding group. */
  readonly groupFill?: GroupFill;
}
