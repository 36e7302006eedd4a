import type { SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import { fileKey, isResident } from "../surfaces/index.ts";
import { useWorkbookSurfaces, workbooks } from "./editors.ts";

/** Returns a function that finds the editor of one of the thread's files, if the file is open in one. */
export function useOpenWorkbooks(threadId: string): (path: string) => SurfaceSnapshot | undefined {
  const host = workbooks.useHost();
  const surfaces = useWorkbookSurfaces();
  return (path) => {
    const surface = workbooks.find(surfaces[fileKey(threadId, path)], host);
    return surface && isResident(surface) && surface.lifecycle !== "opening-access" ? surface : undefined;
  };
}
