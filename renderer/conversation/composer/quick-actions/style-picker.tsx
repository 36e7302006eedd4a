import { useRef, useState } from "react";
import type { SlideTemplate } from "../../../../shared/conversation/index.ts";
import { SLIDE_STYLES, slideStyle } from "../../../../shared/slide-styles/index.ts";
import { Button, inLanguage, Popover } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import { deleteTemplate, TemplateCard, TemplateInMaking, TemplateUpload, useOwnTemplates } from "./own-templates.tsx";
import { pickerTrigger } from "./picker-trigger.tsx";
import styles from "./quick-actions.module.css";
import { StyleThumbnail } from "./style-thumbnail.tsx";

interface StylePickerProps {
  readonly chosenId: string | undefined;
  readonly onChoose: (id: string | undefined) => void;
}

export function StylePicker({ chosenId, onChoose }: StylePickerProps) {
  const style = slideStyle(chosenId);
  const own = useOwnTemplates().find(({ id, hasFailed }) => id === chosenId && !hasFailed);
  const [isOpen, setOpen] = useState(false);
  // While the question before a deletion is open, a click on it doesn't count as one outside the picker.
  const isAsking = useRef(false);
  return (
    <Popover
      label={t.slideStyles()}
      trigger={pickerTrigger("palette", t.style(), own?.name ?? (style && inLanguage(style.name)))}
      side="top"
      shrinks
      className={styles.stylePopup}
      open={isOpen}
      onOpenChange={(open) => isAsking.current || setOpen(open)}
    >
      {(close) => (
        <StyleGrid
          chosenId={own?.id ?? style?.id}
          onChoose={(id) => {
            close();
            onChoose(id);
          }}
          onDelete={async (template) => {
            isAsking.current = true;
            const isGone = await deleteTemplate(template);
            isAsking.current = false;
            if (isGone && template.id === chosenId) onChoose(undefined);
          }}
        />
      )}
    </Popover>
  );
}

interface StyleGridProps {
  readonly chosenId: string | undefined;
  readonly onChoose: (id: string | undefined) => void;
  readonly onDelete: (template: SlideTemplate) => void;
}

function StyleGrid({ chosenId, onChoose, onDelete }: StyleGridProps) {
  const templates = useOwnTemplates();
  const [inMaking, setInMaking] = useState<string>();
  return (
    <>
      <div className={styles.styleHead}>
        <h3>{t.slideStyles()}</h3>
        <span className={styles.gap} />
        <TemplateUpload name={inMaking} onChange={setInMaking} />
        {chosenId && (
          <Button variant="link" onClick={() => onChoose(undefined)}>
            {t.clearStyle()}
          </Button>
        )}
      </div>
      <div className={styles.styleGrid}>
        {inMaking && <TemplateInMaking name={inMaking} />}
        {templates.map((template) => (
          <TemplateCard
            key={template.id}
            template={template}
            isChosen={template.id === chosenId}
            onChoose={() => onChoose(template.id)}
            onDelete={() => onDelete(template)}
          />
        ))}
        {SLIDE_STYLES.map((style) => {
          const name = inLanguage(style.name);
          return (
            <button
              key={style.id}
              type="button"
              className={styles.styleCard}
              aria-pressed={style.id === chosenId}
              onClick={() => onChoose(style.id)}
            >
              <StyleThumbnail style={style} of="cover" title={t.sampleCover()} />
              <StyleThumbnail style={style} of="page" title={t.samplePage()} />
              <span>{name}</span>
            </button>
          );
        })}
      </div>
    </>
  );
}
