import { type SubmitEvent, useEffect, useRef, useState } from "react";
import { useBlocker, useLocation } from "react-router";
import {
  type AgentRecord,
  EXPERT_CATEGORIES,
  EXPERT_DESCRIPTION_MAX_LENGTH,
  EXPERT_NAME_MAX_LENGTH,
  type ExpertDraft,
  findModel,
  type ModelConfig,
} from "../../../../shared/conversation/index.ts";
import { Button, confirmLeaving, Field, Select, TextArea, TextInput } from "../../../ui-kit/index.ts";
import { categoryLabel, categoryOf, expertCatalogue, useAgents } from "../../agents/index.ts";
import { BackendError, callBackend } from "../../backend-access/index.ts";
import { expertPath, navigateTo, PATHS } from "../../base/index.ts";
import { useModels } from "../../models/index.ts";
import { AlertBar, describeError } from "../../notices/index.ts";
import { ListScreen, MoreOptions, PageLoadingFallback } from "../../screen-kit/index.ts";
import { changeExperts } from "../actions.ts";
import { customizedExpertName, draftFromMarket } from "../market-copy.ts";
import { NamedExpert } from "../named-expert.tsx";
import { randomAvatar } from "../preset-avatars.ts";
import { t } from "../texts.ts";
import { AvatarField } from "./avatar-field.tsx";
import { ConnectorsField } from "./connectors-field.tsx";
import { BudgetFields, type BudgetTexts, budgetTexts, parseContextBudget } from "./context-budget.tsx";
import styles from "./form.module.css";
import { PersonaField } from "./persona-field.tsx";
import { SkillsField } from "./skills-field.tsx";

/** The contents of the form's fields. */
type FormDraft = Omit<ExpertDraft, "contextBudget"> & { readonly budget: BudgetTexts };

function draftOf(expert: AgentRecord | undefined): FormDraft {
  return {
    displayName: expert?.displayName ?? "",
    roleDescription: expert?.roleDescription ?? "",
    avatar: expert?.avatar ?? randomAvatar(),
    breedId: categoryOf(expert ?? {}),
    personality: expert?.personality ?? "",
    defaultModel: expert?.defaultModel ?? "",
    accountRef: expert?.accountRef ?? "",
    imageModel: expert?.imageModel ?? "",
    imageAccountRef: expert?.imageAccountRef ?? "",
    skills: expert?.skills ?? [],
    requiredConnectors: expert?.requiredConnectors ?? [],
    budget: budgetTexts(expert?.contextBudget),
  };
}

interface FieldsProps {
  readonly draft: FormDraft;
  readonly change: (change: Partial<FormDraft>) => void;
}

function BasicFields({ draft, change, nameError }: FieldsProps & { readonly nameError: string | undefined }) {
  const { displayName, roleDescription, avatar } = draft;
  return (
    <section aria-label={t.basics()} className={styles.section}>
      <h2>{t.basics()}</h2>
      <AvatarField avatar={avatar} displayName={displayName} onChange={(next) => change({ avatar: next })} />
      <Field label={t.name()} error={nameError}>
        <TextInput
          autoComplete="off"
          maxLength={EXPERT_NAME_MAX_LENGTH}
          placeholder={t.nameHint()}
          value={displayName}
          onValueChange={(next) => change({ displayName: next })}
        />
      </Field>
      <Field label={t.descriptionLabel()} hint={`${roleDescription.length}/${EXPERT_DESCRIPTION_MAX_LENGTH}`}>
        <TextArea
          maxLength={EXPERT_DESCRIPTION_MAX_LENGTH}
          placeholder={t.descriptionHint()}
          value={roleDescription}
          onValueChange={(next) => change({ roleDescription: next })}
        />
      </Field>
    </section>
  );
}

function labelOf({ name, providerName }: ModelConfig): string {
  return providerName ? `${name}（${providerName}）` : name;
}

