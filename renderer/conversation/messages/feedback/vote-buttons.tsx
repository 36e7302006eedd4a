import { type KeyboardEvent, useState } from "react";
import type { Vote } from "../../../../shared/conversation/index.ts";
import { Button, IconButton, isComposing, Popover, TextInput } from "../../../ui-kit/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { t } from "../texts.ts";
import styles from "./feedback.module.css";
import { clearFeedback, submitFeedback, useVote } from "./thread-feedback.ts";

const REASON_MAX_LENGTH = 500;

interface VoteButtonsProps {
  readonly threadId: string;
  readonly messageId: string;
}

/** Buttons to vote on a reply. A second click on the same button takes the vote back. */
export function VoteButtons({ threadId, messageId }: VoteButtonsProps) {
  const given = useVote(threadId, messageId);
  const [asksWhy, setAsksWhy] = useState(false);
  const report = (error: unknown) => reportErrorToast(error, { fallbackTitle: t.voteFailed() });
  const press = (vote: Vote) =>
    (given === vote ? clearFeedback(threadId, messageId) : submitFeedback(threadId, messageId, vote)).catch(report);

  function pressDown(isOpening: boolean) {
    setAsksWhy(isOpening && given !== "down");
    if (isOpening) void press("down");
  }
  return (
    <>
      <IconButton
        icon="thumbsUp"
        size="sm"
        label={t.good()}
        aria-pressed={given === "up"}
        onClick={() => press("up")}
      />
      <Popover
        label={t.whyBad()}
        open={asksWhy}
        onOpenChange={pressDown}
        className={styles.reason}
        trigger={<IconButton icon="thumbsDown" size="sm" label={t.bad()} aria-pressed={given === "down"} />}
      >
        {(close) => (
          <Reason
            onSubmit={(reason) => {
              close();
              submitFeedback(threadId, messageId, "down", reason).catch(report);
            }}
          />
        )}
      </Popover>
    </>
  );
}

function Reason({ onSubmit }: { readonly onSubmit: (reason: string) => void }) {
  const [typed, setTyped] = useState("");
  const reason = typed.trim();
  const submit = () => reason && onSubmit(reason);
  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== "Enter" || isComposing(event.nativeEvent)) return;
    // Closing the form returns the focus to the button, which would treat this key press as a click.
    event.preventDefault();
    submit();
  }
  return (
    <>
      <p>{t.whyBadHint()}</p>
      <div>
        <TextInput
          label={t.whyBad()}
          placeholder={t.whyBad()}
          value={typed}
          maxLength={REASON_MAX_LENGTH}
          onValueChange={setTyped}
          onKeyDown={onKeyDown}
        />
        <Button disabled={!reason} onClick={submit}>
          {t.tell()}
        </Button>
      </div>
    </>
  );
}
