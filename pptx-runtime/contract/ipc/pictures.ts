/**
 * Render slides hold a data URL for each use of a picture, so a shared background would cross once for every slide.
 * Instead each picture is sent to a view once, ahead of the first message that needs it, and messages hold its
 * reference. The bridge script gives the page a `blob:` address in the reference's place.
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
  /** No later message holds a reference from before. */
  | { readonly kind: "forget" };

/** The media type of a render record's `dataUrl`. A `blob:` address has it as its fragment. */
export function pictureMediaType(address: string): string | undefined {
  return /^(?:data:|blob:[^#]*#)([^;,]+)/.exec(address)?.[1];
}

/** Copies only the lists and records in which `swap` changed a text. */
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
