/**
 * Requests for the resources that an organisation shares with its members. A refusal contains its reason. Some refusals
 * only require the person's confirmation.
 */
import { ROUTES, type RouteAnswer, type RouteInput, routePath } from "../../../../shared/conversation/index.ts";
import { isRecord } from "../../../../shared/index.ts";
import { apiFetch } from "../../backend-access/index.ts";
import { t } from "./texts.ts";

const textIn = (value: unknown) => (typeof value === "string" ? value.trim() : "");
const textsIn = (value: unknown) => (Array.isArray(value) ? value.map(textIn).filter(Boolean) : []);

export class EnterpriseResourceRequestError extends Error {
  readonly status: number;
  readonly code: string;
  readonly failedSkills: readonly string[];
  /** The experts that still need the resource. */
  readonly dependents: readonly string[];

  constructor(status: number, body: unknown) {
    const { message, code, failedSkills, dependents } = isRecord(body) ? body : {};
    super(textIn(message) || t.refused({ status }));
    this.name = "EnterpriseResourceRequestError";
    this.status = status;
    this.code = textIn(code);
    this.failedSkills = textsIn(failedSkills);
    this.dependents = textsIn(dependents);
  }

  get requiresReauth(): boolean {
    return this.status === 401 && this.code === "enterprise_session_expired";
  }
  get isNotEnterpriseAccount(): boolean {
    return this.status === 401 && !this.requiresReauth;
  }
  get isSkillDependencyConfirmation(): boolean {
    return this.status === 409 && this.code === "enterprise_skill_required_by_expert";
  }
}

export function enterpriseErrorMessage(error: unknown): string {
  if (error instanceof EnterpriseResourceRequestError) {
    if (error.requiresReauth) return t.sessionExpired();
    if (error.isNotEnterpriseAccount) return t.noEnterpriseAccount();
    if (error.code === "enterprise_install_dependencies_failed" && error.failedSkills.length > 0)
      return t.skillsFailed({ names: error.failedSkills.join("、") });
  }
  return (error instanceof Error && error.message) || t.offline();
}

type TeamRoute = "teamResources" | "installTeamResource" | "removeTeamResource";

export async function askTeam<Name extends TeamRoute>(
  name: Name,
  input?: Partial<RouteInput<Name>>,
): Promise<RouteAnswer<Name>>;
export async function askTeam(name: TeamRoute, input: object = {}): Promise<unknown> {
  const response = await apiFetch(routePath(name, input), { method: ROUTES[name].method });
  const body: unknown = await response.json().catch(() => undefined);
  if (!response.ok) throw new EnterpriseResourceRequestError(response.status, body);
  return body;
}
