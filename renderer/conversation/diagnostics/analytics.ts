/** Collects events about the use of the program, only if the edition's policy switches that on. */
import { useEffect } from "react";
import { z } from "zod";
import { routePath } from "../../../shared/conversation/index.ts";
import { ended } from "../../../shared/index.ts";
import { apiFetch, offers } from "../backend-access/index.ts";

const PAUSE_MS = 2000;
const TIMEOUT_MS = 10_000;

interface AnalyticsEvent {
  readonly event_name: "pageViewed" | "contentExposed" | "skillsOpened" | "homeInspirationCaseMakeSame";
  readonly page_id?: string;
  readonly element_type?: "navigation" | "button" | "card";
  readonly properties?: Readonly<Record<string, unknown>>;
}

const RefusalSchema = z.object({ details: z.array(z.object({ path: z.array(z.unknown()) })) });

/** Sends a batch of events. If some are refused, the others are sent again without them. */
export async function reportBatch<Event>(
  events: readonly Event[],
  post: (events: readonly Event[]) => Promise<Response>,
): Promise<void> {
  const response = await post(events);
  if (response.ok) return;
  if (response.status !== 400) throw new Error(`product analytics batch failed: HTTP ${response.status}`);
  const refusal = RefusalSchema.safeParse(await response.json().catch(() => undefined)).data;
  const rejected = new Set(refusal?.details.map(({ path }) => path[1]));
  const rest = events.filter((_, index) => !rejected.has(index));
  if (rest.length > 0 && rest.length < events.length) await reportBatch(rest, post);
}

const waiting: AnalyticsEvent[] = [];

function post(events: readonly AnalyticsEvent[]): Promise<Response> {
  return apiFetch(routePath("reportAnalytics"), {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ platformId: "platform_a", events }),
    keepalive: true,
    timeoutMs: TIMEOUT_MS,
    suppressAuthRedirect: true,
  });
}

function flush(): void {
  if (waiting.length > 0) void ended(reportBatch(waiting.splice(0), post));
}

export function trackAnalyticsEvent(event: AnalyticsEvent): void {
  if (!offers("analytics")) return;
  if (waiting.push(event) === 1) setTimeout(flush, PAUSE_MS);
  window.addEventListener("pagehide", flush);
}

export function useTrackPageView(pageId: string): void {
  useEffect(() => trackAnalyticsEvent({ event_name: "pageViewed", page_id: pageId }), [pageId]);
}
