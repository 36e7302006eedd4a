/**
 * The messages between the supervisor and its worker. A file is refused by an error whose message is a code
 * `MEDIA_UTILITY_…`.
 */
export type MediaKind = "image" | "media" | "model3d";

export interface PixelSize {
  readonly width: number;
  readonly height: number;
}

export interface MediaUtilityInspection {
  readonly byteLength: number;
  /** The size of an image. */
  readonly natural?: PixelSize;
  /** The first audio codec of an MP4 or a similar file that a page can't play. */
  readonly unplayableAudioCodec?: string;
}

/** The file descriptor of the worker's input. */
export const INPUT_DESCRIPTOR = 3;
export const REFUSAL_CODE = /^MEDIA_UTILITY_[A-Z_]+$/;

const MAX_SIDE = 16_384;
const MAX_PIXELS = 24_000_000;

export function isWithinImageBounds({ width, height }: PixelSize): boolean {
  const isSide = (side: number) => Number.isSafeInteger(side) && side >= 1 && side <= MAX_SIDE;
  return isSide(width) && isSide(height) && width * height <= MAX_PIXELS;
}
