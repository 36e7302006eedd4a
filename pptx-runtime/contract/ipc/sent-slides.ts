/**
 * Sends slides to views only once. The answer to a change of the slide list has all slides, so the whole deck would be
 * sent for each added or moved slide. Instead, a slide is sent before the first list that needs it, and lists only have
 * its number. The page replaces the numbers by its existing records, which it has drawn before.
 */
import { isPlainRecord } from "../../../shared/index.ts";
import type { RenderSlide } from "../../render/index.ts";

export interface SentSlide {
  readonly sentSlide: number;
}

export type SentSlidesMessage =
  | {
      readonly kind: "slides";
      readonly sent: readonly (SentSlide & { readonly slide: RenderSlide })[];
      /** The numbers that are invalid from now on. */
      readonly dropped: readonly number[];
    }
  /** All earlier numbers are invalid from now on. */
  | { readonly kind: "forget" };

/** Replaces the slides in a list, or in the `slides` of a record. */
export function replaceSlides(value: unknown, replace: (slide: unknown) => unknown): unknown {
  if (Array.isArray(value)) return value.map(replace);
  if (!isPlainRecord(value) || !Array.isArray(value.slides)) return value;
  return { ...value, slides: value.slides.map(replace) };
}

export function isRenderSlide(value: unknown): value is RenderSlide {
  return isPlainRecord(value) && Array.isArray(value.nodes) && "slideId" in value;
}

/** The slides that one side has received. */
export class SentSlides {
  readonly #slides = new Map<unknown, RenderSlide>();

  take(message: SentSlidesMessage): void {
    if (message.kind === "forget") {
      this.#slides.clear();
      return;
    }
    for (const { sentSlide, slide } of message.sent) this.#slides.set(sentSlide, slide);
    for (const number of message.dropped) this.#slides.delete(number);
  }

  /** Replaces the numbers in a value by the slides. */
  complete<Value>(value: Value): Value;
  complete(value: unknown): unknown {
    return replaceSlides(value, (item) => {
      if (!isPlainRecord(item) || !("sentSlide" in item)) return item;
      const slide = this.#slides.get(item.sentSlide);
      if (!slide) throw new Error(`Slide ${item.sentSlide} was never sent`);
      return slide;
    });
  }
}
