/** A self-contained copy of a slide. It is plain data, so that it can be kept in a clipboard and sent in an op. */
import type { SlideSize } from "../../package/index.ts";
import type { CommentAuthor } from "../comments/authors.ts";
import type { SlidePlace } from "../links/slide-place.ts";
import type { TableStyleDefinitions } from "../table-styles.ts";

/** Parts that are copied between two packages, with their paths in the source. */
export interface CarriedParts {
  /** The source, by its archive's `openingId`. */
  readonly openingId?: string;
  /** Path to bytes in base64, relationships parts included. */
  readonly parts: Readonly<Record<string, string>>;
  /** The content types. A key with a "/" is the path of a part, and any other a lower-case extension. */
  readonly contentTypes: Readonly<Record<string, string>>;
}

export interface BundleRelationship {
  /** The relationship's id. It is kept when the slide is pasted, so that its XML needs no change. */
  readonly id: string;
  readonly type: string;
  /** The path of the part in the source. If `external` is set, the target is as written. */
  readonly target: string;
  readonly external?: true;
  readonly layout?: true;
}

/** A slide's layout with its whole family: the master, the theme, the other layouts and their media. */
export interface LayoutChain extends CarriedParts {
  readonly layoutPath: string;
  readonly masterPath: string;
  readonly themePath?: string;
}

/** A copied slide with all parts that it refers to, except its layout, its notes and other slides. */
export interface SlideBundle extends CarriedParts {
  readonly slideXml: string;
  readonly rels: readonly BundleRelationship[];
  readonly layoutName?: string;
  readonly slideSize?: SlideSize;
  readonly chain?: LayoutChain;
  /** The source's authors by id, if the slide has comments. */
  readonly commentAuthors?: Readonly<Record<string, CommentAuthor>>;
  readonly tableStyles?: TableStyleDefinitions;
  /** The source's text defaults, which apply to the slide's text boxes. */
  readonly textDefaults?: string;
  /** The text body of the speaker notes, if the slide was cut. Copies have none. */
  readonly notes?: string;
  readonly place?: SlidePlace;
}

export function partText({ parts }: CarriedParts, path: string): string | undefined {
  const base64 = parts[path];
  return base64 === undefined ? undefined : Buffer.from(base64, "base64").toString();
}

/** Whether a relationship is a link to a slide. Linked slides aren't a part of the linking one. */
export function isSlideLink(relationshipType: string): boolean {
  return relationshipType.endsWith("/slide");
}
