import { useState } from "react";
import { Button } from "../../ui-kit/index.ts";
import { CardFrame, Countdown } from "./card-frame.tsx";
import styles from "./cards.module.css";
import { answersOf, keepChoice, NO_CHOICE, useChoices } from "./choices.ts";
import { QuestionFields, type QuestionPreview } from "./question-fields.tsx";
import type { PendingQuestions } from "./store.ts";
import { t } from "./texts.ts";
import { useSubmission } from "./use-submission.ts";

interface QuestionCardProps {
  readonly request: Pick<PendingQuestions, "requestId" | "questions" | "record" | "receivedAt">;
  readonly name: string;
  /** Renders the text that a question is about. Without it, only the questions are shown. */
  readonly Preview?: QuestionPreview;
}

/** Asks one question after the other. Each of them can be skipped. */
export function QuestionCard({ request, name, Preview }: QuestionCardProps) {
  const { requestId, questions } = request;
  const choices = useChoices((all) => all[requestId]) ?? {};
  const [place, setPlace] = useState(0);
  const { underWay, failure, submit } = useSubmission<"skip" | "submit">();

  const question = questions[place];
  const total = questions.length;
  const isLast = place >= total - 1;
  const answers = answersOf(questions, choices);
  const canGoOn = !isLast || answers.length > 0;
  function goOn() {
    if (!isLast) setPlace(place + 1);
    else if (canGoOn) void submit("submit", { type: "ask-user-question", requestId, answers });
  }

  const actions = (
    <>
      <Button
        className={styles.first}
        loading={underWay === "skip"}
        onClick={() => submit("skip", { type: "ask-user-question", requestId, answers: [] })}
      >
        {total > 1 ? t.skipAll() : t.skip()}
      </Button>
      {total > 1 && <span className={styles.note}>{t.place({ n: place + 1, total })}</span>}
      {place > 0 && <Button onClick={() => setPlace(place - 1)}>{t.previous()}</Button>}
      <Button variant="primary" disabled={!canGoOn} loading={underWay === "submit"} onClick={goOn}>
        {isLast ? t.submit() : t.next()}
      </Button>
    </>
  );
  return (
    <CardFrame
      icon="help"
      title={t.asks({ name })}
      aside={<Countdown request={request} left={t.secondsLeft} />}
      failure={failure}
      actions={actions}
    >
      {question && (
        <QuestionFields
          question={question}
          choice={choices[place] ?? NO_CHOICE}
          disabled={underWay !== undefined}
          Preview={Preview}
          onChange={(choice) => keepChoice(requestId, place, choice)}
          onEnter={goOn}
        />
      )}
    </CardFrame>
  );
}
