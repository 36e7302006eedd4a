/** The definition of a route. */
import { z } from "zod";

export interface Route {
  readonly method: "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
  readonly path: string;
  /**
   * "desktop" needs the desktop's capability instead of the session. So does "folderPicker", unless the backend was
   * started without a desktop. Then the page itself shows the folders.
   */
  readonly access?: "public" | "desktop" | "folderPicker";
  readonly query?: z.ZodType;
  readonly body?: z.ZodType;
  /**
   * The body is sent as a multipart form instead of JSON. With "files" this is only done if it has files, and
   * everything else is in `metadata`.
   */
  readonly form?: true | "files";
  /** A `Response` is returned unchanged, and anything else as JSON. */
  readonly answer: z.ZodType;
}

/** The answer of routes that have nothing to return. */
export const Done = z.object({ ok: z.literal(true) });