interface ModelFieldProps {
  readonly label: string;
  readonly hint?: string;
  /** The label of the option for no model. */
  readonly none: string;
  readonly goneText: (values: { readonly name: string }) => string;
  readonly name: string;
  readonly accountRef: string;
  readonly onChange: (name: string, accountRef: string) => void;
}

function ModelField({ label, hint, none, goneText, name, accountRef, onChange }: ModelFieldProps) {
  const { models } = useModels();
  const chosen = accountRef ? findModel(models, name, accountRef) : undefined;
  return (
    <Field label={label} hint={accountRef && !chosen ? goneText({ name }) : hint}>
      <Select
        value={chosen?.id ?? ""}
        options={[{ value: "", label: none }, ...models.map((model) => ({ value: model.id, label: labelOf(model) }))]}
        onChange={(id) => {
          const model = models.find((one) => one.id === id);
          onChange(model?.name ?? "", model?.accountRef ?? "");
        }}
      />
    </Field>
  );
}

function WorkFields({ draft, change }: FieldsProps) {
  const { breedId, personality, defaultModel, accountRef } = draft;
  return (
    <section aria-label={t.abilities()} className={styles.section}>
      <h2>{t.abilities()}</h2>
      <div className={styles.pair}>
        <Field label={t.category()}>
          <Select
            value={breedId}
            options={EXPERT_CATEGORIES.map((value) => ({ value, label: categoryLabel(value) }))}
            onChange={(next) => change({ breedId: next })}
          />
        </Field>
        <ModelField
          label={t.model()}
          none={t.threadModel()}
          goneText={t.goneModel}
          name={defaultModel}
          accountRef={accountRef}
          onChange={(name, account) => change({ defaultModel: name, accountRef: account })}
        />
      </div>
      <PersonaField value={personality} onChange={(next) => change({ personality: next })} />
    </section>
  );
}

function TechnicalFields({ draft, change, isInTheWay }: FieldsProps & { readonly isInTheWay: boolean }) {
  const { imageModel, imageAccountRef, budget } = draft;
  return (
    <MoreOptions startsOpen={imageModel !== "" || budget.some((text) => text !== "")} isInTheWay={isInTheWay}>
      <ModelField
        label={t.pictureModel()}
        hint={t.pictureModelHint()}
        none={t.ownEyes()}
        goneText={t.gonePictureModel}
        name={imageModel}
        accountRef={imageAccountRef}
        onChange={(name, account) => change({ imageModel: name, imageAccountRef: account })}
      />
      <BudgetFields texts={budget} onChange={(next) => change({ budget: next })} />
    </MoreOptions>
  );
}

/**
 * Asks the person before unsaved changes are lost. Returns a function that lets the next navigation pass without a
 * question.
 */
function useUnsavedQuestion(isChanged: boolean): () => void {
  const mayLeave = useRef(false);
  const blocker = useBlocker(() => isChanged && !mayLeave.current);
  useEffect(() => {
    if (blocker.state !== "blocked") return;
    void confirmLeaving().then((leaves) => (leaves ? blocker.proceed() : blocker.reset()));
  }, [blocker]);
  return () => {
    mayLeave.current = true;
  };
}

function nameProblem(name: string): string | undefined {
  if (!name.trim()) return t.needsName();
  return /[@＠]/.test(name) ? t.badName() : undefined;
}

