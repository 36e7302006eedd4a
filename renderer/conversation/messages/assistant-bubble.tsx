import type { ComponentType } from "react";
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { plainMessageText } from "../../rich-content/index.ts";
import { useAgent } from "../agents/index.ts";
import { AddWrittenSkill } from "../extensions/index.ts";
import { TurnFiles } from "../files/index.ts";
import { ModelBadge } from "../models/index.ts";
import { AlertBar, CopyButton } from "../notices/index.ts";
import { OutlineCard } from "../outline/index.ts";
import { TimeStamp } from "../screen-kit/index.ts";
import { SiteDeliveries } from "../sites/index.ts";
import { ReadAloudButton } from "../speech/index.ts";
import { DeleteButton } from "./delete-button.tsx";
import { DirectionPill, ReplyChip } from "./direction-pill.tsx";
import { AnswerExport } from "./export-menu.tsx";
import { FailureCard } from "./failure-card.tsx";
import { useVote } from "./feedback/thread-feedback.ts";
import { VoteButtons } from "./feedback/vote-buttons.tsx";
import { AskAgainButton, GoOnButton } from "./go-on.tsx";
import { isCutShort, isEmptyReply, Reply } from "./reply.tsx";
import { sourceIdOf } from "./steering-split.ts";
import { t } from "./texts.ts";

interface OfMessage {
  readonly threadId: string;
  readonly message: ChatMessage;
}

/** Shows what the members of a team did for its reply. */
export type TeamWorkView = ComponentType<OfMessage>;

interface AssistantBubbleProps extends OfMessage {
  readonly isLast: boolean;
  readonly TeamWork: TeamWorkView;
}

export function AssistantBubble({ threadId, message, isLast, TeamWork }: AssistantBubbleProps) {
  const { agentId, extra } = message;
  const answerId = sourceIdOf(message);
  const agent = useAgent(agentId) ?? { displayName: agentId ?? t.agent(), avatar: "" };
  const hasVote = useVote(threadId, message.id) !== undefined;
  return (
    <Reply
      speaker={agent}
      message={message}
      subject={
        <>
          <ReplyChip message={message} />
          <DirectionPill message={message} />
        </>
      }
      work={extra?.teamRun && <TeamWork threadId={threadId} message={message} />}
      showsTools={isLast || hasVote}
      tools={(text) => <ReplyTools threadId={threadId} message={message} text={text} />}
    >
      <OutlineCard threadId={threadId} message={message} />
      <TurnFiles threadId={threadId} message={message} AddSkill={AddWrittenSkill} />
      <SiteDeliveries threadId={threadId} message={message} />
      {extra?.notices?.map(({ variant, content }) => (
        <AlertBar key={content} mode={variant}>
          {content}
        </AlertBar>
      ))}
      {extra?.errorFallback && (
        <FailureCard threadId={threadId} answerId={answerId} error={extra.errorFallback} isLast={isLast} />
      )}
      {isLast && isCutShort(message) && <GoOnButton threadId={threadId} agentId={agentId} />}
      {isLast && isEmptyReply(message) && <AskAgainButton threadId={threadId} answerId={answerId} />}
    </Reply>
  );
}

function ReplyTools({ threadId, message, text }: OfMessage & { readonly text: string }) {
  const model = message.metadata?.model;
  return (
    <>
      {text.trim() && <CopyButton text={() => plainMessageText(text)} />}
      {text.trim() && <ReadAloudButton threadId={threadId} message={message} text={text} />}
      {text.trim() && <AnswerExport threadId={threadId} messageId={sourceIdOf(message)} content={text} />}
      {text.trim() && message.extra?.stream && <VoteButtons threadId={threadId} messageId={message.id} />}
      {message.extra?.stream && <DeleteButton threadId={threadId} messageId={message.id} />}
      {model && <ModelBadge modelId={model} />}
      <TimeStamp time={message.timestamp} />
    </>
  );
}
