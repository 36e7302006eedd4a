/** Shows who has worked on a team's reply, and what each of them did and wrote. */
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { Button } from "../../ui-kit/index.ts";
import { StatusIcon } from "../messages/index.ts";
import { groupChatOf, visibleMembers, worksOf } from "./display-messages.ts";
import { MemberBar } from "./member-bar.tsx";
import { MemberBubble, WorkBubble } from "./member-bubble.tsx";
import { countTasks } from "./overview/counts.ts";
import { openOverview } from "./overview/opening.ts";
import { GROUP_CHAT, usePicked } from "./picked.ts";
import { useTeamRun } from "./runtime-store.ts";
import type { TeamRun, TeamRunMember } from "./team-run.ts";
import styles from "./teams.module.css";
import { t } from "./texts.ts";
import { useSteady } from "./use-steady.ts";

interface OfThread {
  readonly threadId: string;
}

interface OfRun extends OfThread {
  readonly run: TeamRun;
}

export function TeamWork({ threadId, message }: OfThread & { readonly message: ChatMessage }) {
  const run = useTeamRun(threadId, message.extra?.teamRun?.runId);
  const [picked, pick] = usePicked(run?.runId ?? "");
  if (!run) return null;
  const workers = visibleMembers(run);
  const member = workers.find(({ profile }) => profile.memberName === picked);
  const { total, completed } = countTasks(run.tasks);
  // The team's leader has answered alone.
  if (workers.length + total === 0) return null;
  return (
    <div className={styles.work}>
      <div className={styles.bar} data-density="compact">
        <MemberBar run={run} picked={picked} onPick={pick} />
        {total > 0 && (
          <Button variant="ghost" icon="workflow" onClick={() => openOverview(threadId, run.runId)}>
            {t.overview()}
            <span className={styles.progress}>{t.progress({ done: completed, total })}</span>
          </Button>
        )}
      </div>
      {picked === undefined && <UnderWay run={run} />}
      {member && (
        <section aria-label={t.workOf({ name: member.profile.displayName })} className={styles.opened}>
          <MemberWorks threadId={threadId} run={run} member={member} />
        </section>
      )}
      {picked === GROUP_CHAT && groupChatOf(run).length > 0 && (
        <section aria-label={t.groupChat()} className={styles.opened}>
          <GroupChat threadId={threadId} run={run} />
        </section>
      )}
    </div>
  );
}

/** Shows what is being done now, without any click. */
function UnderWay({ run }: Pick<OfRun, "run">) {
  const tasks = run.tasks.filter(({ status }) => status === "in_progress");
  if (tasks.length === 0) return null;
  return (
    <ul aria-label={t.underWay()} className={styles.underWay}>
      {tasks.map(({ taskId, title, assignee }) => (
        <li key={taskId}>
          <StatusIcon status="running" decorative />
          <span title={title}>{title}</span>
          <small>{assignee}</small>
        </li>
      ))}
    </ul>
  );
}

function MemberWorks({ threadId, run, member }: OfRun & { readonly member: TeamRunMember }) {
  const works = useSteady(worksOf(member, run.tasks));
  if (works.length === 0) return <p className={styles.starting}>{t.starting()}</p>;
  return works.map((work) => (
    <WorkBubble
      key={work.messageId}
      threadId={threadId}
      carrierId={run.carrierMessageId}
      isRunning={run.status === "running"}
      speaker={member.profile}
      subject={work.task?.title}
      work={work}
    />
  ));
}

function GroupChat({ threadId, run }: OfRun) {
  const chat = useSteady(groupChatOf(run));
  return chat.map(({ speaker, to, message }) => (
    <MemberBubble
      key={message.id}
      threadId={threadId}
      carrierId={run.carrierMessageId}
      canDelete={run.status !== "running"}
      speaker={speaker}
      subject={to === undefined ? t.toAll() : t.to({ name: to })}
      message={message}
    />
  ));
}
