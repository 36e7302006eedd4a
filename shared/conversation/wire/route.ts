/** What is said of each route. */
import { z } from "zod";

export interface Route {
  readonly method: "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
  readonly path: string;
  /**
   * "desktop" takes the desktop's capability in place of the session. So does "folderPicker", unless the backend was
   * started without a desktop: then the page itself lets the person pick one.
   */
  readonly access?: "public" | "desktop" | "folderPicker";
  readonly query?: z.ZodType;
  readonly body?: z.ZodType;
  /** The body travels as a multipart form, not as JSON. "files": only when it has files, beside the rest as `metadata`. */
  readonly form?: true | "files";
  /** A `Response` is passed on as it is, and anything else as JSON. */
  readonly answer: z.ZodType;
}

/** The answer where there is nothing to tell. */
export const Done = z.object({ ok: z.literal(true) });
