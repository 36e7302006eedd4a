/** Requests on the desktop channel, and their results. */
import { CodedError } from "../index.ts";
import type { DesktopData, DesktopMethod, DesktopPayload } from "./requests.ts";

export type BridgeRequest<Method extends DesktopMethod = DesktopMethod> = { readonly channel: Method } & PayloadField<
  DesktopPayload<Method>
>;

type PayloadField<Payload> = undefined extends Payload ? { readonly payload?: Payload } : { readonly payload: Payload };

interface BridgeFailure {
  readonly ok: false;
  readonly code: string;
  readonly message: string;
}

export type BridgeResult<Data = unknown> = { readonly ok: true; readonly data: Data } | BridgeFailure;

type DesktopHandler<Method extends DesktopMethod> = (
  payload: DesktopPayload<Method>,
) => BridgeResult<DesktopData<Method>> | Promise<BridgeResult<DesktopData<Method>>>;

/** The handlers of all methods, or of some groups: `DesktopHandlers<"window">` has those that begin with "window.". */
export type DesktopHandlers<Group extends string = string> = {
  readonly [Method in Extract<DesktopMethod, `${Group}.${string}`>]: DesktopHandler<Method>;
};

export function ok(): BridgeResult<void>;
export function ok<const Data>(data: Data): BridgeResult<Data>;
export function ok(data?: unknown): { readonly ok: boolean } {
  return { ok: true, ...(data !== undefined && { data }) };
}

/** An expected failure, which the router returns without logging it. */
export function failure(code: string, message: string): BridgeFailure {
  return { ok: false, code, message };
}

/** An error whose code becomes that of the failed request. Any other error results in INTERNAL. */
export class IpcError extends CodedError {}
