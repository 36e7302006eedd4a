/** The routes of channels. What they refuse is worded by the platforms themselves, so their answers are read here. */
import { ROUTES, type RouteInput, type RouteName, routeBody, routePath } from "../../../shared/conversation/index.ts";
import { isRecord } from "../../../shared/index.ts";
import { apiFetch } from "../backend-access/index.ts";
import { t } from "./texts.ts";

const WECOM_TIMEOUT_MS = 15_000;

interface Answer {
  readonly ok: boolean;
  readonly status: number;
  /** Empty when it can't be read. */
  readonly body: Readonly<Record<string, unknown>>;
}

/** Throws only when no answer comes. */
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

/** The first of these that says something. */
export function firstText(...values: readonly unknown[]): string {
  return values.find((value): value is string => typeof value === "string" && value.trim() !== "") ?? "";
}

/** For a bot that the person has made themselves. */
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