/** The form for an expert. Without `expert` it creates a new one. Built-in agents can be changed only in part. */
function ExpertForm({ expert, prefill }: { readonly expert?: AgentRecord; readonly prefill?: Partial<FormDraft> }) {
  const [initial] = useState(() => ({ ...draftOf(expert), ...prefill }));
  const [changes, setChanges] = useState<Partial<FormDraft>>({});
  const [nameError, setNameError] = useState<string>();
  const [error, setError] = useState<string>();
  const [isSaving, setSaving] = useState(false);
  const letPass = useUnsavedQuestion(Object.keys(changes).length > 0);
  const form = useRef<HTMLFormElement>(null);

  const draft = { ...initial, ...changes };
  const back = expert ? expertPath(expert.id) : PATHS.experts;
  function change(changed: Partial<FormDraft>) {
    if (changed.displayName !== undefined) setNameError(undefined);
    setChanges((before) => ({ ...before, ...changed }));
  }
  const focusName = () => form.current?.querySelector<HTMLElement>("input:not([type])")?.focus();
  function refuseName(problem: string) {
    setNameError(problem);
    focusName();
  }
  useEffect(focusName, []);

  async function submit(event: SubmitEvent) {
    event.preventDefault();
    const problem = nameProblem(draft.displayName);
    if (problem) return refuseName(problem);
    const contextBudget = parseContextBudget(draft.budget);
    if (typeof contextBudget === "string") return setError(contextBudget);
    setError(undefined);
    setSaving(true);
    try {
      const saved = await changeExperts(
        expert
          ? callBackend("changeAgent", { params: { id: expert.id }, body: { ...changes, contextBudget } })
          : callBackend("createExpert", { body: { ...draft, contextBudget } }),
      );
      letPass();
      navigateTo(expertPath(saved.id), { replace: true });
    } catch (reason) {
      const { message } = describeError(reason);
      if (reason instanceof BackendError && reason.code === "AGENT_NAME_TAKEN") refuseName(message);
      else setError(message);
      setSaving(false);
    }
  }

  const idle = expert ? t.save() : t.submit();
  const busy = expert ? t.saving() : t.submitting();
  return (
    <ListScreen
      trail={[{ to: PATHS.experts, label: t.title() }, ...(expert ? [{ to: back, label: expert.displayName }] : [])]}
      title={expert ? t.editTitle() : t.newTitle()}
      description={expert ? t.editText() : t.newText()}
    >
      <form ref={form} noValidate className={styles.form} onSubmit={submit}>
        <BasicFields draft={draft} change={change} nameError={nameError} />
        {expert?.source !== "seed" && (
          <>
            <WorkFields draft={draft} change={change} />
            <SkillsField names={draft.skills} onChange={(skills) => change({ skills })} />
            <ConnectorsField
              names={draft.requiredConnectors}
              onChange={(requiredConnectors) => change({ requiredConnectors })}
            />
            <TechnicalFields
              draft={draft}
              change={change}
              isInTheWay={error !== undefined && typeof parseContextBudget(draft.budget) === "string"}
            />
          </>
        )}
        <footer className={styles.footer}>
          {error && <AlertBar mode="error">{error}</AlertBar>}
          <Button onClick={() => navigateTo(back)}>{t.cancel()}</Button>
          <Button type="submit" variant="primary" loading={isSaving}>
            {isSaving ? busy : idle}
          </Button>
        </footer>
      </form>
    </ListScreen>
  );
}

/** The screen for a new expert. It can begin with a copy of one from the market. */
export function NewExpertScreen() {
  const from = new URLSearchParams(useLocation().search).get("from");
  const agents = useAgents();
  const { models, status: modelsStatus } = useModels();
  const { experts, status } = expertCatalogue.useCatalogue();
  useEffect(() => (from ? expertCatalogue.follow() : undefined), [from]);
  if (!from) return <ExpertForm />;
  // The form reads its initial values when it is mounted, so they must be loaded before.
  if (status === "loading" || modelsStatus === "loading") return <PageLoadingFallback />;
  const original = experts.find(({ expertId }) => expertId === from);
  const added = agents.find(({ marketId }) => marketId === from);
  const draft = original ? draftFromMarket(original, models) : added && draftOf(added);
  if (!draft) return <ExpertForm />;
  const names = agents.map(({ displayName }) => displayName);
  return <ExpertForm prefill={{ ...draft, displayName: customizedExpertName(draft.displayName, names) }} />;
}

export function EditExpertScreen() {
  return <NamedExpert>{(expert) => <ExpertForm key={expert.id} expert={expert} />}</NamedExpert>;
}
