/** The page's line to the editors that the main process lays over it, and what it last heard of them. */
import { create } from "zustand";
import type { DesktopGlobals } from "../../../shared/desktop/index.ts";
import { AsyncMutex, CodedError } from "../../../shared/index.ts";
import type {
  PptxSurfaceControl,
  SurfaceControlData,
  SurfaceControlKind,
  SurfaceControlRequest,
  SurfaceHandle,
  SurfaceHostSnapshot,
  SurfaceSnapshot,
} from "../../../shared/surfaces/index.ts";

/** Absent in a browser, and where presentations open in windows of their own. */
export function surfaceControl(): PptxSurfaceControl | undefined {
  const control = (globalThis as DesktopGlobals).pptxSurface;
  return control?.mode === "native-view" ? control : undefined;
}

/** The main process has heard the request, and refused it. */
export class SurfaceRefusal extends CodedError {}

export async function control<Kind extends SurfaceControlKind>(
  request: { readonly kind: Kind } & SurfaceControlRequest<Kind>,
): Promise<SurfaceControlData[Kind]> {
  const reply = await surfaceControl()?.invoke<Kind>(request);
  if (reply?.ok) return reply.data;
  throw reply
    ? new SurfaceRefusal(reply.code, reply.message)
    : new SurfaceRefusal("SURFACE_UNAVAILABLE", "Native PPT bridge is unavailable");
}

export const useSurfaceHost = create<SurfaceHostSnapshot | undefined>(() => undefined);

/** The last reading got no answer at all, not even a refusal. */
export const useIsControlLost = create<boolean>(() => false);

const reading = new AsyncMutex();
let nextReading: Promise<void> | undefined;

/** Afterwards the snapshot is no older than this call. A burst of events costs two readings. */
export function refreshSurfaces(): Promise<void> {
  nextReading ??= reading.run(async () => {
    await Promise.resolve();
    nextReading = undefined;
    try {
      useSurfaceHost.setState(await control({ kind: "snapshot" }), true);
      useIsControlLost.setState(false);
    } catch (error) {
      useIsControlLost.setState(!(error instanceof SurfaceRefusal));
      throw error;
    }
  });
  return nextReading;
}

export function isResident({ lifecycle }: SurfaceSnapshot): boolean {
  return lifecycle !== "disposed" && lifecycle !== "failed-terminal";
}

export function findSurface(surfaceId: string | undefined, host = useSurfaceHost.getState()) {
  return host?.surfaces.find((surface) => surface.surfaceId === surfaceId);
}

/** The page remembers only ids, and takes the epoch from the snapshot, so that a rebuilt surface is still found. */
export function residentHandle(surfaceId: string | undefined): SurfaceHandle | undefined {
  const surface = findSurface(surfaceId);
  return surface && isResident(surface) ? handleOf(surface) : undefined;
}

export function handleOf({ surfaceId, surfaceEpoch }: SurfaceHandle): SurfaceHandle {
  return { surfaceId, surfaceEpoch };
}
