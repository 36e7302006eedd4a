import { Button, Icon, IconButton, Popover } from "../../../ui-kit/index.ts";
import { AgentAvatar, isTeam } from "../../agents/index.ts";
import { menus } from "../../screen-kit/index.ts";
import { t } from "../texts.ts";
import { useOpenedLater } from "../use-opened-later.ts";
import type { AgentListProps } from "./agent-list.tsx";
import { MemberFaces } from "./member-faces.tsx";
import styles from "./toolbar.module.css";

interface PickerProps extends AgentListProps {
  /** Given where a team was chosen and can be let go. */
  readonly onRemove?: () => void;
}

/** Who will answer. A team shows as a chip, with its members' faces. */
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
