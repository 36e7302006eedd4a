/**
 * Checks that the person of a workbook has just asked for a fact check, and finds the conversation that is to do it.
 */
import type { DesktopPage, Sender } from "@quorvel/desktop";
import { z } from "zod";
import { errorMessage } from "../../../../shared/index.ts";
import type { FactCheckAnswer } from "../../../../shared/workbook/index.ts";
import { authorizePage } from "../clipboard/authorize.ts";
import { touch } from "../reclaim/activity.ts";
import type { WorkbookHost, XlsxFactCheckSource } from "../state/host.ts";
import { isReady, type XlsxHostedWorkbook } from "../state/hosted.ts";

const INPUT_LASTS_MS = 2000;

const request = z.strictObject({ workbookSessionId: z.string(), rendererEpoch: z.int(), requestId: z.uuidv4() });

export function recordFactCheckInput(host: WorkbookHost, sender: Sender<DesktopPage>): void {
  const hosted = authorizePage(host, sender, { focus: true });
  host.factCheckInputs.set(sender.page.id, Date.now());
  touch(host, hosted);
}

/** Answers a request for a fact check. Each refusal is shown to the person. */
export async function answerFactCheck(
  host: WorkbookHost,
  sender: Sender<DesktopPage>,
  payload: unknown,
): Promise<FactCheckAnswer> {
  try {
    const source = resolveFactCheckSource(host, sender, payload);
    return (await host.options.onFactCheck?.(source)) ?? { ok: false, error: "当前工作簿未关联 Lumaro 会话" };
  } catch (error) {
    return { ok: false, error: errorMessage(error) || "暂时无法发起核查" };
  }
}

/** Finds the source of a fact check. Each click permits one request. */
export function resolveFactCheckSource(
  host: WorkbookHost,
  sender: Sender<DesktopPage>,
  payload: unknown,
): XlsxFactCheckSource {
  const hosted = authorizePage(host, sender, { focus: true });
  const { workbookSessionId, rendererEpoch, ownerThreadId: threadId, identity, display } = hosted;
  const pressedAt = host.factCheckInputs.get(sender.page.id) ?? 0;
  host.factCheckInputs.delete(sender.page.id);
  const asked = request.safeParse(payload).data;
  const isBound = asked?.workbookSessionId === workbookSessionId && asked.rendererEpoch === rendererEpoch;
  if (!isBound || !threadId || !isThreadHere(host, hosted) || Date.now() - pressedAt > INPUT_LASTS_MS) {
    throw new Error("请在当前会话的工作簿中点击事实核查按钮");
  }
  const { requestId } = asked;
  return { requestId, threadId, workbookSessionId, rendererEpoch, title: display.title, identity };
}

/**
 * Tells whether a fact check still applies. False once the workbook has closed, or shows another file than when the
 * check was requested.
 */
export function isFactCheckCurrent(host: WorkbookHost, source: XlsxFactCheckSource): boolean {
  const { identity, workbookSessionId, rendererEpoch, threadId } = source;
  const hosted = host.hosted.get(identity.handle);
  return (
    hosted !== undefined &&
    isReady(hosted) &&
    hosted.identity.generation === identity.generation &&
    hosted.workbookSessionId === workbookSessionId &&
    hosted.rendererEpoch === rendererEpoch &&
    hosted.ownerThreadId === threadId &&
    isThreadHere(host, hosted)
  );
}

/** Tells whether the thread owns the workbook and is still working on it. */
function isThreadHere({ agents }: WorkbookHost, { ownerThreadId, identity }: XlsxHostedWorkbook): boolean {
  return ownerThreadId !== undefined && agents.threadBindings.get(ownerThreadId) === identity.handle;
}
