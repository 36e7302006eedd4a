import { type KeyboardEvent, useCallback, useEffect, useState } from "react";
import { PROXY_MODES, type ProxyConfig } from "../../../shared/conversation/index.ts";
import { Button, Checkbox, Field, PasswordField, RadioGroup, TextInput, toast } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";
import { AlertBar, reportErrorToast } from "../notices/index.ts";
import { NotLoaded } from "../screen-kit/index.ts";
import {
  type FormProblem,
  type ProxyForm,
  saveProxyConfig,
  storedPasswordFor,
  validateProxyForm,
} from "./proxy-form.ts";
import styles from "./settings.module.css";
import { SettingsSection } from "./settings-section.tsx";
import { t } from "./texts.ts";

const VERBATIM = { autoComplete: "off", spellCheck: false } as const;

export function ProxySettings() {
  const [saved, setSaved] = useState<ProxyConfig | "failed">();
  const load = useCallback(async () => {
    setSaved(undefined);
    setSaved(await callBackend("proxyConfig").catch(() => "failed" as const));
  }, []);
  useEffect(() => void load(), [load]);
  if (!saved || saved === "failed")
    return <NotLoaded status={saved ?? "loading"} failure={t.proxyNotLoaded()} load={load} />;
  return <ProxyFormFields saved={saved} onSaved={setSaved} />;
}

interface ProxyFormFieldsProps {
  readonly saved: ProxyConfig;
  readonly onSaved: (config: ProxyConfig) => void;
}

function ProxyFormFields({ saved, onSaved }: ProxyFormFieldsProps) {
  const [form, setForm] = useState<ProxyForm>({ ...saved, password: "" });
  const [problem, setProblem] = useState<FormProblem>();
  const [failure, setFailure] = useState("");
  const [isSaving, setSaving] = useState(false);
  const { canReuseStoredPassword, proxyTargetChanged } = storedPasswordFor(form, saved);

  function change(part: Partial<ProxyForm>) {
    setForm({ ...form, ...part });
    setProblem(undefined);
    setFailure("");
  }
  async function save() {
    const found = validateProxyForm(form, { canReuseStoredPassword, proxyTargetChanged });
    setProblem(found);
    if (found || isSaving) return;
    setSaving(true);
    const result = await saveProxyConfig(form);
    setSaving(false);
    if (typeof result === "string") return setFailure(result);
    setForm({ ...result, password: "" });
    onSaved(result);
    announce();
  }
  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== "Enter" || event.nativeEvent.isComposing || !(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    void save();
  }
  const textField = (field: "hostname" | "port" | "exceptions" | "username", placeholder = "") => (
    <TextInput
      {...VERBATIM}
      placeholder={placeholder}
      value={form[field]}
      onValueChange={(value) => change({ [field]: value })}
    />
  );
  const errorOf = (field: keyof ProxyForm) => (problem?.field === field ? problem.text : undefined);

  return (
    <SettingsSection title={t.proxy()} description={t.proxyText()}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: Enter in a field saves, as it does in a form */}
      <div className={styles.form} onKeyDown={onKeyDown}>
        <RadioGroup
          label={t.proxy()}
          direction="row"
          value={form.mode}
          options={PROXY_MODES.map((value) => ({ value, label: t[`${value}Proxy`]() }))}
          onChange={(mode) => change({ mode })}
        />
        {form.mode === "system" && <p className={styles.note}>{describeSystemProxy(saved)}</p>}
        {form.mode === "custom" && (
          <>
            <div className={styles.address}>
              <Field label={t.hostname()} error={errorOf("hostname")}>
                {textField("hostname", "proxy.example.com")}
              </Field>
              <Field label={t.port()} error={errorOf("port")}>
                {textField("port", "8080")}
              </Field>
            </div>
            <Field label={t.exceptions()} hint={t.exceptionsHint()}>
              {textField("exceptions")}
            </Field>
          </>
        )}
        {(form.mode === "custom" || (form.mode === "system" && (saved.system.address || form.authEnabled))) && (
          <Checkbox
            label={t.authEnabled()}
            checked={form.authEnabled}
            onChange={(authEnabled) => change({ authEnabled })}
          />
        )}
        {form.mode !== "none" && form.authEnabled && (
          <div className={styles.pair}>
            <Field label={t.username()} error={errorOf("username")}>
              {textField("username")}
            </Field>
            <Field
              label={t.password()}
              error={errorOf("password")}
              hint={saved.passwordPersists ? undefined : t.passwordForgotten()}
            >
              <PasswordField
                autoComplete="new-password"
                placeholder={canReuseStoredPassword && !proxyTargetChanged ? t.passwordKept() : ""}
                value={form.password}
                onValueChange={(password) => change({ password })}
              />
            </Field>
          </div>
        )}
        {failure && <AlertBar mode="error">{failure}</AlertBar>}
        <div className={styles.end}>
          <Button variant="primary" loading={isSaving} onClick={save}>
            {t.save()}
          </Button>
        </div>
      </div>
    </SettingsSection>
  );
}

function describeSystemProxy({ system: { address, isScripted } }: ProxyConfig): string {
  if (address) return t.systemProxyIs({ address });
  return isScripted ? t.systemProxyScripted() : t.systemProxyNone();
}

/** Says that a restart is needed, because the browser reads its own proxy setting only at its start. */
function announce(): void {
  if (!isDesktopApp()) return void toast(t.proxySaved(), { tone: "success", duration: 3000 });
  const restart = () => invokeDesktopChannel("window.restart").catch(reportErrorToast);
  toast(t.proxySavedForModels(), {
    tone: "success",
    title: t.proxySaved(),
    action: { label: t.restart(), run: () => void restart() },
  });
}
