import type { ReactNode } from "react";
import { useParams } from "react-router";
import type { AgentRecord } from "../../../shared/conversation/index.ts";
import { Button, EmptyState } from "../../ui-kit/index.ts";
import { isTeam, useAgentCatalogue } from "../agents/index.ts";
import { navigateTo, PATHS } from "../base/index.ts";
import { PageLoadingFallback } from "../screen-kit/index.ts";
import { t } from "./texts.ts";

/** Finds the expert that the page's address names. */
export function NamedExpert({ children }: { readonly children: (expert: AgentRecord) => ReactNode }) {
  const { expertId } = useParams();
  const { agents, status } = useAgentCatalogue();
  const expert = agents.find((agent) => agent.id === expertId && !isTeam(agent));
  if (status === "loading") return <PageLoadingFallback />;
  if (expert) return children(expert);
  const action = <Button onClick={() => navigateTo(PATHS.experts)}>{t.toList()}</Button>;
  return <EmptyState icon="users" title={t.missing()} action={action} />;
}
