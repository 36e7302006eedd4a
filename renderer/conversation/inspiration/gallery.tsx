import { type ReactNode, useRef, useState } from "react";
import type { InspirationTemplate } from "../../../shared/conversation/index.ts";
import { Button, EmptyState } from "../../ui-kit/index.ts";
import { useTrackExposure } from "../diagnostics/index.ts";
import { applyTemplate } from "./applying.ts";
import { CaseDialog } from "./case-dialog.tsx";
import { fileAddress } from "./file-address.ts";
import styles from "./inspiration.module.css";
import { PRODUCT_TYPES } from "./product-types.ts";
import { type GalleryFilter, useInspirationTemplates } from "./templates.ts";
import { t } from "./texts.ts";

interface GalleryProps {
  readonly filter: GalleryFilter;
  /** Shows only this many templates. */
  readonly limit?: number;
  /** Is shown when nothing was found. */
  readonly none?: ReactNode;
  /** Is called when the request is in the composer. */
  readonly onApplied?: () => void;
}

export function Gallery({ filter, limit, none, onApplied }: GalleryProps) {
  const { templates, total, isLoading, error, refetch } = useInspirationTemplates(filter);
  const [opened, setOpened] = useState<InspirationTemplate>();
  const isApplying = useRef(false);
  async function createSame(template: InspirationTemplate, threadId?: string) {
    // Applying a template may add an expert, which a second click would add again.
    if (isApplying.current) return;
    isApplying.current = true;
    const isApplied = await applyTemplate(template, threadId).finally(() => {
      isApplying.current = false;
    });
    if (!isApplied) return;
    setOpened(undefined);
    onApplied?.();
  }
  if (error && templates.length === 0) {
    const action = <Button onClick={refetch}>{t.retry()}</Button>;
    return <EmptyState icon="error" title={t.loadFailed()} description={error} action={action} />;
  }
  if (!isLoading && templates.length === 0) return none;
  return (
    <>
      <ul aria-label={t.title()} aria-busy={isLoading} className={styles.cards}>
        {templates.slice(0, limit).map((template) => (
          <TemplateCard
            key={template.id}
            template={template}
            onPreview={() => setOpened(template)}
            onCreateSame={() => createSame(template)}
          />
        ))}
      </ul>
      {limit === undefined && total > 0 && (
        <p role="status" className={styles.total}>
          {t.total({ n: total })}
        </p>
      )}
      {opened && (
        <CaseDialog
          template={opened}
          onClose={() => setOpened(undefined)}
          onCreateSame={(threadId) => createSame(opened, threadId)}
        />
      )}
    </>
  );
}

interface TemplateCardProps {
  readonly template: InspirationTemplate;
  readonly onPreview: () => void;
  readonly onCreateSame: () => void;
}

/** The card of a template. A click anywhere but on the second button opens the preview. */
function TemplateCard({ template, onPreview, onCreateSame }: TemplateCardProps) {
  const { title: name, summary, cover, products } = template;
  const [product] = products;
  const card = useTrackExposure<HTMLLIElement>("inspirationCase", template.id);
  return (
    <li ref={card} className={styles.card}>
      <div className={styles.cover}>{cover && <img src={fileAddress(cover)} alt="" draggable={false} />}</div>
      <div className={styles.cardActions}>
        <Button icon="eye" aria-label={t.previewOf({ name })} className={styles.opens} onClick={onPreview}>
          {t.preview()}
        </Button>
        <Button variant="primary" aria-label={t.createSameOf({ name })} onClick={onCreateSame}>
          {t.createSame()}
        </Button>
      </div>
      <div className={styles.caption}>
        {product && <img src={PRODUCT_TYPES[product.type].icon} alt={t[product.type]()} width={20} height={20} />}
        <h3>{name}</h3>
        <p>{summary}</p>
      </div>
    </li>
  );
}
