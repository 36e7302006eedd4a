import type { Bitmap } from "../../../pptx-runtime/paint/index.ts";

interface Entry {
  /** The decoded picture. It is null if the picture can't be decoded, and absent while it is being decoded. */
  bitmap?: Bitmap | null;
  readonly decoded: Promise<void>;
  readonly holds: Set<{ readonly onArrival: (() => void) | undefined }>;
}

export interface PictureHold {
  /** Resolves when every picture has been decoded or has failed. It never rejects. */
  readonly ready: Promise<void>;
  release(): void;
}

/**
 * Decoded pictures by address. Pictures that somebody holds are kept. Of the others, those that were unused for longest
 * go first.
 */
export class PictureStore {
  readonly #entries = new Map<string, Entry>();

  constructor(
    private readonly decode: (url: string) => Promise<Bitmap | null>,
    private readonly sparePixels: number,
  ) {}

  get(url: string): Bitmap | null | undefined {
    return this.#entries.get(url)?.bitmap;
  }

  /** Decodes what is missing, and calls `onArrival` after each picture that was not there yet. */
  hold(urls: Iterable<string>, onArrival?: () => void): PictureHold {
    const hold = { onArrival };
    const entries = Array.from(urls, (url) => this.#use(url));
    for (const entry of entries) entry.holds.add(hold);
    return {
      ready: Promise.all(entries.map((entry) => entry.decoded)).then(() => undefined),
      release: () => {
        for (const entry of entries) entry.holds.delete(hold);
        // An edited slide is released and held again in the same task, and must keep its pictures.
        queueMicrotask(() => this.#trim());
      },
    };
  }

  #use(url: string): Entry {
    const entry = this.#entries.get(url) ?? this.#start(url);
    this.#entries.delete(url);
    this.#entries.set(url, entry);
    return entry;
  }

  #start(url: string): Entry {
    const arrive = (bitmap: Bitmap | null) => {
      entry.bitmap = bitmap;
      for (const { onArrival } of entry.holds) if (onArrival) queueMicrotask(onArrival);
    };
    const entry: Entry = { holds: new Set(), decoded: this.decode(url).then(arrive, () => arrive(null)) };
    return entry;
  }

  #trim(): void {
    let spare = 0;
    for (const [url, { bitmap, holds }] of [...this.#entries].reverse()) {
      if (holds.size > 0) continue;
      spare += bitmap ? bitmap.width * bitmap.height : 0;
      if (spare > this.sparePixels) this.#entries.delete(url);
    }
  }
}
