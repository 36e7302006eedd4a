/** The desktop's services for the API service. The slides host provides them. */

import type { MethodWith, SlidesArgs } from "../contract/index.ts";
import type { MediaResource, SlidesApiAnswer } from "../workspace/index.ts";

/** The router's data on one call. */
export interface SlidesApiCallContext {
  /** The calling view's page; unique in the process. */
  readonly viewPageId: number;
  /** The workspace's view that is bound to that page. */
  readonly viewToken: string;
  readonly requestId: string;
  /** The sequence number of one-way methods. */
  readonly clientSequence?: number;
  /** The expected revision of document mutations. */
  readonly expectedRevision?: number;
  /** The view's renderer flush, while one is in progress. */
  readonly flushHandle?: string;
  readonly gestureId?: string;
  /** The revision of the AI settings that the page holds. */
  readonly resourceRevisions?: { readonly aiSettings?: number };
}

/** `save` is offered to the platform first, which can ask the user where it goes. */
export type PlatformMethod = MethodWith<"platform"> | "save";

/** The arguments have been checked against the method's schema. */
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
  /** In lower case, without the dot. */
  readonly ext: string;
  /** In pixels, when it could be measured. */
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
  /** An address under which this view alone can load the media, for as long as the document holds it. */
  issueMediaResource?(resource: EmbeddedMedia, context: SlidesApiCallContext): string;
  /** The bytes that were admitted under the token for this view. */
  readStreamedResource?(token: string, kind: "image", context: SlidesApiCallContext): Promise<Uint8Array>;
  /** Marks the system clipboard as holding our own copy, until something else is copied. */
  markClipboard?(kind: "slide" | "elements"): void;
  /** Lets the person pick a file, or waits until they have recorded one. Undefined if they cancel. */
  pickInsertFile?(kind: PickedKind, context: SlidesApiCallContext): Promise<PickedFile | Nothing>;
  /** Fetches an image from the web. Undefined if the address or its content is refused. */
  fetchRemoteImage?(url: string): Promise<FetchedImage | Nothing>;
  /** The one-slide presentation issued to this view under each marker, in their order. */
  readGeneratedPages?(
    accessToken: string,
    markers: readonly string[],
    context: SlidesApiCallContext,
  ): Promise<readonly Uint8Array[]>;
  /** Empty for an untitled document. */
  currentDocumentPath?(context: SlidesApiCallContext): string;
}
