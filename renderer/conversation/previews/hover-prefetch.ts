import { useHtmlHoverPrefetch as usePrefetch } from "../../previews/index.ts";
import { callBackend } from "../backend-access/index.ts";

/** Pointer handlers for a row of a file list, which load an HTML file before it is clicked. */
export function useHtmlHoverPrefetch(path: string, projectPath: string | undefined) {
  return usePrefetch(callBackend, { path, projectPath });
}
