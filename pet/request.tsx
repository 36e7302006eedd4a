/**
 * Shows the questions of agents on the same cards as the conversation. The answers are sent by the main window's page.
 */
import { useMemo, useRef } from "react";
import { AuthorizationCard, CardFrame, QuestionCard, SubmitActionContext } from "../renderer/conversation/portable.ts";
import { Button, IconButton } from "../renderer/ui-kit/index.ts";
import type { AskUserQuestionRecord } from "../shared/conversation/index.ts";
import type { DesktopPetInteraction, DesktopPetInteractionItem } from "../shared/desktop/index.ts";
import { bridge } from "./bridge.ts";
import styles from "./pet.module.css";
import { t } from "./texts.ts";

type Send = React.ContextType<typeof SubmitActionContext>;

const send: Send = async (action) => {
  const actionId = crypto.randomUUID();
  const { status, message = "" } = await bridge.act({ ...action, actionId });
  return status === "error" ? { status, message } : { status };
};

/** The countdown runs by this computer's clock, so it needs no other. */
function timed({ requestId, skippedAt }: Extract<DesktopPetInteraction, { kind: "ask-user-question" }>) {
  const now = Date.now();
  const record: AskUserQuestionRecord = {
    requestId,
    revision: 0,
    status: "pending",
    timerState: skippedAt === undefined ? "stopped" : "running",
    deadlineAt: skippedAt ?? now,
    serverNow: now,
  };
  return { record, receivedAt: now };
}

export default function Request({ item }: { readonly item: DesktopPetInteractionItem }) {
  const { title, interaction } = item;
  const { requestId, threadId, agent } = interaction;
  const hasBegun = useRef(false);
  const questions = useMemo(
    () => (interaction.kind === "ask-user-question" ? { ...interaction, ...timed(interaction) } : undefined),
    [interaction],
  );
  const openThread = () => bridge.tell({ kind: "open-thread", threadId });
  function begin() {
    if (hasBegun.current || !questions) return;
    hasBegun.current = true;
    void bridge.act({ type: "interaction-started", actionId: crypto.randomUUID(), requestId });
  }
  return (
    <SubmitActionContext value={send}>
      <div className={styles.request} onPointerDownCapture={begin} onKeyDownCapture={begin}>
        <div className={styles.heading}>
          <button type="button" className={styles.title} aria-label={t.openThread({ title })} onClick={openThread}>
            {title}
          </button>
          <IconButton
            icon="close"
            size="sm"
            label={t.later()}
            onClick={() => bridge.tell({ kind: "dismiss-interaction", requestId })}
          />
        </div>
        {questions && <QuestionCard request={questions} name={agent} />}
        {interaction.kind === "elsewhere" && (
          <CardFrame
            icon="help"
            title={t.asks({ name: agent })}
            failure={undefined}
            actions={
              <Button variant="primary" onClick={openThread}>
                {t.answerThere()}
              </Button>
            }
          >
            {interaction.question}
          </CardFrame>
        )}
        {interaction.kind === "authorization" && <AuthorizationCard request={interaction} name={agent} />}
      </div>
    </SubmitActionContext>
  );
}
