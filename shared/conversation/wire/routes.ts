/** Every route of the backend's API. Each needs the session, unless its `access` says otherwise. */
import { z } from "zod";
import { AgentConfigSchema } from "../agents/registry.ts";
import { ChatMessageSchema } from "./messages.ts";
import {
  DuplicateAnswerSchema,
  DuplicateQuerySchema,
  ModelChangeSchema,
  ModelConfigSchema,
  ModelImportSchema,
  ModelTestResultSchema,
  ModelTestSchema,
} from "./models.ts";
import {
  DistributionPolicySchema,
  LoginAnswerSchema,
  LoginCallbackSchema,
  LoginCodeSchema,
  LoginStateSchema,
} from "./session.ts";
import { QueueStateSchema, SendAnswerSchema, SendSchema, ThreadChangeSchema, ThreadSchema } from "./threads.ts";

export interface Route {
  readonly method: "GET" | "POST" | "PATCH" | "DELETE";
  readonly path: string;
  /** "desktop" takes the desktop's capability in place of the session. */
  readonly access?: "public" | "desktop";
  readonly query?: z.ZodType;
  readonly body?: z.ZodType;
  readonly answer: z.ZodType;
}

const Done = z.object({ ok: z.literal(true) });
const Models = z.object({ models: z.array(ModelConfigSchema) });

export const ROUTES = {
  loginState: { method: "GET", path: "/api/islogin", access: "public", answer: LoginStateSchema },
  loginCode: { method: "POST", path: "/api/login/code", access: "desktop", answer: LoginCodeSchema },
  loginCallback: {
    method: "POST",
    path: "/api/login/callback",
    access: "public",
    body: LoginCallbackSchema,
    answer: LoginAnswerSchema,
  },
  logout: { method: "POST", path: "/api/logout", answer: z.object({ logoutUrl: z.string().optional() }) },
  distributionPolicy: {
    method: "GET",
    path: "/api/distribution-policy",
    access: "public",
    answer: DistributionPolicySchema,
  },
  version: {
    method: "GET",
    path: "/api/lastversion",
    answer: z.object({ curversion: z.string(), lastversion: z.string(), description: z.string() }),
  },
  agents: {
    method: "GET",
    path: "/api/agents",
    answer: z.object({ agents: z.array(AgentConfigSchema), teamEnabled: z.boolean() }),
  },

  /** The latest first, archived ones included. `search` looks in titles and messages. */
  listThreads: {
    method: "GET",
    path: "/api/threads",
    query: z.object({ deleted: z.enum(["true", "false"]).optional(), search: z.string().optional() }),
    answer: z.object({ threads: z.array(ThreadSchema) }),
  },
  createThread: { method: "POST", path: "/api/threads", body: ThreadChangeSchema, answer: ThreadSchema },
  getThread: { method: "GET", path: "/api/threads/:id", answer: ThreadSchema },
  changeThread: { method: "PATCH", path: "/api/threads/:id", body: ThreadChangeSchema, answer: ThreadSchema },
  markThreadRead: { method: "POST", path: "/api/threads/:id/read", answer: ThreadSchema },
  /** Into the trash. Its turn is stopped. */
  deleteThread: { method: "DELETE", path: "/api/threads/:id", answer: ThreadSchema },
  restoreThread: { method: "POST", path: "/api/threads/:id/restore", answer: ThreadSchema },
  /** Out of the trash, for good. Files in its project folder stay. */
  purgeThread: { method: "DELETE", path: "/api/threads/:id/permanent", answer: Done },

  /** The newest page, or the one before the message with the id `before`; oldest first, the running reply included. */
  listMessages: {
    method: "GET",
    path: "/api/threads/:id/messages",
    query: z.object({
      before: z.string().optional(),
      limit: z.coerce.number<number>().int().min(1).max(200).default(50),
    }),
    answer: z.object({ messages: z.array(ChatMessageSchema), hasMore: z.boolean() }),
  },
  /** While a turn runs, the message waits in the queue. */
  sendMessage: { method: "POST", path: "/api/threads/:id/messages", body: SendSchema, answer: SendAnswerSchema },
  stopTurn: { method: "POST", path: "/api/threads/:id/stop", answer: z.object({ stopped: z.boolean() }) },
  getQueue: { method: "GET", path: "/api/threads/:id/queue", answer: QueueStateSchema },
  continueQueue: { method: "POST", path: "/api/threads/:id/queue/next", answer: QueueStateSchema },
  clearQueue: { method: "DELETE", path: "/api/threads/:id/queue", answer: QueueStateSchema },
  removeQueued: { method: "DELETE", path: "/api/threads/:id/queue/:entryId", answer: QueueStateSchema },

  /** Oldest first. Without `keysPersist` the system keeps no secrets, and keys last until the backend stops. */
  listModels: { method: "GET", path: "/api/model-configs", answer: Models.extend({ keysPersist: z.boolean() }) },
  changeModel: { method: "PATCH", path: "/api/model-configs/:id", body: ModelChangeSchema, answer: ModelConfigSchema },
  deleteModel: { method: "DELETE", path: "/api/model-configs/:id", answer: Done },
  /** Makes a real request. */
  testModel: { method: "POST", path: "/api/model-configs/test", body: ModelTestSchema, answer: ModelTestResultSchema },
  findDuplicateModel: {
    method: "POST",
    path: "/api/model-configs/duplicate",
    body: DuplicateQuerySchema,
    answer: DuplicateAnswerSchema,
  },
  modelProfiles: {
    method: "GET",
    path: "/api/model-config-profiles",
    answer: z.object({ providers: z.array(z.object({ id: z.string(), displayName: z.string() })) }),
  },
  importModels: {
    method: "POST",
    path: "/api/model-config-profiles/import-models",
    body: ModelImportSchema,
    answer: Models,
  },
  /** Needs the feature `modelMarket`. */
  modelMarket: {
    method: "GET",
    path: "/api/maas-models",
    answer: z.object({ list: z.array(z.unknown()), models: z.array(z.unknown()) }).partial(),
  },
} as const satisfies Record<string, Route>;

