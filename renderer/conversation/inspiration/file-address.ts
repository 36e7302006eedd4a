import { routePath } from "../../../shared/conversation/index.ts";

/** For a picture or a frame. */
export function fileAddress(path: string): string {
  return routePath("streamFile", { query: { path } });
}
