import { useEffect, useRef, useState } from "react";
import type { InspirationTemplate, QuickAction } from "../../../../shared/conversation/index.ts";
import { Button, EmptyState, Icon, IconButton, Popover, Spinner } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { t } from "../texts.ts";
import { pickerTrigger } from "./picker-trigger.tsx";
import styles from "./quick-actions.module.css";

interface TemplatePickerProps {
  readonly category: QuickAction;
  /** The name of the chosen template. */
  readonly chosen?: string | undefined;
  /** Is called with `undefined` when the choice is taken back. */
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

interface Playable {
  readonly id: string;
  readonly previewUrl?: string | undefined;
}

/** Plays the samples of a picker, one at a time. The sound stops when the picker closes. */
function useAudioPreview() {
  const [playingId, setPlayingId] = useState<string>();
  const player = useRef<HTMLAudioElement>(undefined);
  useEffect(
    () => () => {
      player.current?.pause();
      player.current?.removeAttribute("src");
    },
    [],
  );

  function togglePreview({ id, previewUrl }: Playable) {
    if (!previewUrl) return;
    const audio = player.current ?? new Audio();
    player.current = audio;
    audio.pause();
    if (playingId === id) return setPlayingId(undefined);
    const end = () => setPlayingId((playing) => (playing === id ? undefined : playing));
    audio.onended = end;
    audio.onerror = end;
    audio.src = previewUrl;
    setPlayingId(id);
    audio.play().catch(end);
  }
  return { playingId, togglePreview };
}

/** The templates of a category. Undefined while they are loading, and empty when that has failed. */
function useTemplateCases(category: string): readonly InspirationTemplate[] | undefined {
  const [cases, setCases] = useState<readonly InspirationTemplate[]>();
  useEffect(() => {
    const request = new AbortController();
    const { signal } = request;
    setCases(undefined);
    callBackend("inspirationTemplates", { query: { category } }, { signal }).then(
      ({ data }) => signal.aborted || setCases(data.templates),
      () => signal.aborted || setCases([]),
    );
    return () => request.abort();
  }, [category]);
  return cases;
}
