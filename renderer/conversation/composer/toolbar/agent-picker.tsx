import type { AgentRecord } from "../../../../shared/conversation/index.ts";
import { Button, Icon, IconButton, Popover } from "../../../ui-kit/index.ts";
import { AgentAvatar, isTeam, useAgentsNamed } from "../../agents/index.ts";
import { menus } from "../../screen-kit/index.ts";
import { t } from "../texts.ts";
import { useOpenedLater } from "../use-opened-later.ts";
import type { AgentListProps } from "./agent-list.tsx";
import styles from "./toolbar.module.css";

const MAX_SHOWN = 4;

interface PickerProps extends AgentListProps {
  /** Takes back the choice of a team. Absent where that isn't possible. */
  readonly onRemove?: () => void;
}

/**
 * Shows who will answer, and lets the person choose someone else. A team is shown as a chip with its members' pictures.
 */
export function AgentPicker({ chosen, onChoose, onRemove }: PickerProps) {
  const later = useOpenedLater();
  const { displayName: name } = chosen;
  const isChip = isTeam(chosen);
  const trigger = (
    <Button
      variant="ghost"
      className={styles.switcher}
      aria-label={isChip ? t.chosenTeam({ name }) : t.agent({ name })}
    >
      {isChip ? <MemberFaces team={chosen} /> : <AgentAvatar agent={chosen} size={18} />}
      <span className={styles.agentName}>{name}</span>
      <Icon name="chevronDown" size={12} />
    </Button>
  );
  return (
    <span className={styles.agentPicker} data-chip={isChip || undefined}>
      <Popover label={t.agents()} trigger={trigger} side="top" shrinks className={menus.picker}>
        {(close) =>
          later && (
            <later.AgentList
              chosen={chosen}
              onChoose={(id) => {
                close();
                onChoose(id);
              }}
            />
          )
        }
      </Popover>
      {onRemove && <IconButton icon="close" size="xs" label={t.removeTeam()} onClick={onRemove} />}
    </span>
  );
}

/** The pictures of a team's members side by side, or the team's own picture if it has one. */
function MemberFaces({ team }: { readonly team: AgentRecord }) {
  const members = useAgentsNamed(team.memberIds);
  const shown = team.avatar || members.length === 0 ? [team] : members.slice(0, MAX_SHOWN);
  return (
    <span className={styles.faces}>
      {shown.map((face) => (
        <AgentAvatar key={face.id} agent={face} size={16} />
      ))}
    </span>
  );
}
