import { callBackend } from "../backend-access/index.ts";

export type SizeOf = (path: string, deliveredAt: number) => number | undefined;

/**
 * Finds out the sizes of delivered files, with one request for each. `onKnown` is called when a size has arrived that
 * was undefined before.
 */
export function createFileSizes(onKnown: () => void, signal: AbortSignal): SizeOf {
  const sizes = new Map<string, number | undefined>();
  return (path, deliveredAt) => {
    const delivery = `${deliveredAt}:${path}`;
    if (!sizes.has(delivery)) {
      sizes.set(delivery, undefined);
      callBackend("fileMeta", { body: { path } }, { signal }).then(
        ({ size }) => {
          sizes.set(delivery, size);
          onKnown();
        },
        // The file is then shown without its size.
        () => {},
      );
    }
    return sizes.get(delivery);
  };
}
