/** A self-contained copy of one slide: plain data, so that a clipboard can hold it and an op can carry it. */
import type { SlideSize } from "../../package/index.ts";
import type { CommentAuthor } from "../comments/authors.ts";
import type { SlidePlace } from "../links/slide-place.ts";
import type { TableStyleDefinitions } from "../table-styles.ts";

/** Parts on their way from one package to another, under the paths they have in the source. */
export interface CarriedParts {
  /** The source, by its archive's `openingId`. */
  readonly openingId?: string;
  /** Path to bytes in base64, relationships parts included. */
  readonly parts: Readonly<Record<string, string>>;
  /** A key that holds a "/" is a part's path; any other is a lower-case extension. */
  readonly contentTypes: Readonly<Record<string, string>>;
}

export interface BundleRelationship {
  /** The relationship's id. A paste keeps it, so that the slide's XML needs no change. */
  readonly id: string;
  readonly type: string;
  /** The part's path in the source; as written when `external`. */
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

/** A copied slide. Its parts are all that the slide reaches, except its layout, its notes and the slides it links to. */
export interface SlideBundle extends CarriedParts {
  readonly slideXml: string;
  readonly rels: readonly BundleRelationship[];
  readonly layoutName?: string;
  readonly slideSize?: SlideSize;
  readonly chain?: LayoutChain;
  /** The source's authors by id, when the slide has comments. */
  readonly commentAuthors?: Readonly<Record<string, CommentAuthor>>;
  readonly tableStyles?: TableStyleDefinitions;
  /** The source's, by which its text boxes are set. */
  readonly textDefaults?: string;
  /** The text body of its speaker notes, when the slide was cut. Copies have none. */
  readonly notes?: string;
  readonly place?: SlidePlace;
}

export function partText({ parts }: CarriedParts, path: string): string | undefined {
  const base64 = parts[path];
  return base64 === undefined ? undefined : Buffer.from(base64, "base64").toString();
}

/** A link to a slide names a page of the deck, not something that belongs to the part that links. */
export function isSlideLink(relationshipType: string): boolean {
  return relationshipType.endsWith("/slide");
}
