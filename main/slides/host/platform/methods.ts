import type { MethodWith, SlidesArgs, SlidesResult } from "../../../../pptx-runtime/contract/index.ts";
import type { SlidesApiCallContext } from "../../../../pptx-runtime/page-service/index.ts";
import type { Caller } from "../messages/internal-handlers.ts";

export interface PlatformCall extends Caller {
  readonly accessToken: string;
  readonly context: SlidesApiCallContext;
}

export type DesktopMethod = MethodWith<"platform">;

/**
 * The public methods that a concern provides, since they need the desktop. Their arguments have been checked against
 * the schema.
 */
export type PlatformMethods = {
  readonly [Method in DesktopMethod]?: (
    call: PlatformCall,
    ...args: SlidesArgs<Method>
  ) => SlidesResult<Method> | Promise<SlidesResult<Method>>;
};
