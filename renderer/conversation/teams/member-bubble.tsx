/** A message of a team's member, in the same bubble as that of any agent. */
import { memo } from "react";
import type { ChatMessage, TeamMemberProfile } from "../../../shared/conversation/index.ts";
import { plainMessageText } from "../../rich-content/index.ts";
import { Details, IconButton } from "../../ui-kit/index.ts";
import { deleteTeamMessage } from "../chat/index.ts";
import { Reply } from "../messages/index.ts";
import { AlertBar, CopyButton } from "../notices/index.ts";
import { TimeStamp } from "../screen-kit/index.ts";
import { type MemberWork, messageOfWork } from "./display-messages.ts";
import styles from "./teams.module.css";
import { t } from "./texts.ts";
import { useFaceOf } from "./use-face-of.ts";

interface MemberBubbleProps {
  readonly threadId: string;
  /** The id of the team's reply. */
  readonly carrierId: string;
  readonly canDelete: boolean;
  readonly speaker: TeamMemberProfile;
  /** Is shown beside the speaker's name. */
  readonly subject: string | undefined;
  readonly message: ChatMessage;
}

/** Draws a message again only when it has changed, however fast other members write. */
export const MemberBubble = memo(function MemberBubble(props: MemberBubbleProps) {
  const { threadId, carrierId, canDelete, speaker, subject, message } = props;
  const { id, timestamp, extra } = message;
  const tools = (text: string) => (
    <>
      {text.trim() && <CopyButton text={() => plainMessageText(text)} />}
      {canDelete && (
        <IconButton
          icon="delete"
          size="sm"
          label={t.delete()}
          onClick={() => deleteTeamMessage(threadId, carrierId, id)}
        />
      )}
      <TimeStamp time={timestamp} />
    </>
  );
  return (
    <Reply
      speaker={useFaceOf()(speaker)}
      message={message}
      subject={
        subject && (
          <span className={styles.subject} title={subject}>
            {subject}
          </span>
        )
      }
      showsTools
      tools={tools}
    >
      {extra?.errorFallback?.rawError && <Failure text={extra.errorFallback.rawError} />}
    </Reply>
  );
});

/** Shows a failure. Its first line is for everybody, and the rest is technical. */
function Failure({ text }: { readonly text: string }) {
  const [said, ...technical] = text.split("\n");
  return (
    <AlertBar mode="error">
      {said}
      {technical.length > 0 && (
        <Details label={t.technical()} className={styles.technical}>
          {technical.join("\n")}
        </Details>
      )}
    </AlertBar>
  );
}

interface WorkBubbleProps extends Omit<MemberBubbleProps, "message" | "canDelete"> {
  /** The team is still at work, so nothing can be deleted yet. */
  readonly isRunning: boolean;
  readonly work: MemberWork;
}

export const WorkBubble = memo(function WorkBubble({ work, isRunning, ...rest }: WorkBubbleProps) {
  const message = messageOfWork(work);
  const canDelete = !isRunning && work.events.length > 0;
  return message && <MemberBubble message={message} canDelete={canDelete} {...rest} />;
});
