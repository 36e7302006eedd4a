import { useState } from "react";
import { create } from "zustand";
import type { ModelConfig } from "../../../../shared/conversation/index.ts";
import { compact } from "../../../../shared/index.ts";
import { Button, classNames, confirm, Tag } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { describeError, reportErrorToast, TechnicalDetail } from "../../notices/index.ts";
import { RowActions } from "../../screen-kit/index.ts";
import { ModelIcon } from "../model-badge.tsx";
import { loadModels } from "../model-list.ts";
import { describeFailures, type Problem } from "./connectivity.ts";
import styles from "./models.module.css";
import { t } from "./texts.ts";

interface CellProps {
  readonly model: ModelConfig;
}

/** The result of each model's last test, by the model's id. */
const useTests = create<Readonly<Record<string, { readonly problem?: Problem } | undefined>>>(() => ({}));

/** Forgets all results when the page is left, because they may no longer be true later. */
export function forgetTests(): void {
  useTests.setState({}, true);
}

function TestResult({ model: { id } }: CellProps) {
  const result = useTests((tests) => tests[id]);
  const problem = result?.problem;
  return (
    <div role="status" className={classNames(styles.result, problem && styles.failed)}>
      {problem ? t.notConnected({ reason: problem.summary }) : result && t.connected()}
      {problem?.detail && (
        <div className={styles.detail}>
          <TechnicalDetail text={problem.detail} />
        </div>
      )}
    </div>
  );
}

const TOKENS = new Intl.NumberFormat("en", { notation: "compact" });

export function ModelNameCell({ model, duplicateName }: CellProps & { readonly duplicateName: boolean }) {
  const { name, icon, apiKeySuffix, keyMissing } = model;
  return (
    <>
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
      <TestResult model={model} />
    </>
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
  const forgetTest = () => useTests.setState({ [id]: undefined });

  function edit() {
    // After the model was changed, the old result no longer applies.
    forgetTest();
    onEdit();
  }

  async function test() {
    setTesting(true);
    forgetTest();
    const problem = await callBackend("testModel", { body: { id } }).then(
      (tested) => describeFailures([tested], serviceType),
      (error): Problem => {
        const { message, detail } = describeError(error);
        return compact({ summary: message, detail });
      },
    );
    useTests.setState({ [id]: compact({ problem }) });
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
        <Button variant="link" disabled={isDeleting} onClick={edit}>
          {t.edit()}
        </Button>
      )}
      <Button variant="link" disabled={isDeleting} onClick={remove}>
        {isDeleting ? t.deleting() : t.delete()}
      </Button>
    </RowActions>
  );
}
