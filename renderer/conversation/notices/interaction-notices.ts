/** Notifies the person when an agent waits for them. Each request is announced once. */
import { runUnobserved } from "../../../shared/index.ts";
import { findAgent } from "../agents/index.ts";
import { browserPermission, type Notice, requestDesktopNotice, showBrowserNotice } from "./system-notices.ts";
import { t } from "./texts.ts";

const BLINK_MS = 1000;
const QUESTION_MAX_LENGTH = 80;

/** The ids of announced requests, including those for which the browser is still asking for permission. */
const announced = new Set<string>();
let isBlinking = false;

function announce(key: string, notice: Notice): void {
  if (announced.has(key)) return;
  announced.add(key);
  if (requestDesktopNotice(notice)) return;
  runUnobserved(async () => {
    if (document.hidden && browserPermission() === "default") await Notification.requestPermission();
    if (!document.hidden || !showBrowserNotice(notice)) announced.delete(key);
  });
}

/**
 * Makes the window's title blink. All requests share one blinking, because a second one would restore the first one's
 * text as the title.
 */
function blinkTitleForApproval(name: string): void {
  if (!document.hidden || isBlinking) return;
  isBlinking = true;
  const kept = document.title;
  const alert = t.awaitsApproval({ name });
  document.title = alert;
  const timer = setInterval(() => {
    document.title = document.title === alert ? kept : alert;
  }, BLINK_MS);
  function stop() {
    clearInterval(timer);
    document.title = kept;
    isBlinking = false;
  }
  document.addEventListener("visibilitychange", stop, { once: true });
}

function nameOf(agentId: string | undefined): string {
  return findAgent(agentId)?.displayName ?? t.agent();
}

interface Request {
  readonly requestId: string;
  readonly threadId: string;
}

export function notifyAuthorizationRequest(
  request: Request & { readonly catId?: string; readonly reason: string },
): void {
  const name = nameOf(request.catId);
  const key = `authorization:${request.requestId}`;
  if (!announced.has(key)) blinkTitleForApproval(name);
  announce(key, { title: t.needsPermission({ name }), body: request.reason, threadId: request.threadId });
}

export function notifyQuestionRequest(
  request: Request & { readonly agentId?: string; readonly question?: string },
): void {
  const letters = [...(request.question?.trim() || t.someQuestion())];
  announce(`question:${request.requestId}`, {
    title: t.asks({ name: nameOf(request.agentId) }),
    body: letters.slice(0, QUESTION_MAX_LENGTH).join("") + (letters.length > QUESTION_MAX_LENGTH ? "…" : ""),
    threadId: request.threadId,
  });
}
