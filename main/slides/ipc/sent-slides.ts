/** The slides that a view has received, by number: those of the last two lists, and all that were sent since. */
import {
  isRenderSlide,
  type RenderSlide,
  replaceSlides,
  type SentSlide,
  type SentSlidesMessage,
} from "../../../pptx-runtime/contract/index.ts";

export class ViewSlides {
  readonly #send: (message: SentSlidesMessage) => void;
  readonly #held = new Map<RenderSlide, SentSlide>();
  #lastList: ReadonlySet<RenderSlide> = new Set();
  #lastNumber = 0;

  constructor(send: (message: SentSlidesMessage) => void) {
    this.#send = send;
  }

  /** Sends the slides that the view lacks. Must be called before the list that refers to them is sent. */
  send(slides: Iterable<RenderSlide>): void {
    const lacking = [...slides].filter((slide) => !this.#held.has(slide));
    if (lacking.length === 0) return;
    const sent = lacking.map((slide) => ({ sentSlide: ++this.#lastNumber, slide }));
    for (const { sentSlide, slide } of sent) this.#held.set(slide, { sentSlide });
    this.#send({ kind: "slides", sent, dropped: [] });
  }

  /** Replaces each slide in a value by its number. */
  byNumber(value: unknown): unknown {
    const listed = new Set<RenderSlide>();
    replaceSlides(value, (item) => isRenderSlide(item) && listed.add(item));
    if (listed.size === 0) return value;
    this.send(listed);
    this.#keep(listed);
    return replaceSlides(value, (item) => (isRenderSlide(item) ? this.#held.get(item) : item));
  }

  /**
   * Forgets old slides. Those of the previous list are kept, since its response may be repeated if the delivery failed.
   */
  #keep(listed: ReadonlySet<RenderSlide>): void {
    const dropped: number[] = [];
    for (const [slide, { sentSlide }] of this.#held) {
      if (listed.has(slide) || this.#lastList.has(slide)) continue;
      this.#held.delete(slide);
      dropped.push(sentSlide);
    }
    this.#lastList = listed;
    if (dropped.length > 0) this.#send({ kind: "slides", sent: [], dropped });
  }
}
