import { Dialog, showDialog } from "../../../ui-kit/index.ts";
import { AgentAvatar, AvatarGroup } from "../../agents/index.ts";
import { expertPath, navigateTo } from "../../base/index.ts";
import { Card } from "../../screen-kit/index.ts";
import styles from "../experts.module.css";
import { showMarketExpert } from "../market.tsx";
import type { ScenarioMember, TeamScenario } from "./scenarios.ts";
import { t } from "./texts.ts";

const faceOf = (member: ScenarioMember) => (member.kind === "agent" ? member.agent : member.expert);

function open(member: ScenarioMember): void {
  if (member.kind === "agent") navigateTo(expertPath(member.agent.id));
  else showMarketExpert(member.expert);
}

function ScenarioDialog({ scenario, close }: { readonly scenario: TeamScenario; readonly close: () => void }) {
  const { displayName, description, members } = scenario;
  return (
    <Dialog title={displayName} description={description} width={560} onClose={close} closesOnBackdrop>
      <ul className={styles.members}>
        {members.map((member) => {
          const face = faceOf(member);
          return (
            <li key={face.displayName}>
              <button
                type="button"
                className={styles.member}
                onClick={() => {
                  close();
                  open(member);
                }}
              >
                <AgentAvatar agent={face} size={32} />
                <span className={styles.line}>{face.displayName}</span>
                <small className={styles.line} title={face.roleDescription}>
                  {face.roleDescription || t.noDescription()}
                </small>
              </button>
            </li>
          );
        })}
      </ul>
    </Dialog>
  );
}

/** A kind of work, with links to the teams and experts for it. */
export function ScenarioCard({ scenario }: { readonly scenario: TeamScenario }) {
  const { displayName, description, members } = scenario;
  const show = () => void showDialog((close) => <ScenarioDialog scenario={scenario} close={close} />);
  return (
    <Card
      picture={<AvatarGroup agents={members.map(faceOf)} size={48} />}
      name={displayName}
      opens={show}
      badges={t.memberCount({ n: members.length })}
      text={description}
      actions={null}
    />
  );
}
