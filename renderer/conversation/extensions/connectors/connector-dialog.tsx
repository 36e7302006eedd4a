import { type ReactNode, useState } from "react";
import { CONNECTOR_TRANSPORTS, type McpConnector } from "../../../../shared/conversation/index.ts";
import {
  Dialog,
  Field,
  IconButton,
  PasswordField,
  SegmentedControl,
  TextArea,
  TextInput,
  toast,
} from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { useModels } from "../../models/index.ts";
import { AlertBar, reportErrorToast } from "../../notices/index.ts";
import { ConfigRows } from "./config-rows.tsx";
import { announceConnection } from "./connection-toast.ts";
import { showChanged } from "./connector-store.ts";
import styles from "./connectors.module.css";
import {
  buildConnectorInput,
  buildConnectorPatch,
  type ConnectorValues,
  initialValues,
  tokenIn,
  validateConnectorForm,
  withToken,
} from "./form-values.ts";
import { IconField } from "./icon-field.tsx";
import { t } from "./texts.ts";

const VERBATIM = { autoComplete: "off", spellCheck: false } as const;

interface FieldsProps {
  readonly values: ConnectorValues;
  readonly change: (change: Partial<ConnectorValues>) => void;
  readonly isLost: boolean;
}

function ProgramFields({ values, change, isLost }: FieldsProps) {
  return (
    <>
      <Field label={t.command()} hint={t.commandRisk()}>
        <TextInput
          {...VERBATIM}
          placeholder={t.commandHint()}
          value={values.command}
          onValueChange={(command) => change({ command })}
        />
      </Field>
      <Field label={t.args()}>
        <TextArea
          {...VERBATIM}
          rows={3}
          placeholder={t.argsHint()}
          className={styles.code}
          value={values.args}
          onValueChange={(args) => change({ args })}
        />
      </Field>
      <Values values={values} change={change} isLost={isLost} />
    </>
  );
}

function ServerFields({ values, change, isLost }: FieldsProps) {
  return (
    <>
      <Field label={t.url()}>
        <TextInput
          {...VERBATIM}
          type="url"
          placeholder="https://example.com/mcp"
          value={values.url}
          onValueChange={(url) => change({ url })}
        />
      </Field>
      <Values values={values} change={change} isLost={isLost} />
    </>
  );
}

function TokenField({ values: { headers }, change, isLost }: FieldsProps) {
  const token = tokenIn(headers);
  const isStored = token?.storedKey !== undefined;
  const secretsPersist = useModels((list) => list.keysPersist);
  return (
    <Field label={t.token()} hint={secretsPersist ? t.tokenHint() : t.unkeptTokenHint()}>
      <PasswordField
        {...VERBATIM}
        placeholder={!isStored ? t.tokenExample() : isLost ? t.lost() : t.kept()}
        value={token?.value ?? ""}
        onValueChange={(value) => change({ headers: withToken(headers, value) })}
      />
      {isStored && (
        <IconButton
          icon="close"
          size="sm"
          label={t.removeToken()}
          onClick={() => change({ headers: headers.filter((row) => row !== token) })}
        />
      )}
    </Field>
  );
}

/** The environment variables or headers. Of connectors that come with the program, nothing else can be changed. */
function Values({ values, change, isLost }: FieldsProps) {
  if (values.transport === "stdio") {
    const setEnv = (env: ConnectorValues["env"]) => change({ env });
    return <ConfigRows label={t.env()} hint={t.envHint()} rows={values.env} isLost={isLost} onChange={setEnv} />;
  }
  const token = tokenIn(values.headers);
  const others = values.headers.filter((row) => row !== token);
  return (
    <>
      <TokenField values={values} change={change} isLost={isLost} />
      <ConfigRows
        label={t.headers()}
        rows={others}
        isLost={isLost}
        onChange={(rows) => change({ headers: token ? [token, ...rows] : rows })}
      />
    </>
  );
}

function AllFields({ icon, ...fields }: FieldsProps & { readonly icon: ReactNode }) {
  const { values, change } = fields;
  return (
    <>
      <div className={styles.pair}>
        <Field label={t.name()}>
          <TextInput
            autoComplete="off"
            placeholder={t.nameHint()}
            value={values.name}
            onValueChange={(name) => change({ name })}
          />
        </Field>
        {icon}
      </div>
      <Field label={t.description()}>
        <TextInput
          autoComplete="off"
          placeholder={t.descriptionHint()}
          value={values.description}
          onValueChange={(description) => change({ description })}
        />
      </Field>
      <div className={styles.pair}>
        <Field label={t.transport()}>
          <SegmentedControl
            value={values.transport}
            items={CONNECTOR_TRANSPORTS.map((value) => ({
              value,
              label: value === "stdio" ? t.local() : t.remote(),
            }))}
            onChange={(transport) => change({ transport })}
          />
        </Field>
        <Field label={t.timeout()}>
          <TextInput
            inputMode="decimal"
            placeholder={t.timeoutHint()}
            value={values.timeout}
            onValueChange={(timeout) => change({ timeout })}
          />
        </Field>
      </div>
      {values.transport === "stdio" ? <ProgramFields {...fields} /> : <ServerFields {...fields} />}
    </>
  );
}

interface ConnectorDialogProps {
  /** The connector to change. Without it, a new one is created. */
  readonly existing?: McpConnector | undefined;
  readonly onClose: () => void;
}

export function ConnectorDialog({ existing, onClose }: ConnectorDialogProps) {
  const [initial] = useState(() => initialValues(existing));
  const [values, setValues] = useState(initial);
  const [icon, setIcon] = useState<File>();
  const [isSaving, setSaving] = useState(false);
  const secretsPersist = useModels((list) => list.keysPersist);
  const change = (changed: Partial<ConnectorValues>) => setValues((before) => ({ ...before, ...changed }));
  const fields = { values, change, isLost: existing?.credentialState === "missing" };

  async function saveConnector() {
    const problem = validateConnectorForm(values);
    if (problem) return void toast(problem, { tone: "error", title: t.invalid(), duration: 5000 });
    setSaving(true);
    const file = icon && { icon };
    try {
      const saved = await (existing
        ? callBackend("changeConnector", {
            params: { id: existing.id },
            body: { ...buildConnectorPatch(values, existing), ...file },
          })
        : callBackend("createConnector", { body: { ...buildConnectorInput(values), ...file } }));
      showChanged(saved);
      announceConnection(saved, t.savedNotConnected({ name: saved.name }));
      onClose();
    } catch (error) {
      reportErrorToast(error, { fallbackTitle: existing ? t.saveFailed() : t.createFailed() });
    } finally {
      setSaving(false);
    }
  }

  return (
    <Dialog
      title={existing ? t.editTitle() : t.addTitle()}
      width={600}
      busy={isSaving}
      submitLabel={existing ? t.save() : t.submit()}
      onSubmit={saveConnector}
      isChanged={values !== initial || icon !== undefined}
      onClose={onClose}
    >
      <div className={styles.fields}>
        {existing?.type === "system" ? (
          <Values {...fields} />
        ) : (
          <AllFields
            {...fields}
            icon={<IconField iconUrl={existing?.iconUrl ?? ""} name={values.name} onChange={setIcon} />}
          />
        )}
        {!secretsPersist && <AlertBar mode="warning">{t.secretsDontPersist()}</AlertBar>}
      </div>
    </Dialog>
  );
}
