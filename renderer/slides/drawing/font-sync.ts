interface FaceInfo {
  readonly id: string;
  readonly family: string;
  readonly bold: boolean;
  readonly italic: boolean;
}

interface FontSource {
  list(): Promise<readonly FaceInfo[]>;
  /** Makes the face known to the page; false when it has no bytes. */
  load(face: FaceInfo): Promise<boolean>;
  /** After a sync that brought new faces. */
  announce(): void;
}

/**
 * Gives a function that brings the page's faces up to date and never fails. A face is asked for once, whatever comes
 * of it. Calls made during a sync share the next one, since the list may have grown after the running one read it.
 */
export function createFontSync(source: FontSource): () => Promise<void> {
  const requested = new Set<string>();
  let last = Promise.resolve();
  let waiting: Promise<void> | undefined;

  async function sync(): Promise<void> {
    waiting = undefined;
    const faces = (await source.list()).filter(({ id }) => !requested.has(id));
    for (const { id } of faces) requested.add(id);
    const loaded = await Promise.all(faces.map((face) => source.load(face).catch(() => false)));
    if (loaded.includes(true)) source.announce();
  }

  return () => {
    waiting ??= last.then(sync).catch(() => undefined);
    last = waiting;
    return waiting;
  };
}
