import { ROUTES, routeBody, type SelfEvolution } from "../../../../shared/conversation/index.ts";
import { isRecord } from "../../../../shared/index.ts";
import { apiFetch } from "../../backend-access/index.ts";
import { t } from "./texts.ts";

export class SettingsRequestError extends Error {
  readonly details: readonly unknown[];

  constructor(message: string, details: readonly unknown[] = []) {
    super(message);
    this.details = details;
  }
}

export async function saveSelfEvolutionPolicy(value: SelfEvolution): Promise<void> {
  const { method, path } = ROUTES.setSelfEvolution;
  const response = await apiFetch(path, { method, ...routeBody("setSelfEvolution", { selfEvolution: value }) });
  const body: unknown = await response.json().catch(() => undefined);
  const { success, error, message, details } = isRecord(body) ? body : {};
  if (response.ok && success === true) return;
  const text = [error, message].find((one) => typeof one === "string" && one !== "");
  throw new SettingsRequestError(
    typeof text === "string" ? text : t.evolutionFailed({ status: response.status }),
    Array.isArray(details) ? details : [],
  );
}
