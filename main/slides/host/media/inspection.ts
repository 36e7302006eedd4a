/** What the supervisor and its worker agree on. A refusal is an error whose message is a code `MEDIA_UTILITY_…`. */
export type MediaKind = "image" | "media" | "model3d";

export interface PixelSize {
  readonly width: number;
  readonly height: number;
}

export interface MediaUtilityInspection {
  readonly byteLength: number;
  /** Of an image. */
  readonly natural?: PixelSize;
  /** Of MP4 and its relatives: the first sound format that a page cannot play. */
  readonly unplayableAudioCodec?: string;
}

/** Where the worker finds its input. */
export const INPUT_DESCRIPTOR = 3;
export const REFUSAL_CODE = /^MEDIA_UTILITY_[A-Z_]+$/;

const MAX_SIDE = 16_384;
const MAX_PIXELS = 24_000_000;

export function isWithinImageBounds({ width, height }: PixelSize): boolean {
  const isSide = (side: number) => Number.isSafeInteger(side) && side >= 1 && side <= MAX_SIDE;
  return isSide(width) && isSide(height) && width * height <= MAX_PIXELS;
}
