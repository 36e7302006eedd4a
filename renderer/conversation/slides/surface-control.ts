import type { DesktopGlobals } from "../../../shared/desktop/index.ts";
import { describeEditorView, SurfaceClient } from "../surfaces/index.ts";

export { handleOf, isResident, SurfaceRefusal } from "../surfaces/index.ts";

/** The interface to the editors. Undefined in a browser, and if presentations open in separate windows. */
export function surfaceControl() {
  const control = (globalThis as DesktopGlobals).pptxSurface;
  return control?.mode === "native-view" ? control : undefined;
}

export const slides = new SurfaceClient("PPT", surfaceControl);
describeEditorView(slides);

export const {
  control,
  find: findSurface,
  refresh: refreshSurfaces,
  residentHandle,
  useHost: useSurfaceHost,
  useIsLost: useIsControlLost,
} = slides;
