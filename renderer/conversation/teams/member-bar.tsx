/** The members who have worked on a team's reply, as buttons that show what each of them did. */
import { useLayoutEffect, useRef, useState } from "react";
import { AgentAvatar, AvatarGroup } from "../agents/index.ts";
import { groupChatOf, visibleMembers } from "./display-messages.ts";
import { fittingNames } from "./name-fitting.ts";
import { GROUP_CHAT } from "./picked.ts";
import { shareStructure } from "./share-structure.ts";
import type { TeamRun, TeamRunMember } from "./team-run.ts";
import styles from "./teams.module.css";
import { t } from "./texts.ts";
import { useFaceOf } from "./use-face-of.ts";

const AVATAR_PX = 20;
/** The width of a button without its name, and the gap between two buttons. Both must match the style sheet. */
const FACE_PX = 28;
const GAP_PX = 4;

interface BarItem {
  /** The member's name, or `GROUP_CHAT`. */
  readonly key: string;
  readonly name: string;
  readonly hint: string;
  readonly member?: TeamRunMember;
}

function itemsOf(run: TeamRun): BarItem[] {
  const members = visibleMembers(run).map((member) => {
    const { memberName, displayName: name } = member.profile;
    const task = run.tasks.find(({ assignee, status }) => assignee === memberName && status === "in_progress");
    return { key: memberName, name, hint: task ? `${name} · ${task.title}` : name, member };
  });
  const groupChat = { key: GROUP_CHAT, name: t.groupChat(), hint: t.groupChatHint() };
  return groupChatOf(run).length > 0 ? [...members, groupChat] : members;
}

/** Decides whose names are shown. If there isn't enough room, the last members are shown by their pictures only. */
function useNamesThatFit(names: readonly string[], picked: number) {
  const bar = useRef<HTMLDivElement>(null);
  const [fits, setFits] = useState<readonly boolean[]>([]);
  const measuredNames = names.join("\n");
  useLayoutEffect(() => {
    const element = bar.current;
    if (!element || !measuredNames) return;
    const measure = () => {
      const widths = [...element.querySelectorAll<HTMLElement>("[data-name]")].map(({ offsetWidth }) => offsetWidth);
      const room = element.clientWidth - widths.length * (FACE_PX + GAP_PX) + GAP_PX;
      setFits((before) => shareStructure(before, fittingNames(room, widths, picked)));
    };
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, [measuredNames, picked]);
  return [bar, fits] as const;
}

interface MemberBarProps {
  readonly run: TeamRun;
  readonly picked: string | undefined;
  readonly onPick: (picked: string) => void;
}

export function MemberBar({ run, picked, onPick }: MemberBarProps) {
  const items = itemsOf(run);
  const faceOf = useFaceOf();
  const [bar, fits] = useNamesThatFit(
    items.map(({ name }) => name),
    items.findIndex(({ key }) => key === picked),
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: a set of fields is something else
    <div ref={bar} role="group" aria-label={t.members()} className={styles.members}>
      {items.map(({ key, name, hint, member }, at) => (
        <button
          key={key}
          type="button"
          title={hint}
          aria-pressed={key === picked}
          className={styles.member}
          data-status={member?.status}
          onClick={() => onPick(key)}
        >
          <span className={styles.face}>
            {member ? (
              <AgentAvatar agent={faceOf(member.profile)} size={AVATAR_PX} />
            ) : (
              <AvatarGroup agents={run.members.map(({ profile }) => faceOf(profile))} size={AVATAR_PX} />
            )}
          </span>
          <span className={styles.name} data-shown={fits[at] ?? true}>
            <span data-name>{name}</span>
          </span>
          {member?.status === "working" && <span className={styles.unseen}>{t.working()}</span>}
          {member?.status === "failed" && <span className={styles.unseen}>{t.memberFailed()}</span>}
        </button>
      ))}
    </div>
  );
}
