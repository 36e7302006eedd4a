import { routePath } from "../../../shared/conversation/index.ts";

/** The address of an example's file, for a picture or a frame. */
export function fileAddress(path: string): string {
  return routePath("streamFile", { query: { path } });
}
