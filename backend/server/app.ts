/** Handles HTTP requests: checks their origin, their permission and their data, and calls the handler. */
import { type Context, Hono } from "hono";
import type { z } from "zod";
import {
  API_FAILURES,
  type ApiFailure,
  type ApiFailureCode,
  CLOUD_ROUTES,
  LOCAL_ROUTES,
  type LocalRouteName,
  type Route,
  type RouteRequest,
  UPLOAD_PREFIX,
} from "../../shared/conversation/index.ts";
import { AGENT_ROUTES } from "../agents/index.ts";
import { type Backend, type Handlers, isDiskFull, logFailure, Refusal, refuse } from "../base/index.ts";
import { CONNECTOR_ROUTES } from "../connectors/index.ts";
import { DIAGNOSTICS_ROUTES } from "../diagnostics/index.ts";
import { EDITION_ROUTES } from "../edition/index.ts";
import { EXCEL_ADDIN_ROUTES } from "../excel-addin/index.ts";
import { FEEDBACK_ROUTES } from "../feedback/index.ts";
import { FILE_ROUTES, streamFile } from "../files/index.ts";
import { INSPIRATION_ROUTES } from "../inspiration/index.ts";
import { INTERACTION_ROUTES } from "../interactions/index.ts";
import { holdsDesktopCapability, LOGIN_ROUTES, sessionOf } from "../login/index.ts";
import { LENDING_ROUTES, MODEL_ROUTES } from "../models/index.ts";
import { NETWORK_ROUTES } from "../network/index.ts";
import { OFFICE_ROUTES } from "../office/index.ts";
import { POLISH_ROUTES } from "../polish/index.ts";
import { SCHEDULE_ROUTES } from "../scheduler/index.ts";
import { SECURITY_ROUTES } from "../security/index.ts";
import { SITE_ROUTES } from "../sites/index.ts";
import { SKILL_ROUTES } from "../skills/index.ts";
import { SPEECH_ROUTES } from "../speech/index.ts";
import { TEAM_ROUTES } from "../teams/index.ts";
import { THREAD_ROUTES, TURN_ROUTES } from "../turns/index.ts";
import { WEB_SEARCH_ROUTES } from "../web-search/index.ts";
import { WORKSPACE_ROUTES } from "../workspaces/index.ts";
import { isOwnRequest } from "./own-origin.ts";
import { PAGE_ROUTES, servePage } from "./page-files.ts";
import { readFilesBody, readFormBody, readJsonBody } from "./request-body.ts";

const HANDLERS: Handlers = {
  ...PAGE_ROUTES,
  ...LOGIN_ROUTES,
  ...EDITION_ROUTES,
  ...DIAGNOSTICS_ROUTES,
  ...AGENT_ROUTES,
  ...TEAM_ROUTES,
  ...SKILL_ROUTES,
  ...THREAD_ROUTES,
  ...TURN_ROUTES,
  ...SCHEDULE_ROUTES,
  ...SECURITY_ROUTES,
  ...SITE_ROUTES,
  ...SPEECH_ROUTES,
  ...MODEL_ROUTES,
  ...LENDING_ROUTES,
  ...NETWORK_ROUTES,
  ...WEB_SEARCH_ROUTES,
  ...CONNECTOR_ROUTES,
  ...FEEDBACK_ROUTES,
  ...EXCEL_ADDIN_ROUTES,
  ...FILE_ROUTES,
  ...INSPIRATION_ROUTES,
  ...INTERACTION_ROUTES,
  ...OFFICE_ROUTES,
  ...POLISH_ROUTES,
  ...WORKSPACE_ROUTES,
};

export function createApp(backend: Backend): Hono {
  const app = new Hono();
  app.onError((error, http) => {
    if (error instanceof Refusal) return failure(http, error.code, error.details);
    logFailure(`${http.req.method} ${http.req.path}`, error);
    return failure(http, isDiskFull(error) ? "DISK_FULL" : "INTERNAL");
  });
  app.notFound((http) => failure(http, "NOT_FOUND"));
  app.use((http, next) => {
    http.header("X-Content-Type-Options", "nosniff");
    http.header("Referrer-Policy", "same-origin");
    http.header("Cache-Control", "no-store");
    return isOwnRequest(backend, http.req.header("Host"), http.req.header("Origin")) ? next() : refuse("FORBIDDEN");
  });

  app.get("/health", (http) => http.json({ service: "quorvel", status: "ok" }));
  app.get("/health/ready", (http) =>
    http.json({ service: "quorvel", ready: !backend.isStopping }, backend.isStopping ? 503 : 200),
  );

  for (const name of Object.keys(LOCAL_ROUTES) as LocalRouteName[]) {
    app.on(LOCAL_ROUTES[name].method, LOCAL_ROUTES[name].path, (http) => answer(backend, name, http));
  }
  for (const { method, path } of Object.values(CLOUD_ROUTES)) {
    app.on(method, path, (http) => refuse(sessionOf(backend, http.req.header()) ? "NOT_AVAILABLE" : "UNAUTHENTICATED"));
  }
  app.all("/api/*", (http) => http.notFound());
  app.get(`${UPLOAD_PREFIX}*`, (http) =>
    sessionOf(backend, http.req.header())
      ? streamFile(backend, { path: new URL(http.req.url).pathname }, http)
      : refuse("UNAUTHENTICATED"),
  );
  servePage(app, backend.settings.pageFolder);
  return app;
}

async function answer<Name extends LocalRouteName>(backend: Backend, name: Name, http: Context): Promise<Response> {
  const route: Route = LOCAL_ROUTES[name];
  // Without a desktop, there is no capability for the person's dialog, so the page itself offers a choice of folders.
  const access = route.access === "folderPicker" ? backend.settings.desktopCapability && "desktop" : route.access;
  if (access === "desktop" && !holdsDesktopCapability(backend, http.req.header())) refuse("FORBIDDEN");
  if (!access && !sessionOf(backend, http.req.header())) refuse("UNAUTHENTICATED");
  // The types of a request are derived from the schemas that check it here.
  const request = {
    params: http.req.param(),
    query: route.query && checked(route.query, http.req.query()),
    body: route.body && checked(route.body, await bodyReaderOf(route)(http.req.raw)),
  } as RouteRequest<Name>;
  const result = await HANDLERS[name](backend, request, http);
  // The schema of the answer removes all unknown fields.
  return result instanceof Response ? result : http.json(route.answer.parse(result));
}

function bodyReaderOf({ form }: Route) {
  if (form === "files") return readFilesBody;
  return form ? readFormBody : readJsonBody;
}

function checked(schema: z.ZodType, value: unknown): unknown {
  const result = schema.safeParse(value);
  return result.success ? result.data : refuse("INVALID_REQUEST");
}

function failure(http: Context, code: ApiFailureCode, details?: Refusal["details"]): Response {
  const [status, error] = API_FAILURES[code];
  return http.json({ code, error, ...details } satisfies ApiFailure, status);
}
