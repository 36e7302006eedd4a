import { useEffect, useState } from "react";
import type { TeamResource } from "../../../../shared/conversation/index.ts";
import { Button, confirm, EmptyState, Tag, toast } from "../../../ui-kit/index.ts";
import { Card, PageLoadingFallback } from "../../screen-kit/index.ts";
import { ExtensionCards } from "../extension-cards.tsx";
import page from "../extensions.module.css";
import { SkillIcon } from "../skills/skill-icon.tsx";
import { askTeam, EnterpriseResourceRequestError, enterpriseErrorMessage } from "./requests.ts";
import { installFromTeam, reloadTeam, resourceCatalogue } from "./team-store.ts";
import { t } from "./texts.ts";

/** Removes a shared resource. If an expert needs it, the person must confirm that. */
async function remove(resource: TeamResource, confirmed?: "true"): Promise<void> {
  const { id, displayName: name } = resource;
  try {
    await askTeam("removeTeamResource", { params: { id }, query: { confirmed } });
    toast(t.removed({ name }), { tone: "success" });
  } catch (error) {
    if (error instanceof EnterpriseResourceRequestError && error.isSkillDependencyConfirmation) {
      const names = error.dependents.join("、");
      const question = {
        title: t.neededTitle({ name }),
        message: names ? t.neededBy({ names }) : error.message,
        confirmLabel: t.removeAnyway(),
        danger: true,
      };
      return (await confirm(question)) ? remove(resource, "true") : undefined;
    }
    toast(enterpriseErrorMessage(error), { title: t.notRemoved(), tone: "error" });
  }
  await reloadTeam();
}

function ResourceCard({ resource }: { readonly resource: TeamResource }) {
  const { kind, displayName, description, installed } = resource;
  const [isBusy, setBusy] = useState(false);
  const during = (act: (resource: TeamResource) => Promise<void>) => async () => {
    setBusy(true);
    await act(resource);
    setBusy(false);
  };
  return (
    <Card
      picture={<SkillIcon skill={{ displayName }} />}
      name={displayName}
      badges={<Tag color={kind === "expert" ? "blue" : "default"}>{t[kind]()}</Tag>}
      text={description || t.noDescription()}
      actions={
        <Button
          variant={installed ? "ghost" : "link"}
          loading={isBusy}
          onClick={during(installed ? remove : installFromTeam)}
        >
          {installed ? t.remove() : t.install()}
        </Button>
      }
    />
  );
}

export function TeamResourcesPanel() {
  const { resources, status } = resourceCatalogue.useCatalogue();
  const [problem, setProblem] = useState("");
  const load = () =>
    resourceCatalogue.refresh().then(
      () => setProblem(""),
      (error) => setProblem(enterpriseErrorMessage(error)),
    );
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when it shows
  useEffect(() => void load(), []);
  if (problem)
    return (
      <EmptyState
        icon="warning"
        title={problem}
        action={<Button onClick={load}>{t.retry()}</Button>}
        className={page.empty}
      />
    );
  if (status !== "ready") return <PageLoadingFallback />;
  return (
    <ExtensionCards
      items={resources}
      label={t.view()}
      views={[
        { value: "all", label: t.all(), holds: () => true },
        { value: "skills", label: t.skill(), holds: ({ kind }) => kind === "skill" },
        { value: "experts", label: t.expert(), holds: ({ kind }) => kind === "expert" },
      ]}
      searchLabel={t.search()}
      textsOf={({ displayName, description }) => [displayName, description]}
      buttons={null}
      empty={() => <EmptyState icon="users" title={t.none()} className={page.empty} />}
    >
      {(resource) => <ResourceCard key={resource.id} resource={resource} />}
    </ExtensionCards>
  );
}
