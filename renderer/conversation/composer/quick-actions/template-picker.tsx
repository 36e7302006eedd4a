import type { InspirationTemplate, QuickAction } from "../../../../shared/conversation/index.ts";
import { Button, EmptyState, Icon, IconButton, Popover, Spinner } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import { useAudioPreview } from "./audio-preview.ts";
import { pickerTrigger } from "./picker-trigger.tsx";
import styles from "./quick-actions.module.css";
import { useTemplateCases } from "./template-cases.ts";

interface TemplatePickerProps {
  readonly category: QuickAction;
  /** The name of the one that stays chosen. */
  readonly chosen?: string | undefined;
  /** Without one, the choice is taken back. */
  readonly onChoose: (template: InspirationTemplate | undefined) => void;
}

export function TemplatePicker({ category, chosen, onChoose }: TemplatePickerProps) {
  return (
    <Popover
      label={t.template()}
      trigger={pickerTrigger("layout", t.template(), chosen)}
      side="top"
      shrinks
      className={styles.templatePopup}
    >
      {(close) => (
        <>
          <div className={styles.styleHead}>
            <h3>{t.template()}</h3>
            {chosen && (
              <Button variant="link" onClick={() => onChoose(undefined)}>
                {t.noTemplate()}
              </Button>
            )}
          </div>
          <Cases
            category={category}
            chosen={chosen}
            onChoose={(template) => {
              close();
              onChoose(template);
            }}
          />
        </>
      )}
    </Popover>
  );
}

function Cases({ category, chosen, onChoose }: TemplatePickerProps) {
  const cases = useTemplateCases(category);
  const { playingId, togglePreview } = useAudioPreview();
  if (!cases) return <Spinner className={styles.waiting} />;
  if (cases.length === 0) return <EmptyState icon="layout" title={t.noTemplates()} className={styles.waiting} />;
  return (
    <div className={styles.cases}>
      {cases.map((template) => {
        const { id, title, summary, cover, previewUrl } = template;
        const isPlaying = id === playingId;
        return (
          <div key={id} className={styles.case}>
            <button
              type="button"
              className={styles.caseFace}
              title={summary}
              aria-pressed={title === chosen}
              onClick={() => onChoose(template)}
            >
              {cover ? <img src={cover} alt="" draggable={false} /> : <Icon name="music" size={24} />}
              <span>{title}</span>
            </button>
            {previewUrl && (
              <IconButton
                icon={isPlaying ? "pause" : "play"}
                size="sm"
                className={styles.preview}
                label={isPlaying ? t.stopPreview({ name: title }) : t.preview({ name: title })}
                onClick={() => togglePreview(template)}
              />
            )}
          </div>
        );
      })}
    </div>
  );
}
