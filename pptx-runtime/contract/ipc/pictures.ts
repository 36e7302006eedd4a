/**
 * Sends pictures to views only once. Slides have a data URL for each use of a picture, so a common background would be
 * sent with every slide. Instead, a picture is sent before the first message that needs it, and messages only have a
 * reference. The bridge script replaces it by a `blob:` address for the page.
 */
import { isPlainRecord } from "../../../shared/index.ts";

export const PICTURE_REFERENCE_PREFIX = "slides-picture:";

export type PictureMessage =
  | {
      readonly kind: "picture";
      readonly reference: string;
      readonly mime: string;
      readonly bytes: Uint8Array<ArrayBuffer>;
    }
  /** All earlier references are invalid from now on. */
  | { readonly kind: "forget" };

/** The media type of a `dataUrl`. In a `blob:` address, it is the fragment. */
export function pictureMediaType(address: string): string | undefined {
  return /^(?:data:|blob:[^#]*#)([^;,]+)/.exec(address)?.[1];
}

/** Replaces texts in a value. Only lists and records that change are copied. */
export function replaceTexts<Value>(value: Value, swap: (text: string, key: string | undefined) => string): Value;
export function replaceTexts(value: unknown, swap: (text: string, key: string | undefined) => string): unknown {
  const visit = (item: unknown, key?: string): unknown => {
    if (typeof item === "string") return swap(item, key);
    if (typeof item !== "object") return item;
    if (Array.isArray(item)) {
      let copy: unknown[] | undefined;
      for (let at = 0; at < item.length; at++) {
        const after = visit(item[at]);
        if (Object.is(after, item[at])) continue;
        copy ??= [...item];
        copy[at] = after;
      }
      return copy ?? item;
    }
    if (!isPlainRecord(item)) return item;
    let copy: object | undefined;
    for (const name in item) {
      const after = visit(item[name], name);
      if (!Object.is(after, item[name])) copy = { ...(copy ?? item), [name]: after };
    }
    return copy ?? item;
  };
  return visit(value);
}