type Routes = typeof ROUTES;
export type RouteName = keyof Routes;

type ParamNames<Path> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | ParamNames<Rest>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;
type Part<Name extends RouteName, Key extends "query" | "body"> =
  Routes[Name] extends Record<Key, infer Schema extends z.ZodType> ? Schema : z.ZodUndefined;

export type RouteParams<Name extends RouteName> = Record<ParamNames<Routes[Name]["path"]>, string>;
export type RouteQuery<Name extends RouteName> = z.input<Part<Name, "query">>;
export type RouteBody<Name extends RouteName> = z.input<Part<Name, "body">>;
export type RouteAnswer<Name extends RouteName> = z.output<Routes[Name]["answer"]>;

/** What a caller hands in: `params` and `body` where the route has them. */
export type RouteInput<Name extends RouteName> = { query?: RouteQuery<Name> } & ([keyof RouteParams<Name>] extends [
  never,
]
  ? { params?: undefined }
  : { params: RouteParams<Name> }) &
  (Routes[Name] extends { body: z.ZodType } ? { body: RouteBody<Name> } : { body?: undefined });

/** The same, as the backend has it after checking. */
export interface RouteRequest<Name extends RouteName> {
  readonly params: RouteParams<Name>;
  readonly query: z.output<Part<Name, "query">>;
  readonly body: z.output<Part<Name, "body">>;
}

/** With its parameters and its query filled in. */
export function routePath(name: RouteName, { params = {}, query }: { params?: object; query?: unknown } = {}): string {
  const values = new Map(Object.entries(params));
  const path = ROUTES[name].path.replace(/:(\w+)/g, (_, key) => encodeURIComponent(values.get(key) ?? ""));
  const search = new URLSearchParams(Object.entries(query ?? {}).filter(([, value]) => value !== undefined)).toString();
  return search ? `${path}?${search}` : path;
}
