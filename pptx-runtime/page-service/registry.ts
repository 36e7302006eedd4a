/** Creates a handler for each public method, which all call the same function. */
import { PUBLIC_SLIDES_API_INVOKE_METHODS, type SlidesMethod } from "../contract/index.ts";
import type { SlidesApiCallContext } from "./platform.ts";

export type SlidesApiDispatch = (
  accessToken: string,
  method: SlidesMethod,
  args: readonly unknown[],
  context?: SlidesApiCallContext,
) => unknown;

export type SlidesApiHandler = (
  accessToken: string,
  args: readonly unknown[],
  context?: SlidesApiCallContext,
) => Promise<unknown>;

export type SlidesApiHandlerRegistry = Readonly<Record<SlidesMethod, SlidesApiHandler>>;

export function createSlidesApiHandlerRegistry(dispatch: SlidesApiDispatch): SlidesApiHandlerRegistry {
  const handlers = PUBLIC_SLIDES_API_INVOKE_METHODS.map((method): [SlidesMethod, SlidesApiHandler] => [
    method,
    async (accessToken, args, context) => dispatch(accessToken, method, args, context),
  ]);
  return Object.freeze(Object.fromEntries(handlers)) as SlidesApiHandlerRegistry;
}

export function invokeSlidesApiHandler(
  registry: SlidesApiHandlerRegistry,
  accessToken: string,
  method: SlidesMethod,
  args: readonly unknown[],
  context?: SlidesApiCallContext,
): Promise<unknown> {
  return registry[method](accessToken, args, context);
}
