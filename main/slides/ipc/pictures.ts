/** Which pictures each view has been sent, so that none crosses twice. */
import {
  PICTURE_REFERENCE_PREFIX,
  type PictureMessage,
  type RenderSlide,
  replaceTexts,
} from "../../../pptx-runtime/contract/index.ts";
import { getOrCreate } from "../../../shared/index.ts";

const PICTURE_HEAD = /^data:(image\/[\w.+-]+);base64,/;

interface Sent {
  /** By the render that they were made of. Nobody changes one. */
  readonly slides: WeakMap<RenderSlide, RenderSlide>;
  /** By data URL. All renders of a picture share one string, so finding it again compares no bytes. */
  readonly references: Map<string, string>;
  readonly dataUrls: Map<string, string>;
}

export class ViewPictures {
  readonly #send: (webContentsId: number, message: PictureMessage) => void;
  readonly #views = new Map<number, Sent>();
  #lastNumber = 0;

  /** `send` must keep its order with everything else that goes to the view. */
  constructor(send: (webContentsId: number, message: PictureMessage) => void) {
    this.#send = send;
  }

  /** The value with a reference in the place of each picture. Those that the view lacks are sent now, ahead of it. */
  byReference<Value>(webContentsId: number, value: Value): Value {
    return replaceTexts(value, (text, key) => (key === "dataUrl" ? this.#reference(webContentsId, text) : text));
  }

  slideByReference(webContentsId: number, slide: RenderSlide): RenderSlide {
    const { slides } = this.#sentTo(webContentsId);
    return getOrCreate(slides, slide, () => this.byReference(webContentsId, slide));
  }

  #sentTo(webContentsId: number): Sent {
    const create = (): Sent => ({ slides: new WeakMap(), references: new Map(), dataUrls: new Map() });
    return getOrCreate(this.#views, webContentsId, create);
  }

  /** The way back, for a call in which the page has put a picture's address. */
  restore<Value>(webContentsId: number, value: Value): Value {
    const dataUrls = this.#views.get(webContentsId)?.dataUrls;
    if (!dataUrls) return value;
    return replaceTexts(value, (text) => (text.startsWith(PICTURE_REFERENCE_PREFIX) && dataUrls.get(text)) || text);
  }

  /** When the view leaves its document, or its page has loaded anew. */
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
