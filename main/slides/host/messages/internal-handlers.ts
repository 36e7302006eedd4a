import type { InternalMethod, InternalRequest, InternalResponse } from "../../../../pptx-runtime/contract/index.ts";
import type { WebContentsEntry } from "../../ipc/index.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";

/** The sender of a message that has passed all checks. */
export interface Caller {
  readonly host: SlidesHost;
  readonly editor: Editor;
  readonly entry: WebContentsEntry;
}

export type IncomingMethod = InternalMethod<"invoke" | "send">;

type Answer<Value> = [Value] extends [undefined] ? unknown : Value | Promise<Value>;

/**
 * The handlers that a concern adds to the internal bridge. Each request has been checked against the method's schema.
 */
export type InternalHandlers = {
  readonly [Method in IncomingMethod]?: (
    caller: Caller,
    request: InternalRequest<Method>,
  ) => Answer<InternalResponse<Method>>;
};
