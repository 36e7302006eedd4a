import {
  type ApiFailure,
  ApiFailureSchema,
  ROUTES,
  type RouteAnswer,
  type RouteInput,
  type RouteName,
  routeBody,
  routePath,
} from "../../../shared/conversation/index.ts";
import { CodedError } from "../../../shared/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { type ApiOptions, apiFetch } from "./api-fetch.ts";

const t = defineMessages({
  unreachable: ["无法连接本地服务，请稍后重试。", "The local service can't be reached. Try again in a moment."],
  failed: ["请求失败（{status}），请重试。", "The request failed ({status}). Try again."],
});

/** A failed request. The message is worded for people. When no answer came, the code is "NETWORK" and the status 0. */
export class BackendError extends CodedError {
  readonly status: number;
  /** The backend's complete answer, if there was one. */
  readonly refusal: ApiFailure | undefined;

  constructor(code: string, message: string, status: number, options?: ErrorOptions & { refusal?: ApiFailure }) {
    super(code, message, options);
    this.status = status;
    this.refusal = options?.refusal;
  }
}

type CallOptions = Omit<ApiOptions, "method" | "body">;
type CallArguments<Name extends RouteName> =
  object extends RouteInput<Name>
    ? [input?: RouteInput<Name>, options?: CallOptions]
    : [input: RouteInput<Name>, options?: CallOptions];

/** Calls a route of the backend. Throws a `BackendError`, or the signal's reason when the caller has aborted. */
export function callBackend<Name extends RouteName>(
  name: Name,
  ...rest: CallArguments<Name>
): Promise<RouteAnswer<Name>>;
export function callBackend(
  name: RouteName,
  input: { params?: object; query?: unknown; body?: unknown } = {},
  options: CallOptions = {},
): Promise<unknown> {
  const { body, headers } = routeBody(name, input.body);
  const sent = { body, headers: { ...headers, ...options.headers } };
  const request = apiFetch(routePath(name, input), { ...options, ...sent, method: ROUTES[name].method });
  return readAnswer(request, options.signal);
}

/** Reads the JSON of a successful answer, which the backend has validated already. Throws for any other answer. */
export async function readAnswer(request: Promise<Response>, signal?: AbortSignal): Promise<unknown> {
  const response = await successfulResponse(request, signal);
  return response.json().catch((cause) => unreachable(cause, signal));
}

export async function successfulResponse(request: Promise<Response>, signal?: AbortSignal): Promise<Response> {
  const response = await request.catch((cause) => unreachable(cause, signal));
  if (response.ok) return response;
  const { status } = response;
  const refusal = ApiFailureSchema.safeParse(await response.json().catch(() => undefined)).data;
  throw new BackendError(refusal?.code ?? "HTTP", refusal?.error ?? t.failed({ status }), status, { refusal });
}

function unreachable(cause: unknown, signal?: AbortSignal): never {
  signal?.throwIfAborted();
  throw new BackendError("NETWORK", t.unreachable(), 0, { cause });
}
