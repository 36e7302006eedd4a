/** Keeps requests to place, show and hide editors in order on their way to the main process. */
import { AsyncMutex, ended } from "../../../shared/index.ts";
import type { SurfaceBounds, SurfaceHandle } from "../../../shared/surfaces/index.ts";
import type { SurfaceClient } from "./client.ts";

export const inOrder = new AsyncMutex();
let revision = 0;

/**
 * Sends the positions of a surface. Of those that come while a request is under way, only the latest is sent. Each
 * epoch of a surface needs a function of its own, so that a refusal for an old epoch doesn't swallow a position for the
 * new one.
 */
export function placerOf(
  { control }: Pick<SurfaceClient, "control">,
  surface: SurfaceHandle,
  rendererEpoch: string,
): (wanted: SurfaceBounds) => void {
  let unsent: SurfaceBounds | undefined;
  async function attach() {
    const bounds = unsent;
    unsent = undefined;
    const layout = { rendererEpoch, revision: ++revision, deviceScaleFactor: devicePixelRatio };
    if (bounds) await control({ kind: "attach-slot", surface, bounds, ...layout });
  }
  return (wanted) => {
    unsent = wanted;
    // When a request is refused, the surface has a new epoch, and the next snapshot leads to a new function.
    void ended(inOrder.run(attach));
  };
}
