/**
 * The properties that slides inherit from layouts, masters and the presentation. They are shared between slides, and
 * never part of a slide's model.
 */
import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import type { ShadowModel } from "./effects.ts";
import type { ElementTransform } from "./geometry.ts";
import type { BulletModel, ParagraphProperties, TextAnchor, TextAutofit } from "./text.ts";

/** The paragraph and run defaults of a list level. The theme's fonts are resolved, except for `eaFont`. */
export interface LevelStyle extends Omit<ParagraphProperties, "bullet"> {
  /** The bullet. Without a type, it only changes the look of a bullet that another level defines. */
  bullet?: Partial<BulletModel>;
  rtl?: boolean;
  /** The size in points. */
  fontSize?: number;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  cap?: string;
  color?: string;
  shadow?: ShadowModel;
  latinFont?: string;
  /** The East Asian font as written: a font of the theme depends on the script of the text. */
  eaFont?: string;
  csFont?: string;
}

export interface TextStyle {
  /** The styles of up to nine list levels. The first one is also used for levels that no style of the chain defines. */
  readonly levels: readonly (Readonly<LevelStyle> | undefined)[];
  /** The style of all levels. */
  readonly all?: Readonly<LevelStyle>;
}

export interface MasterTextStyles {
  readonly title?: TextStyle;
  readonly body?: TextStyle;
  readonly other?: TextStyle;
}

/** Layers of text styles, the first with the highest precedence. */
export type TextStyleChain = readonly (TextStyle | undefined)[];

/** A placeholder of a layout or master, with the properties that others inherit from it. */
export interface PlaceholderEntry {
  /** The type. If it has none, this is "body". */
  readonly type: string;
  /** The index, which is compared as text. Empty if the placeholder has none. */
  readonly idx: string;
  readonly autofit?: TextAutofit;
  /** Whether the text is centred; see `TextBodyModel`. */
  readonly isCentered?: boolean;
  /** The properties of its text. Each attribute is inherited separately. */
  readonly bodyPr?: XmlElement;
  /** The shape properties. The line and the effects are each inherited as a whole. */
  readonly spPr?: XmlElement;
  /** Whether the placeholder has none of the following properties. */
  readonly bare?: true;
  readonly transform?: ElementTransform;
  readonly textStyle?: TextStyle;
  readonly anchor?: TextAnchor;
  readonly insets?: Partial<Sides>;
  /** The shape properties, if they have a fill. */
  readonly fillSpPr?: XmlElement;
  /** The `a:prstGeom` or `a:custGeom`, if it isn't a rectangle. */
  readonly geometry?: XmlElement;
}

export interface PlaceholderMap {
  /** The placeholders in document order. */
  readonly entries: readonly PlaceholderEntry[];
}
