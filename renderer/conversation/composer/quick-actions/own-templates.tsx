/**
 * Templates for new presentations that were made from the person's own files. They are listed with the built-in ones.
 */
import { useEffect, useRef, useState } from "react";
import { SLIDE_TEMPLATE_TYPES, type SlideTemplate } from "../../../../shared/conversation/index.ts";
import { getOrCreate } from "../../../../shared/index.ts";
import { Button, confirm, Icon, IconButton, Spinner, Tooltip } from "../../../ui-kit/index.ts";
import { callBackend, createCatalogue } from "../../backend-access/index.ts";
import { SlidePicture } from "../../documents/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { t } from "../texts.ts";
import styles from "./own-templates.module.css";

const FAILED_PICTURE = "/images/ppt-template/template-error.png";

const catalogue = createCatalogue(() => callBackend("slideTemplates"), { templates: [] });

export function useOwnTemplates(): readonly SlideTemplate[] {
  useEffect(catalogue.follow, []);
  return catalogue.useCatalogue(({ templates }) => templates);
}

interface UploadProps {
  /** The name of the file from which a template is being made, if there is one. */
  readonly name: string | undefined;
  readonly onChange: (name: string | undefined) => void;
}

export function TemplateUpload({ name, onChange }: UploadProps) {
  const input = useRef<HTMLInputElement>(null);
  async function take(target: HTMLInputElement) {
    const [file] = target.files ?? [];
    if (!file) return;
    onChange(file.name);
    try {
      await callBackend("addSlideTemplate", { body: { file } });
      await catalogue.refresh();
    } catch (error) {
      reportErrorToast(error);
    } finally {
      // Resets the field, so that the same file can be picked again.
      target.value = "";
      onChange(undefined);
    }
  }
  return (
    <>
      <Button variant="link" disabled={name !== undefined} onClick={() => input.current?.click()}>
        {t.uploadTemplate()}
      </Button>
      <input
        ref={input}
        type="file"
        accept={SLIDE_TEMPLATE_TYPES.map((type) => `.${type}`).join()}
        hidden
        onChange={({ target }) => take(target)}
      />
    </>
  );
}

export function TemplateInMaking({ name }: { readonly name: string }) {
  return (
    <div className={styles.card} role="status">
      <span className={styles.cover}>
        <Spinner />
        {t.makingTemplate()}
      </span>
      <span className={styles.line}>
        <span className={styles.name}>{name}</span>
      </span>
    </div>
  );
}

interface TemplateCardProps {
  readonly template: SlideTemplate;
  readonly isChosen: boolean;
  readonly onChoose: () => void;
  readonly onDelete: () => void;
}

export function TemplateCard({ template, isChosen, onChoose, onDelete }: TemplateCardProps) {
  const { id, name, hasFailed } = template;
  return (
    <div className={styles.own}>
      {hasFailed ? (
        <div className={styles.card}>
          <span className={styles.cover}>
            <img src={FAILED_PICTURE} alt="" draggable={false} />
            {t.templateFailed()}
          </span>
          <span className={styles.line}>
            <Tooltip content={name}>
              <span className={styles.name}>{name}</span>
            </Tooltip>
            <Tooltip content={t.templateFailedHint()}>
              <span role="img" className={styles.mark} aria-label={t.templateFailedHint()}>
                <Icon name="failure" size={14} />
              </span>
            </Tooltip>
          </span>
        </div>
      ) : (
        <button type="button" className={styles.card} aria-pressed={isChosen} onClick={onChoose}>
          <span className={styles.cover}>
            <Cover id={id} />
          </span>
          <span className={styles.line}>
            <span title={name} className={styles.name}>
              {name}
            </span>
          </span>
        </button>
      )}
      <IconButton
        icon="delete"
        size="sm"
        className={styles.delete}
        label={t.deleteTemplate({ name })}
        onClick={onDelete}
      />
    </div>
  );
}

/** The covers by template. They are kept, because a template never changes. */
const covers = new Map<string, Promise<unknown>>();

function Cover({ id }: { readonly id: string }) {
  const [slide, setSlide] = useState<unknown>();
  useEffect(() => {
    let isShown = true;
    const loaded = getOrCreate(covers, id, () => callBackend("slideTemplateCover", { params: { id } }));
    loaded.then(
      (cover) => isShown && setSlide(cover),
      () => covers.delete(id),
    );
    return () => {
      isShown = false;
    };
  }, [id]);
  return slide ? (
    <SlidePicture slide={slide} onFailed={() => setSlide(undefined)} />
  ) : (
    <Icon name="fileSlides" size={24} />
  );
}

/** Deletes a template, and returns whether it is gone. */
export async function deleteTemplate({ id, hasFailed }: SlideTemplate): Promise<boolean> {
  const question = {
    title: t.deleteTemplateTitle(),
    message: t.deleteTemplateText(),
    confirmLabel: t.deleteIt(),
    danger: true,
  };
  if (!hasFailed && !(await confirm(question))) return false;
  try {
    await callBackend("deleteSlideTemplate", { params: { id } });
    await catalogue.refresh();
    return true;
  } catch (error) {
    reportErrorToast(error);
    return false;
  }
}
