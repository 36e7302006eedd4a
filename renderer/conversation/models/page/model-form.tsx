import { useEffect, useRef, useState } from "react";
import type { ModelConfig } from "../../../../shared/conversation/index.ts";
import { Dialog, Field, PasswordField, Tabs, TextInput } from "../../../ui-kit/index.ts";
import { useOffers } from "../../backend-access/index.ts";
import { AlertBar, describeError, TechnicalDetail } from "../../notices/index.ts";
import { MoreOptions } from "../../screen-kit/index.ts";
import { useModels } from "../model-list.ts";
import type { Problem } from "./connectivity.ts";
import { accessOf, errorsOf, type FormValues, initialValues, isOfMarket, keepsStoredKey } from "./form-values.ts";
import { IconChooser } from "./icon-chooser.tsx";
import { KeyHelp } from "./key-help.tsx";
import styles from "./models.module.css";
import { addModels, changeModel } from "./saving.ts";
import { CustomFields, type FieldsProps, ProviderDetails, ProviderFields } from "./service-fields.tsx";
import { t, whyKeysDontPersist } from "./texts.ts";

function KeyField({ values, errors, change, existing }: FieldsProps & { readonly existing: ModelConfig | undefined }) {
  const keysPersist = useModels((list) => list.keysPersist);
  const mayBeEmpty = values.activeTab === "custom" && !existing?.keyMissing ? t.keyOptional() : undefined;
  return (
    <Field label={t.apiKey()} error={errors.apiKey} hint={keysPersist ? t.keyHint() : whyKeysDontPersist()}>
      <PasswordField
        autoComplete="off"
        placeholder={keepsStoredKey(existing, accessOf(values).baseUrl) ? t.keyKept() : mayBeEmpty}
        value={values.apiKey}
        onValueChange={(apiKey) => change({ apiKey })}
      />
    </Field>
  );
}

function OptionalFields({ isChanged, ...props }: FieldsProps & { readonly isChanged: boolean }) {
  const { contextWindow, name, baseUrl } = props.errors;
  return (
    <MoreOptions startsOpen={isChanged} isInTheWay={Boolean(contextWindow || name || baseUrl)}>
      <ProviderDetails {...props} />
      <ExtraFields {...props} />
    </MoreOptions>
  );
}

function ExtraFields({ values, errors, change }: FieldsProps) {
  return (
    <div className={styles.pair}>
      <Field label={t.contextWindow()} error={errors.contextWindow}>
        <TextInput
          inputMode="numeric"
          placeholder={t.contextExample()}
          value={values.contextWindow}
          onValueChange={(contextWindow) => change({ contextWindow })}
        />
      </Field>
      <Field label={t.icon()}>
        <IconChooser icon={values.icon} onChange={(icon) => change({ icon })} />
      </Field>
    </div>
  );
}

function ProblemBar({ problem }: { readonly problem: Problem }) {
  const bar = useRef<HTMLDivElement>(null);
  useEffect(() => void bar.current?.scrollIntoView({ block: "nearest" }), []);
  return (
    <div ref={bar}>
      <AlertBar mode="error">
        {problem.summary}
        {problem.detail && (
          <div className={styles.detail}>
            <TechnicalDetail text={problem.detail} />
          </div>
        )}
      </AlertBar>
    </div>
  );
}

interface ModelFormProps {
  readonly existing: ModelConfig | undefined;
  /** Explains why the person is asked for a model now. */
  readonly reason?: string;
  readonly onClose: () => void;
  /** Is called to change an existing model, when the person has tried to add it again. */
  readonly onEdit: (existing: ModelConfig) => void;
}

export function ModelForm({ existing, reason, onClose, onEdit }: ModelFormProps) {
  const hasMarket = useOffers("modelMarket");
  const [initial] = useState(() => initialValues(existing));
  const [values, setValues] = useState(initial);
  /**
   * The values of the other tab. Each tab has its own, so that a key is only sent to the service for which it was
   * entered.
   */
  const [others, setOthers] = useState(initial);
  const [wasSubmitted, setSubmitted] = useState(false);
  const [busy, setBusy] = useState(false);
  const [problem, setProblem] = useState<Problem>();
  const [agreedHosts] = useState(() => new Set<string>());
  // Aborts a test when the form is closed, so that its model isn't stored afterwards.
  const running = useRef<AbortController>(undefined);
  useEffect(() => () => running.current?.abort(), []);

  const errors = errorsOf(values, existing);
  const change = (changed: Partial<FormValues>) => setValues((before) => ({ ...before, ...changed }));
  const fields = { values, errors: wasSubmitted ? errors : {}, change };

  async function submit() {
    setSubmitted(true);
    if (Object.keys(errors).length > 0) return;
    running.current = new AbortController();
    const { signal } = running.current;
    const access = accessOf(values);
    setProblem(undefined);
    setBusy(true);
    try {
      const outcome = await (existing ? changeModel(existing, access, signal) : addModels(access, agreedHosts, signal));
      if (signal.aborted) return;
      if (outcome.kind === "saved") onClose();
      if (outcome.kind === "edit") onEdit(outcome.existing);
      if (outcome.kind === "failed") setProblem(outcome.problem);
    } catch (error) {
      setProblem({ summary: describeError(error).message });
    } finally {
      setBusy(false);
    }
  }

  return (
    <Dialog
      title={existing ? t.editTitle() : t.add()}
      description={reason}
      width={520}
      busy={busy}
      submitLabel={existing ? t.save() : t.submit()}
      onSubmit={submit}
      isChanged={values !== initial}
      onClose={onClose}
    >
      <Tabs
        label={t.way()}
        value={values.activeTab}
        items={[
          { value: "provider", label: t.providerTab() },
          { value: "custom", label: t.customTab() },
        ]}
        onChange={(activeTab) => {
          // The person hasn't filled in the other tab's fields yet, so their errors aren't shown.
          setSubmitted(false);
          setProblem(undefined);
          setOthers(values);
          setValues({ ...others, activeTab });
        }}
        className={styles.tabs}
      >
        <div className={styles.fields}>
          {values.activeTab === "custom" ? (
            <CustomFields {...fields} />
          ) : (
            <ProviderFields {...fields} offersMarket={hasMarket && !existing} />
          )}
          {!existing && <KeyHelp values={values} />}
          <KeyField {...fields} existing={existing} />
          {!isOfMarket(values) && (
            <OptionalFields key={values.activeTab} {...fields} isChanged={existing !== undefined} />
          )}
          {problem && <ProblemBar problem={problem} />}
        </div>
      </Tabs>
    </Dialog>
  );
}
