import { type KeyboardEvent, useId, useState } from "react";
import { LruCache } from "../../../shared/index.ts";
import { Button, Icon, isComposing, TextInput } from "../../ui-kit/index.ts";
import box from "../box.module.css";
import { useHost, useSentReply } from "../host.ts";
import { t } from "../texts.ts";
import styles from "./blocks.module.css";
import { type Answer, CANCEL_ID, CONFIRM_ID, formatChoiceReply, type Question } from "./choices.ts";
import type { ChoiceOption } from "./records.ts";

const NO_ANSWER: Answer = { selected: [] };

interface Draft {
  readonly answers: ReadonlyMap<string, Answer>;
  readonly note: string;
}

/** Unfinished answers. They are kept here, since a message is unmounted when it is scrolled out of sight. */
const drafts = new LruCache<string, Draft>(100);

function useDraft(replyKey: string) {
  const [draft, setDraft] = useState<Draft>(() => drafts.get(replyKey) ?? { answers: new Map(), note: "" });
  function change(changes: Partial<Draft>) {
    const next = { ...draft, ...changes };
    drafts.set(replyKey, next);
    setDraft(next);
  }
  return { ...draft, change };
}

function optionsOf({ interactiveType, options }: Question): readonly ChoiceOption[] {
  if (interactiveType !== "confirm") return options;
  return [
    { id: CONFIRM_ID, label: t.confirm() },
    { id: CANCEL_ID, label: t.cancel() },
  ];
}

const asksForText = (question: Question, { selected }: Answer) =>
  question.options.some(({ id, customInput }) => customInput && selected.includes(id));

function isComplete(question: Question, answer: Answer): boolean {
  return answer.selected.length > 0 && (!asksForText(question, answer) || Boolean(answer.freeText?.trim()));
}

function Heading({ question: { title, description } }: { readonly question: Question }) {
  return (
    <>
      {title && <div className={box.title}>{title}</div>}
      {description && <div className={box.remark}>{description}</div>}
    </>
  );
}

interface QuestionViewProps {
  readonly question: Question;
  readonly answer: Answer;
  readonly onChange: (answer: Answer) => void;
  readonly onKeyDown: (event: KeyboardEvent) => void;
}

function QuestionView({ question, answer, onChange, onKeyDown }: QuestionViewProps) {
  const name = useId();
  // Moving with the arrow keys selects each option on the way, so this must not send the answer.
  const [isPointedAt, setPointedAt] = useState(false);
  const { selected } = answer;
  const isMultiple = question.interactiveType === "multi-select";
  const limit = isMultiple ? question.maxSelect : undefined;
  function toggle(id: string) {
    const others = isMultiple ? selected.filter((other) => other !== id) : [];
    onChange({ ...answer, selected: selected.includes(id) ? others : [...others, id] });
  }
  return (
    <fieldset
      className={styles.question}
      aria-label={question.title ?? t.options()}
      onPointerDown={() => setPointedAt(true)}
      onKeyDownCapture={() => setPointedAt(false)}
      onKeyDown={onKeyDown}
    >
      <Heading question={question} />
      {optionsOf(question).map(({ id, label, emoji, description }) => (
        <label key={id} className={styles.option}>
          <input
            type={isMultiple ? "checkbox" : "radio"}
            name={name}
            checked={selected.includes(id)}
            disabled={selected.length === limit && !selected.includes(id)}
            onChange={() => toggle(id)}
          />
          <span>{emoji ? `${emoji} ${label}` : label}</span>
          {description && <span className={box.remark}>{description}</span>}
        </label>
      ))}
      {limit && <div className={box.remark}>{t.atMost({ n: limit })}</div>}
      {asksForText(question, answer) && (
        <TextInput
          label={t.freeText()}
          placeholder={t.freeText()}
          autoFocus={isPointedAt}
          value={answer.freeText ?? ""}
          onValueChange={(freeText) => onChange({ ...answer, freeText })}
        />
      )}
    </fieldset>
  );
}

/** One or several questions that are answered with a single message. */
export function ChoiceBlock({ questions, replyKey }: { questions: readonly Question[]; replyKey: string }) {
  const { replies } = useHost();
  const { answers, note, change } = useDraft(replyKey);
  const [isSending, setSending] = useState(false);
  const sent = useSentReply(replyKey);
  const answerTo = ({ id }: Question) => answers.get(id) ?? NO_ANSWER;
  const isReady = questions.every((question) => isComplete(question, answerTo(question)));
  // A message made from a template has no place for a note.
  const takesNote = !questions.at(-1)?.messageTemplate;

  async function send(chosen?: Answer) {
    const lines = questions.map((question) => {
      const answer = chosen ?? answerTo(question);
      const reply = formatChoiceReply(question, {
        selected: answer.selected,
        freeText: asksForText(question, answer) ? answer.freeText?.trim() : undefined,
        note: question === questions.at(-1) ? note.trim() : undefined,
      });
      return questions.length > 1 && question.title ? `${question.title} ${reply}` : reply;
    });
    setSending(true);
    await replies?.send({ key: replyKey, text: lines.join("\n") }).finally(() => setSending(false));
  }

  function sendOnEnter({ key, nativeEvent }: KeyboardEvent) {
    if (key === "Enter" && !isComposing(nativeEvent) && isReady && !isSending) void send();
  }

  const [only, second] = questions;
  if (sent !== undefined) {
    return (
      <div className={box.padded}>
        {only && !second && <Heading question={only} />}
        <div role="status" className={styles.answered}>
          <Icon name="success" className={styles.answeredIcon} />
          {t.answered({ text: sent })}
        </div>
      </div>
    );
  }
  const confirmation = !second && only?.interactiveType === "confirm" ? only : undefined;
  return (
    <div className={box.padded}>
      {confirmation ? (
        <Heading question={confirmation} />
      ) : (
        questions.map((question) => (
          <QuestionView
            key={question.id}
            question={question}
            answer={answerTo(question)}
            onChange={(answer) => change({ answers: new Map(answers).set(question.id, answer) })}
            onKeyDown={sendOnEnter}
          />
        ))
      )}
      {replies && (
        <div className={styles.actions}>
          {takesNote && (
            <TextInput
              label={t.note()}
              placeholder={t.note()}
              value={note}
              onValueChange={(note) => change({ note })}
              onKeyDown={sendOnEnter}
            />
          )}
          {confirmation && (
            <Button disabled={isSending} onClick={() => send({ selected: [CANCEL_ID] })}>
              {t.cancel()}
            </Button>
          )}
          <Button
            variant="primary"
            loading={isSending}
            disabled={!confirmation && !isReady}
            onClick={() => send(confirmation && { selected: [CONFIRM_ID] })}
          >
            {confirmation ? t.confirm() : t.submit()}
          </Button>
        </div>
      )}
    </div>
  );
}
