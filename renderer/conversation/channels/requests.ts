/**
 * The requests for messaging platforms. The platforms word their refusals themselves, so answers are read here and not
 * by `callBackend`.
 */
import { ROUTES, type RouteInput, type RouteName, routeBody, routePath } from "../../../shared/conversation/index.ts";
import { isRecord } from "../../../shared/index.ts";
import { apiFetch } from "../backend-access/index.ts";
import { t } from "./texts.ts";

const WECOM_TIMEOUT_MS = 15_000;

interface Answer {
  readonly ok: boolean;
  readonly status: number;
  /** The answer's record. Empty when it can't be read. */
  readonly body: Readonly<Record<string, unknown>>;
}

/** Sends a request. Throws only when no answer comes. */
export async function askChannel<Name extends RouteName>(
  name: Name,
  input: RouteInput<Name>,
  options: { readonly timeoutMs?: number; readonly signal?: AbortSignal } = {},
): Promise<Answer> {
  const request = { method: ROUTES[name].method, ...routeBody(name, input.body), ...options };
  const response = await apiFetch(routePath(name, input), request);
  const body: unknown = await response.json().catch(() => undefined);
  return { ok: response.ok, status: response.status, body: isRecord(body) ? body : {} };
}

/** The first of these values that is a text and not empty. */
export function firstText(...values: readonly unknown[]): string {
  return values.find((value): value is string => typeof value === "string" && value.trim() !== "") ?? "";
}

/** Connects or disconnects a bot that the person has created themselves. */
export async function postWecomManual<Name extends "connectWecomBot" | "disconnectWecomBot">(
  name: Name,
  input: RouteInput<Name>,
  failure: string,
): Promise<void> {
  const { ok, status, body } = await askChannel(name, input, { timeoutMs: WECOM_TIMEOUT_MS });
  if (status === 404 || status === 501) throw new Error(t.manualUnavailable());
  if (!ok || body.ok !== true) throw new Error(failure);
}

export async function disconnectWecom(mode: "qr" | "manual" | undefined): Promise<void> {
  if (mode === "manual") return postWecomManual("disconnectWecomBot", { body: {} }, t.wecomNotDisconnected());
  const { ok, body } = await askChannel("disconnectWecom", {}, { timeoutMs: WECOM_TIMEOUT_MS });
  if (!ok) throw new Error(firstText(body.error) || t.wecomNotDisconnected());
}
