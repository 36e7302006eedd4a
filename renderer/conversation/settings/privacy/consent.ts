/** Whether data on the person's use may leave the machine to improve models. */
import { create } from "zustand";
import { ROUTES, routeBody } from "../../../../shared/conversation/index.ts";
import { isRecord } from "../../../../shared/index.ts";
import { apiFetch, callBackend } from "../../backend-access/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import type { Setting } from "../setting.ts";
import { t } from "./texts.ts";

const useSetting: Setting<boolean>["useSetting"] = create(() => ({ loadFailed: false, isSaving: false }));
const { getState, setState } = useSetting;

export const consent: Setting<boolean> = { useSetting, load, change: setModelImprovementConsent };

async function load(): Promise<void> {
  const answer = await callBackend("modelImprovement").catch(() => undefined);
  setState(answer ? { value: answer.enabled, loadFailed: false } : { loadFailed: true });
}

/** Taking it back shows at once; giving it waits for the answer. */
async function setModelImprovementConsent(wanted: boolean): Promise<boolean> {
  const { value: before = false } = getState();
  setState({ isSaving: true, ...(!wanted && { value: false }) });
  let isKept = false;
  const restore = (problem: string) => {
    setState({ value: before });
    if (problem)
      reportErrorToast(problem, { fallbackTitle: wanted ? t.turnOnFailed() : t.turnOffFailed(), duration: 4000 });
  };
  const unavailable = wanted ? t.unavailable() : t.unavailableOff();
  const { method, path } = ROUTES.setModelImprovement;
  try {
    const response = await apiFetch(path, { method, ...routeBody("setModelImprovement", { enabled: wanted }) });
    const body: unknown = await response.json().catch(() => undefined);
    const answer = isRecord(body) ? body : {};
    if (!response.ok || answer.success === false) {
      const mustLogIn = typeof answer.message === "string" && answer.message.includes("登录");
      const loginNeeded = wanted ? t.loginNeeded() : t.loginNeededOff();
      restore(mustLogIn ? loginNeeded : unavailable);
    } else {
      setState({ value: typeof answer.enabled === "boolean" ? answer.enabled : wanted });
      isKept = true;
    }
  } catch (error) {
    console.warn("[ModelImprovement] apm tracing update request failed", error);
    restore(wanted ? unavailable : "");
  }
  setState({ isSaving: false });
  return isKept;
}
