import { useRef, useState } from "react";
import {
  EXPERT_DESCRIPTION_MAX_LENGTH,
  EXPERT_NAME_MAX_LENGTH,
  TEAM_MAX_MEMBERS,
  TEAM_MIN_MEMBERS,
} from "../../../../shared/conversation/index.ts";
import { Button, Dialog, Field, Select, showDialog, TextArea, TextInput } from "../../../ui-kit/index.ts";
import { isTeam, useAgents } from "../../agents/index.ts";
import { BackendError } from "../../backend-access/index.ts";
import { describeError, reportErrorToast } from "../../notices/index.ts";
import { createTeam } from "./actions.ts";
import { ExpertChoice } from "./expert-choice.tsx";
import {
  EMPTY_TEAM,
  type EnteredTeam,
  enteredTeam,
  isUntouched,
  keepEnteredTeam,
  problemsOf,
  type TeamProblems,
} from "./new-team.ts";
import styles from "./team-dialog.module.css";
import { t } from "./texts.ts";

const FAILED_MS = 2600;

export function showTeamDialog(): void {
  void showDialog((close) => <TeamDialog close={close} />);
}

function TeamDialog({ close }: { readonly close: () => void }) {
  const experts = useAgents().filter((agent) => !isTeam(agent));
  const [entered, setEntered] = useState(() => enteredTeam(experts.map(({ id }) => id)));
  const [problems, setProblems] = useState<TeamProblems>({});
  const [isSaving, setSaving] = useState(false);
  const nameBox = useRef<HTMLInputElement>(null);
  const choices = useRef<HTMLDivElement>(null);
  const { displayName, description, summonPrompt, members } = entered;

  function enter(next: EnteredTeam) {
    setEntered(next);
    keepEnteredTeam(next);
    setProblems({});
  }
  function toggle(id: string) {
    enter({ ...entered, members: members.includes(id) ? members.filter((one) => one !== id) : [...members, id] });
  }
  function refuse(found: TeamProblems) {
    setProblems(found);
    const field = found.name ? nameBox.current : choices.current?.querySelector("button");
    field?.focus();
  }

  async function submit() {
    const found = problemsOf(entered);
    if (found.name || found.members) return refuse(found);
    setSaving(true);
    try {
      await createTeam(entered);
      keepEnteredTeam(EMPTY_TEAM);
      close();
    } catch (error) {
      if (error instanceof BackendError && error.code === "AGENT_NAME_TAKEN")
        refuse({ name: describeError(error).message });
      else
        reportErrorToast(error, {
          fallbackTitle: t.createFailed(),
          fallbackMessage: t.createFailedText(),
          duration: FAILED_MS,
        });
      setSaving(false);
    }
  }

  return (
    <Dialog
      title={t.create()}
      width={640}
      submitLabel={t.submit()}
      busy={isSaving}
      onSubmit={submit}
      onClose={close}
      footer={
        !isUntouched(entered) && (
          <Button variant="ghost" onClick={() => enter(EMPTY_TEAM)}>
            {t.clear()}
          </Button>
        )
      }
    >
      <Field label={t.name()} error={problems.name}>
        <TextInput
          ref={nameBox}
          autoComplete="off"
          maxLength={EXPERT_NAME_MAX_LENGTH}
          placeholder={t.nameHint()}
          value={displayName}
          onValueChange={(next) => enter({ ...entered, displayName: next })}
        />
      </Field>
      <Field
        label={t.members()}
        error={problems.members}
        hint={t.chosen({ n: members.length, min: TEAM_MIN_MEMBERS, max: TEAM_MAX_MEMBERS })}
      >
        <div ref={choices} className={styles.choices}>
          {experts.map((expert) => {
            const isChosen = members.includes(expert.id);
            return (
              <ExpertChoice
                key={expert.id}
                expert={expert}
                isChosen={isChosen}
                leads={members[0] === expert.id}
                disabled={!isChosen && members.length >= TEAM_MAX_MEMBERS}
                onToggle={() => toggle(expert.id)}
              />
            );
          })}
        </div>
      </Field>
      <Field label={t.leader()} hint={t.leaderHint()}>
        <Select
          value={members[0] ?? ""}
          disabled={members.length === 0}
          options={
            members.length === 0
              ? [{ value: "", label: t.firstChosen() }]
              : experts.flatMap(({ id, displayName: label }) => (members.includes(id) ? { value: id, label } : []))
          }
          onChange={(leader) => enter({ ...entered, members: [leader, ...members.filter((id) => id !== leader)] })}
        />
      </Field>
      <Field label={t.descriptionLabel()}>
        <TextInput
          autoComplete="off"
          maxLength={EXPERT_DESCRIPTION_MAX_LENGTH}
          placeholder={t.descriptionHint()}
          value={description}
          onValueChange={(next) => enter({ ...entered, description: next })}
        />
      </Field>
      <Field label={t.exampleLabel()}>
        <TextArea
          rows={2}
          maxLength={EXPERT_DESCRIPTION_MAX_LENGTH}
          placeholder={t.exampleHint({ blank: `{{${t.exampleTopic()}}}` })}
          value={summonPrompt}
          onValueChange={(next) => enter({ ...entered, summonPrompt: next })}
        />
      </Field>
    </Dialog>
  );
}
