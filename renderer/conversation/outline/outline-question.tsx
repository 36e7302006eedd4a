import { useEffect } from "react";
import { outlineIntroduction, outlinePages } from "../../../shared/conversation/index.ts";
import { Button } from "../../ui-kit/index.ts";
import { useThreadState } from "../chat/index.ts";
import { CardFrame, Countdown, type PendingQuestions } from "../interactions/index.ts";
import { useOutlineDraft } from "./drafts.ts";
import { offerOutline, openOutline, useOutlineInSight } from "./opening.ts";
import styles from "./outline.module.css";
import { outlineIn } from "./outline-in.ts";
import { type OfOutline, useOutlineSubmission } from "./submitting.ts";
import { t } from "./texts.ts";

interface OutlineQuestionProps {
  readonly request: PendingQuestions;
  /** The agent's name. */
  readonly name: string;
  /** The id of the reply that proposes the outline. */
  readonly messageId: string;
}

/** The card on which an agent asks whether to use its outline. One click agrees. */
export function OutlineQuestion({ request, name, messageId }: OutlineQuestionProps) {
  const { threadId } = request;
  const outline = useThreadState(threadId, outlineIn(messageId));
  return (
    outline && <Question threadId={threadId} messageId={messageId} outline={outline} request={request} name={name} />
  );
}

function Question(props: OfOutline & Pick<OutlineQuestionProps, "request" | "name">) {
  const { threadId, messageId, outline, request, name } = props;
  const { requestId } = request;
  const { text } = useOutlineDraft(messageId, outline);
  const isInSight = useOutlineInSight((shown) => shown.messageId === messageId);
  const { isUnderWay, failure, submitOutline } = useOutlineSubmission(props, request);
  useEffect(() => offerOutline(threadId, messageId, requestId), [threadId, messageId, requestId]);
  const actions = (
    <>
      <Button loading={isUnderWay} onClick={submitOutline}>
        {t.go()}
      </Button>
      {!isInSight && (
        <Button variant="primary" onClick={() => openOutline(threadId, messageId, { userInitiated: true })}>
          {t.view()}
        </Button>
      )}
    </>
  );
  return (
    <CardFrame
      icon="outline"
      title={t.proposes({ name })}
      aside={<Countdown request={request} left={t.secondsLeft} />}
      failure={failure}
      actions={actions}
    >
      <p className={styles.subject}>
        {outlineIntroduction(text).name || t.presentation()}
        <span>{t.pages({ n: outlinePages(text).length })}</span>
      </p>
      <p className={styles.hint}>{t.hint()}</p>
    </CardFrame>
  );
}
