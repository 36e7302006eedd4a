import { z } from "zod";
import {
  args,
  atFitWidth,
  emptyArgs,
  encodedBytes,
  fileExtension,
  finiteNumber,
  flag,
  hugeText,
  nonNegativeInteger as index,
  indexOrMinusOne,
  list,
  onSlide,
  record,
  sourceId,
  sourceIds,
  voidResult,
} from "../../records/index.ts";
import { renderSlidesWireSchemaV1 } from "../render/slide.ts";
import { slideAndSources } from "../results.ts";
import { edit, method, onPlatform } from "./entry.ts";

/**
 * How to paste a slide: with the format of the target deck, with its own format, or as a picture on an existing slide.
 */
const pasteMode = z.enum(["theme", "source", "picture"]);
const pastedSlide = record({ slides: renderSlidesWireSchemaV1, index, sourceId: sourceId.optional() }).nullable();

const several = list(index, 10_000).min(1);
const noText = z.literal("");

const clipboardContent = z.discriminatedUnion("kind", [
  record({ kind: z.literal(["internal", "slide", "none"]) }),
  record({ kind: z.literal("image"), base64: encodedBytes, ext: fileExtension }),
  record({ kind: z.literal("text"), text: hugeText }),
]);

export const CLIPBOARD = {
  /**
   * The second argument is the slide as a PNG in Base64, for pasting it as a picture. Several slides have none. The third
   * says that the slides are being cut: they then keep their notes, which copies don't have.
   */
  copySlide: method(
    z.union([
      args(index),
      args(index, hugeText),
      args(index, hugeText, flag),
      args(several),
      args(several, noText, flag),
    ]),
    flag,
  ),
  hasSlideClipboard: method(emptyArgs, flag),
  pasteSlide: edit({ afterIndex: indexOrMinusOne, ...atFitWidth, mode: pasteMode.optional() }, pastedSlide),
  /** Replaces the last pasted slide by one in another mode. */
  repasteSlide: edit({ mode: pasteMode, ...atFitWidth }, pastedSlide),
  /** Copies elements, and returns how many there were. */
  copyElements: method(args(record({ ...onSlide, sourceIds })), index),
  pasteElements: edit({ ...onSlide, ...atFitWidth }, slideAndSources),
  duplicateElements: edit(
    { ...onSlide, sourceIds, dxPx: finiteNumber, dyPx: finiteNumber, ...atFitWidth },
    slideAndSources,
  ),
  clipboardExternal: onPlatform(emptyArgs, clipboardContent),
  nativeClipboard: onPlatform(args(z.enum(["cut", "copy", "paste"])), voidResult),
};
