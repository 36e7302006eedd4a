import { CodedError } from "../../shared/index.ts";
import type { SlidesMethod } from "../contract/index.ts";

type RequestErrorCode =
  "SLIDES_API_ARGUMENT_INVALID" | "SLIDES_API_METHOD_NOT_MIGRATED" | "SLIDES_API_COMPOUND_COMMAND_REJECTED";

/** A refusal of the API service. Its code and its message are passed on to the page. */
export class SlidesApiRequestError extends CodedError<RequestErrorCode> {
  readonly method: SlidesMethod;

  constructor(code: RequestErrorCode, method: SlidesMethod, message: string) {
    super(code, message);
    this.name = "SlidesApiRequestError";
    this.method = method;
  }
}

/** The name by which the page calls the method. */
export function labelOf(method: SlidesMethod): string {
  return `slidesApi.${method}`;
}

export function invalidArgument(method: SlidesMethod, message: string): SlidesApiRequestError {
  return new SlidesApiRequestError("SLIDES_API_ARGUMENT_INVALID", method, message);
}

export function invalidField(method: SlidesMethod, field: string, problem: string): SlidesApiRequestError {
  return invalidArgument(method, `${labelOf(method)}.${field} ${problem}`);
}

/** The error for a method that needs something which the service wasn't given. */
export function unavailable(method: SlidesMethod, message: string): SlidesApiRequestError {
  return new SlidesApiRequestError("SLIDES_API_METHOD_NOT_MIGRATED", method, message);
}
