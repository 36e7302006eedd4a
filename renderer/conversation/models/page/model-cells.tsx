import { useState } from "react";
import type { ModelConfig } from "../../../../shared/conversation/index.ts";
import { Button, confirm, Tag, toast } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { RowActions } from "../../screen-kit/index.ts";
import { ModelIcon } from "../model-badge.tsx";
import { loadModels } from "../model-list.ts";
import { describeFailures } from "./connectivity.ts";
import styles from "./models.module.css";
import { t } from "./texts.ts";

interface CellProps {
  readonly model: ModelConfig;
}

const TOKENS = new Intl.NumberFormat("en", { notation: "compact" });

export function ModelNameCell({ model, duplicateName }: CellProps & { readonly duplicateName: boolean }) {
  const { name, icon, apiKeySuffix, keyMissing } = model;
  return (
    <div className={styles.cell}>
      <span className={styles.icon} aria-hidden>
        {icon ? <ModelIcon model={model} size={32} /> : [...name][0]?.toUpperCase()}
      </span>
      <span className={styles.name} title={name}>
        {name}
      </span>
      {duplicateName && apiKeySuffix && <Tag size="sm">{`…${apiKeySuffix}`}</Tag>}
      {keyMissing && <Tag color="orange">{t.keyMissing()}</Tag>}
    </div>
  );
}

export function ModelProviderCell({ model: { providerName, baseUrl } }: CellProps) {
  return (
    <div className={styles.provider} title={baseUrl}>
      {providerName || new URL(baseUrl).host}
    </div>
  );
}

export function ModelLabelsCell({ model: { labels, contextWindow } }: CellProps) {
  const [first, ...others] = contextWindow ? [...labels, TOKENS.format(contextWindow)] : labels;
  return (
    <div className={styles.cell}>
      {first && <Tag>{first}</Tag>}
      {others.length > 0 && <Tag title={others.join("、")}>{`+${others.length}`}</Tag>}
    </div>
  );
}

export function ModelRowActions({ model, onEdit }: CellProps & { readonly onEdit: () => void }) {
  const { id, name, serviceType } = model;
  const [isTesting, setTesting] = useState(false);
  const [isDeleting, setDeleting] = useState(false);

  async function test() {
    const title = t.notConnected({ name });
    setTesting(true);
    try {
      const problem = describeFailures([await callBackend("testModel", { body: { id } })], serviceType);
      if (problem) toast(problem.summary, { tone: "error", title, footnote: problem.detail });
      else toast(t.connected({ name }), { tone: "success" });
    } catch (error) {
      reportErrorToast(error, { fallbackTitle: title });
    }
    setTesting(false);
  }

  async function remove() {
    const question = {
      title: t.deleteTitle({ name }),
      message: t.deleteText(),
      confirmLabel: t.delete(),
      danger: true,
    };
    if (!(await confirm(question))) return;
    setDeleting(true);
    await callBackend("deleteModel", { params: { id } }).catch((error) =>
      reportErrorToast(error, { fallbackTitle: t.deleteFailed() }),
    );
    await loadModels();
    setDeleting(false);
  }

  return (
    <RowActions>
      <Button variant="link" disabled={isTesting} onClick={test}>
        {isTesting ? t.testing() : t.test()}
      </Button>
      {serviceType !== "varn-plan" && (
        <Button variant="link" disabled={isDeleting} onClick={onEdit}>
          {t.edit()}
        </Button>
      )}
      <Button variant="link" disabled={isDeleting} onClick={remove}>
        {isDeleting ? t.deleting() : t.delete()}
      </Button>
    </RowActions>
  );
}
