/** The types and helpers for a folder's `routes.ts`. */
import type { Context } from "hono";
import {
  API_FAILURES,
  type ApiFailure,
  type ApiFailureCode,
  type LocalRouteName,
  type RouteAnswer,
  type RouteName,
  type RouteRequest,
} from "../../shared/conversation/index.ts";
import { CodedError } from "../../shared/index.ts";
import type { Backend } from "./state.ts";

export type Handler<Name extends RouteName> = (
  backend: Backend,
  request: RouteRequest<Name>,
  http: Context,
) => RouteAnswer<Name> | Promise<RouteAnswer<Name>>;

/** The details of a refusal. `error` is a sentence that explains more than the code. */
type RefusalDetails = Omit<ApiFailure, "code" | "error"> & { readonly error?: string };

export type Handlers = { [Name in LocalRouteName]: Handler<Name> };

/** An error that becomes the answer to a request. It can be thrown anywhere in a handler. */
export class Refusal extends CodedError<ApiFailureCode> {
  readonly details: RefusalDetails;

  constructor(code: ApiFailureCode, details: RefusalDetails = {}) {
    super(code, API_FAILURES[code][1]);
    this.details = details;
  }
}

export function refuse(code: ApiFailureCode, details?: RefusalDetails): never {
  throw new Refusal(code, details);
}
