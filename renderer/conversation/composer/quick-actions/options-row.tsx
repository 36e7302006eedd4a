/** The options and suggested prompts for the kind of work that a draft asks for. */
import type { QuickAction } from "../../../../shared/conversation/index.ts";
import { Button, keepFocus, Tooltip } from "../../../ui-kit/index.ts";
import { promptText } from "../editor/template.ts";
import { t } from "../texts.ts";
import { ACTIONS, type SuggestedPrompt } from "./actions.ts";
import { type CreationChoice, isCreation } from "./creation-choice.ts";
import { CreationOptions } from "./creation-options-row.tsx";
import styles from "./quick-actions.module.css";
import type { SlidesChoice } from "./slides-choice.ts";
import { StylePicker } from "./style-picker.tsx";

interface OptionsRowProps {
  readonly draftId: string;
  readonly action: QuickAction | undefined;
  /** Present when the draft asks for a presentation. */
  readonly slides: SlidesChoice | undefined;
  readonly onSlidesChange: (change: SlidesChoice) => void;
  readonly onCreationChange: (change: CreationChoice) => void;
  readonly onPrompt: (prompt: SuggestedPrompt) => void;
}

export function OptionsRow(props: OptionsRowProps) {
  const { draftId, action, slides, onSlidesChange, onCreationChange, onPrompt } = props;
  const prompts = action ? ACTIONS[action].prompts : [];
  return (
    <div className={styles.options}>
      {slides && <SlidesOptions choice={slides} onChange={onSlidesChange} />}
      {isCreation(action) && (
        <CreationOptions
          key={action}
          draftId={draftId}
          action={action}
          onChange={onCreationChange}
          onPrompt={onPrompt}
        />
      )}
      {prompts.length > 0 && (
        <fieldset className={styles.prompts} aria-label={t.suggestedPrompts()}>
          {prompts.map((suggested) => (
            <Tooltip key={suggested.title} content={promptText(suggested.prompt)} side="top">
              <button
                type="button"
                className={styles.prompt}
                onMouseDown={keepFocus}
                onClick={() => onPrompt(suggested)}
              >
                {suggested.title}
              </button>
            </Tooltip>
          ))}
        </fieldset>
      )}
    </div>
  );
}

interface SlidesOptionsProps {
  readonly choice: SlidesChoice;
  readonly onChange: (change: SlidesChoice) => void;
}

function SlidesOptions({ choice: { style, guided = false }, onChange }: SlidesOptionsProps) {
  return (
    <>
      <StylePicker chosenId={style} onChoose={(id) => onChange({ style: id })} />
      <Tooltip content={t.guidedHint()} side="top">
        <Button
          variant="ghost"
          icon="comments"
          className={styles.option}
          aria-pressed={guided}
          onMouseDown={keepFocus}
          onClick={() => onChange({ guided: !guided })}
        >
          {t.guided()}
        </Button>
      </Tooltip>
    </>
  );
}
