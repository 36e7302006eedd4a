/** Calls the backend with the page's own session, to prepare a test and to read what was stored. */
import type { Frame } from "playwright-core";
import {
  ROUTES,
  type RouteAnswer,
  type RouteInput,
  type RouteName,
  routePath,
} from "../../shared/conversation/index.ts";

export function askBackend<Name extends RouteName>(
  page: Frame,
  name: Name,
  input: RouteInput<Name>,
): Promise<RouteAnswer<Name>> {
  const request = { method: ROUTES[name].method, body: JSON.stringify(input.body) };
  return page.evaluate(`fetch(${JSON.stringify(routePath(name, input))}, ${JSON.stringify(request)})
    .then(async (response) => response.ok ? response.json() : Promise.reject(new Error(await response.text())))`);
}

export async function storeModel(page: Frame, baseUrl: string, name = "small", apiKey = "k3y-0f-the-person-4471") {
  const body = { providerName: "", protocol: "openai" as const, baseUrl, apiKey, models: [{ name }] };
  await askBackend(page, "importModels", { body });
}

/** Creates a thread without waiting for its reply, and gives the thread's id. */
export async function startThread(page: Frame, title: string, content?: string): Promise<string> {
  const { id } = await askBackend(page, "createThread", { body: { title } });
  if (content) await askBackend(page, "sendMessage", { params: { id }, body: { content, idempotencyKey: id } });
  return id;
}
