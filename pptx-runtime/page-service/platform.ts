/** The desktop's services for the API service. The slides host provides them. */
import type { MethodWith, SlidesArgs } from "../contract/index.ts";
import type { MediaResource, ShownDeck, SlidesApiAnswer } from "../workspace/index.ts";

/** The router's data on one call. */
export interface SlidesApiCallContext {
  /** The id of the calling view's page, which is unique in the process. */
  readonly viewPageId: number;
  /** The token of the page's view in the workspace. */
  readonly viewToken: string;
  readonly requestId: string;
  /** The sequence number of one-way methods. */
  readonly clientSequence?: number;
  /** The expected revision of document mutations. */
  readonly expectedRevision?: number;
  /**
   * The deck as the page showed it. Others may have changed it since, so the edits are redirected to the slides that
   * the person saw.
   */
  readonly shown?: ShownDeck;
  /** The view's renderer flush, while one is in progress. */
  readonly flushHandle?: string;
  readonly gestureId?: string;
  /** The revision of the AI settings that the page has. */
  readonly resourceRevisions?: { readonly aiSettings?: number };
}

/**
 * A method that the platform handles. This includes `save`, since the platform may have to ask the person for a file.
 */
export type PlatformMethod = MethodWith<"platform"> | "save";

/** A request to the platform. Its arguments are valid according to the method's schema. */
export type PlatformRequest<Method extends PlatformMethod = PlatformMethod> = {
  [Name in Method]: {
    readonly accessToken: string;
    readonly method: Name;
    readonly args: SlidesArgs<Name>;
    readonly context?: SlidesApiCallContext;
  };
}[Method];

export interface NaturalSize {
  readonly width: number;
  readonly height: number;
}

export interface FetchedImage {
  readonly bytes: Uint8Array;
  /** The extension in lower case, without the dot. */
  readonly ext: string;
  /** The size in pixels, if it is known. */
  readonly natural?: NaturalSize;
}

export type PickedKind = "image" | "video" | "audio" | "recording";

export interface PickedFile extends FetchedImage {
  readonly name: string;
}

export type EmbeddedMedia = Extract<MediaResource, { kind: "embedded" }>;

type Nothing = null | undefined;

export interface SlidesApiPlatform {
  invoke(request: PlatformRequest): Promise<SlidesApiAnswer>;
  /** Issues an address for the media. Only this view can load it, as long as the document contains them. */
  issueMediaResource?(resource: EmbeddedMedia, context: SlidesApiCallContext): string;
  /** Reads the bytes that were admitted for this view under the token. */
  readStreamedResource?(token: string, kind: "image", context: SlidesApiCallContext): Promise<Uint8Array>;
  /** Marks the content of the system clipboard as copied here, until something else is copied. */
  markClipboard?(kind: "slide" | "elements"): void;
  /** Lets the person pick a file, or waits until they have recorded one. Undefined if they cancel. */
  pickInsertFile?(kind: PickedKind, context: SlidesApiCallContext): Promise<PickedFile | Nothing>;
  /** Fetches an image from the web. Undefined if the address or its content is refused. */
  fetchRemoteImage?(url: string): Promise<FetchedImage | Nothing>;
  /**
   * Reads the presentations that were issued to this view under the markers, in their order. Each has a single slide.
   */
  readGeneratedPages?(
    accessToken: string,
    markers: readonly string[],
    context: SlidesApiCallContext,
  ): Promise<readonly Uint8Array[]>;
  /** The document's path. Empty for an untitled one. */
  currentDocumentPath?(context: SlidesApiCallContext): string;
}
