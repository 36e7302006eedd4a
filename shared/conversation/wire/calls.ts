/** Builds requests to the backend's routes. */
import type { Route } from "./route.ts";
import { FORM_LIST_MARK, FORM_METADATA, ROUTES, type RouteName } from "./routes.ts";

/** The path of a route, with its parameters and its query. */
export function routePath(name: RouteName, { params = {}, query }: { params?: object; query?: unknown } = {}): string {
  const values = new Map(Object.entries(params));
  const path = ROUTES[name].path.replace(/:(\w+)/g, (_, key) => encodeURIComponent(values.get(key) ?? ""));
  const search = new URLSearchParams(Object.entries(query ?? {}).filter(([, value]) => value !== undefined)).toString();
  return search ? `${path}?${search}` : path;
}

/** Converts a body to the form in which `fetch` sends it. */
export function routeBody(
  name: RouteName,
  body: unknown,
): { body?: string | FormData; headers?: Record<string, string> } {
  const route: Route = ROUTES[name];
  if (!body) return {};
  const fields = Object.entries(body);
  const files = fields.filter(([, value]) => value instanceof File || isFileList(value));
  if (!route.form || (route.form === "files" && files.length === 0))
    return { body: JSON.stringify(body), headers: { "Content-Type": "application/json" } };
  const form = new FormData();
  if (route.form === "files")
    form.set(FORM_METADATA, JSON.stringify(Object.fromEntries(fields.filter((field) => !files.includes(field)))));
  for (const [field, value] of route.form === "files" ? files : fields) {
    if (isFileList(value)) for (const file of value) form.append(`${field}${FORM_LIST_MARK}`, file);
    else form.set(field, value);
  }
  return { body: form };
}

function isFileList(value: unknown): value is File[] {
  return Array.isArray(value) && value.length > 0 && value.every((one) => one instanceof File);
}
