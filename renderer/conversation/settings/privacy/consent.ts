/** Whether data on the person's use may leave the machine to improve models. */
import { create } from "zustand";
import { ROUTES, routeBody } from "../../../../shared/conversation/index.ts";
import { isRecord } from "../../../../shared/index.ts";
import { apiFetch, callBackend } from "../../backend-access/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { t } from "./texts.ts";

interface Consent {
  /** Absent until the backend has answered. */
  readonly enabled?: boolean;
  readonly busy: boolean;
}

export const useConsent = create<Consent>(() => ({ busy: false }));
const { getState, setState } = useConsent;

export async function loadConsent(): Promise<void> {
  setState({ enabled: (await callBackend("modelImprovement")).enabled });
}

/** Taking it back shows at once; giving it waits for the answer. */
export async function setModelImprovementConsent(value: boolean): Promise<void> {
  const { enabled: before = false } = getState();
  setState({ busy: true, ...(!value && { enabled: false }) });
  const restore = (problem: string) => {
    setState({ enabled: before });
    if (problem)
      reportErrorToast(problem, { fallbackTitle: value ? t.turnOnFailed() : t.turnOffFailed(), duration: 4000 });
  };
  const unavailable = value ? t.unavailable() : t.unavailableOff();
  const { method, path } = ROUTES.setModelImprovement;
  try {
    const response = await apiFetch(path, { method, ...routeBody("setModelImprovement", { enabled: value }) });
    const body: unknown = await response.json().catch(() => undefined);
    const answer = isRecord(body) ? body : {};
    if (!response.ok || answer.success === false) {
      const mustLogIn = typeof answer.message === "string" && answer.message.includes("登录");
      const loginNeeded = value ? t.loginNeeded() : t.loginNeededOff();
      restore(mustLogIn ? loginNeeded : unavailable);
    } else setState({ enabled: typeof answer.enabled === "boolean" ? answer.enabled : value });
  } catch (error) {
    console.warn("[ModelImprovement] apm tracing update request failed", error);
    restore(value ? unavailable : "");
  }
  setState({ busy: false });
}
