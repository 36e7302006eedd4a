import { ROUTES, type RouteInput, type RouteName, routeBody, routePath } from "../../../shared/conversation/index.ts";
import { apiFetch } from "./api-fetch.ts";
import { successfulResponse } from "./call-backend.ts";

/** The records of an answer that is streamed as one JSON text per line. Throws like `callBackend`. */
export async function* streamBackend<Name extends RouteName>(
  name: Name,
  input: RouteInput<Name>,
  signal: AbortSignal,
): AsyncGenerator<unknown> {
  const request = { ...routeBody(name, input.body), method: ROUTES[name].method, signal };
  const { body } = await successfulResponse(apiFetch(routePath(name, input), request), signal);
  const reader = body?.pipeThrough(new TextDecoderStream()).getReader();
  let rest = "";
  try {
    for (let isDone = !reader; !isDone; ) {
      const { done = true, value = "" } = (await reader?.read()) ?? {};
      const lines = (rest + value).split("\n");
      rest = done ? "" : (lines.pop() ?? "");
      for (const line of lines) if (line.trim()) yield JSON.parse(line);
      isDone = done;
    }
  } finally {
    await reader?.cancel().catch(() => {});
  }
}
