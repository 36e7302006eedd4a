/** Remembers which pictures and slides each view has received, so that none is sent twice. */
import {
  accepts,
  isRenderSlide,
  PICTURE_REFERENCE_PREFIX,
  type PictureMessage,
  type RenderSlide,
  renderSlideWireSchemaV1,
  replaceSlides,
  replaceTexts,
  type SentSlidesMessage,
} from "../../../pptx-runtime/contract/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import { ViewSlides } from "./sent-slides.ts";

const PICTURE_HEAD = /^data:(image\/[\w.+-]+);base64,/;

interface Sent {
  /** The sent slides, by the rendered slides from which they were made. Rendered slides never change. */
  readonly slides: WeakMap<RenderSlide, RenderSlide>;
  readonly listed: ViewSlides;
  /**
   * The references by data URL. All renders of a picture share one string, so a look-up doesn't compare its content.
   */
  readonly references: Map<string, string>;
  readonly dataUrls: Map<string, string>;
}

type Message = PictureMessage | SentSlidesMessage;

export class ViewPictures {
  readonly #send: (webContentsId: number, message: Message) => void;
  readonly #views = new Map<number, Sent>();
  #lastNumber = 0;

  /** `send` must deliver its messages in the same order as all others to the view. */
  constructor(send: (webContentsId: number, message: Message) => void) {
    this.#send = send;
  }

  /** Replaces each picture in a value by a reference. Pictures that the view lacks are sent first. */
  byReference<Value>(webContentsId: number, value: Value): Value {
    return replaceTexts(value, (text, key) => (key === "dataUrl" ? this.#reference(webContentsId, text) : text));
  }

  slideByReference(webContentsId: number, slide: RenderSlide): RenderSlide {
    const { slides } = this.#sentTo(webContentsId);
    return getOrCreate(slides, slide, () => this.byReference(webContentsId, slide));
  }

  /** Like `byReference`, but for lists of slides: a slide that was in an earlier list gives the same record again. */
  listByReference(webContentsId: number, value: unknown): unknown {
    const sent = (item: unknown) => (isRenderSlide(item) ? this.slideByReference(webContentsId, item) : item);
    return this.byReference(webContentsId, replaceSlides(value, sent));
  }

  /** The result of `listByReference`, in which each slide is replaced by a number. */
  listByNumber(webContentsId: number, value: unknown): unknown {
    return this.#sentTo(webContentsId).listed.byNumber(value);
  }

  /**
   * Sends slides before the list that contains them. An invalid slide is left out, and the list with it is refused
   * later.
   */
  sendSlides(webContentsId: number, slides: readonly RenderSlide[]): void {
    const sent = slides.map((slide) => this.slideByReference(webContentsId, slide));
    this.#sentTo(webContentsId).listed.send(sent.filter((slide) => accepts(renderSlideWireSchemaV1, slide)));
  }

  #sentTo(webContentsId: number): Sent {
    const create = (): Sent => ({
      slides: new WeakMap(),
      listed: new ViewSlides((message) => this.#send(webContentsId, message)),
      references: new Map(),
      dataUrls: new Map(),
    });
    return getOrCreate(this.#views, webContentsId, create);
  }

  /** Replaces references by pictures again, for a call in which the page has used a picture's address. */
  restore<Value>(webContentsId: number, value: Value): Value {
    const dataUrls = this.#views.get(webContentsId)?.dataUrls;
    if (!dataUrls) return value;
    return replaceTexts(value, (text) => (text.startsWith(PICTURE_REFERENCE_PREFIX) && dataUrls.get(text)) || text);
  }

  /** Forgets a view. Called when it closes its document, or when its page was loaded again. */
  forget(webContentsId: number): void {
    if (this.#views.delete(webContentsId)) this.#send(webContentsId, { kind: "forget" });
  }

  #reference(webContentsId: number, dataUrl: string): string {
    const known = this.#views.get(webContentsId)?.references.get(dataUrl);
    if (known !== undefined) return known;
    const [head, mime] = PICTURE_HEAD.exec(dataUrl) ?? [];
    if (!head || !mime) return dataUrl;

    const reference = PICTURE_REFERENCE_PREFIX + ++this.#lastNumber;
    const bytes = Buffer.from(dataUrl.slice(head.length), "base64");
    this.#send(webContentsId, { kind: "picture", reference, mime, bytes });
    const sent = this.#sentTo(webContentsId);
    sent.references.set(dataUrl, reference);
    sent.dataUrls.set(reference, dataUrl);
    return reference;
  }
}
