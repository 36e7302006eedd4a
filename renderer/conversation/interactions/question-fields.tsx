import { type ComponentType, type KeyboardEvent, useId, useLayoutEffect, useRef } from "react";
import type { Question } from "../../../shared/conversation/index.ts";
import { isComposing, Tag, TextInput } from "../../ui-kit/index.ts";
import styles from "./cards.module.css";
import { type Choice, withPick, withTypedAnswer } from "./choices.ts";
import { t } from "./texts.ts";

const OWN_ANSWER_MAX_LENGTH = 20_000;

export type QuestionPreview = ComponentType<{ readonly content: string }>;

interface QuestionFieldsProps {
  readonly question: Question;
  readonly choice: Choice;
  readonly disabled: boolean;
  /** Renders the text that the question is about. */
  readonly Preview: QuestionPreview | undefined;
  readonly onChange: (choice: Choice) => void;
  readonly onEnter: () => void;
}

/** The fields for a question. They are reused for the next one, so that the focus stays in them. */
export function QuestionFields({ question, choice, disabled, Preview, onChange, onEnter }: QuestionFieldsProps) {
  const { header, options, multi_select, preview } = question;
  const group = useId();
  const fields = useRef<HTMLFieldSetElement>(null);
  useLayoutEffect(() => {
    if (question.question) fields.current?.parentElement?.scrollTo({ top: 0 });
  }, [question.question]);

  function onKeyDown(event: KeyboardEvent) {
    if (event.key === "Enter" && !event.repeat && !isComposing(event.nativeEvent)) onEnter();
  }
  return (
    <fieldset ref={fields} disabled={disabled} className={styles.fields}>
      <legend className={styles.subject}>
        {header && <Tag color="blue">{header}</Tag>}
        {question.question}
        {multi_select && <small className={styles.note}>{t.several()}</small>}
      </legend>
      {preview && Preview && (
        <div className={styles.preview}>
          <Preview content={preview} />
        </div>
      )}
      {options.map(({ label, description, disabled }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an option is known by its place
        <label key={place} className={styles.option}>
          <input
            type={multi_select ? "checkbox" : "radio"}
            name={group}
            checked={choice.picked.includes(place)}
            disabled={disabled}
            onChange={() => onChange(withPick(question, choice, place))}
            onKeyDown={onKeyDown}
          />
          <span>
            {label}
            {description && <small className={styles.note}>{description}</small>}
          </span>
        </label>
      ))}
      <TextInput
        label={t.other()}
        placeholder={options.length > 0 ? t.otherHint() : t.ownHint()}
        value={choice.typed}
        maxLength={OWN_ANSWER_MAX_LENGTH}
        className={styles.own}
        onValueChange={(typed) => onChange(withTypedAnswer(question, choice, typed))}
        onKeyDown={onKeyDown}
      />
    </fieldset>
  );
}
