import { ended } from "../../../shared/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { onSocketEvent } from "../socket/index.ts";
import { isResident, type SurfaceClient } from "./client.ts";

/** Closes an editor, and returns whether it is gone. If it stays against the person's wish, they have been told why. */
export async function tryClosing(
  close: () => Promise<boolean>,
  refresh: () => Promise<unknown>,
  failure: string,
): Promise<boolean> {
  try {
    return await close();
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: failure });
    return false;
  } finally {
    // Otherwise the page would still list the editor when the thread forgets it, and show it among the person's own
    // documents.
    await ended(refresh());
  }
}

interface ThreadEditors {
  readonly client: SurfaceClient;
  readonly surfacesOf: (threadId: string) => readonly string[];
  readonly close: (surfaceId: string) => Promise<boolean>;
  /** Forgets all editors of the thread. Those that are still open are then shown among the person's own documents. */
  readonly forget: (threadId: string) => void;
}

/** Closes the editors of threads that were deleted for good. Documents with unsaved changes stay open. */
export function followPurges({ client, surfacesOf, close, forget }: ThreadEditors): () => void {
  return onSocketEvent("thread_purged", async ({ threadId }) => {
    await ended(client.refresh());
    for (const surfaceId of surfacesOf(threadId)) {
      const surface = client.find(surfaceId);
      if (surface && isResident(surface) && !surface.dirty) await close(surfaceId);
    }
    forget(threadId);
    await ended(client.refresh());
  });
}
