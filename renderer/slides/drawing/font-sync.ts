interface FaceInfo {
  readonly id: string;
  readonly family: string;
  readonly bold: boolean;
  readonly italic: boolean;
}

interface FontSource {
  list(): Promise<readonly FaceInfo[]>;
  /** Loads a face into the page. Returns false if it has no bytes. */
  load(face: FaceInfo): Promise<boolean>;
  /** Called after a sync that has brought new faces. */
  announce(): void;
}

/**
 * Makes a function that loads the faces which the page lacks. It never fails, and asks for each face only once. Calls
 * during a sync share the next one, since the list may have grown after the running one has read it.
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
