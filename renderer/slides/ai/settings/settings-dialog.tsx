import { useState } from "react";
import { PROVIDER_IDS, PROVIDER_NAMES, providerDefaults } from "../../../../ai-core/index.ts";
import {
  type AiProviderConfig,
  type AiSettings,
  CREDENTIAL_SENTINEL_PREFIX,
} from "../../../../pptx-runtime/contract/index.ts";
import { errorCode, errorMessage } from "../../../../shared/index.ts";
import { Button, Dialog, Field, PasswordField, Select, Switch, showDialog, TextInput } from "../../../ui-kit/index.ts";
import { api } from "../../editor/index.ts";
import styles from "../panel/panel.module.css";
import { Account } from "./account.tsx";
import { t } from "./messages.ts";
import { defaultSettings, saveSettings } from "./settings.ts";

const EXPLAINED: Readonly<Record<string, () => string>> = {
  AI_CREDENTIAL_ENCRYPTION_UNAVAILABLE: t.noKeyStore,
  AI_SETTINGS_CONFLICT: t.conflict,
};

export async function openSettings(): Promise<void> {
  const stored = await api.getAiSettings().catch(() => undefined);
  await showDialog((close) => <SettingsDialog stored={stored} close={close} />);
}

function isUsableAddress(address = ""): boolean {
  const url = URL.parse(address);
  return url?.protocol === "https:" && !url.username && !url.password;
}

function SettingsDialog({ stored, close }: { readonly stored: AiSettings | undefined; readonly close: () => void }) {
  const [shown] = useState(stored ?? defaultSettings);
  const [settings, setSettings] = useState(shown);
  const [error, setError] = useState(stored ? "" : t.unreadable());
  const [isSaving, setSaving] = useState(false);
  const { provider, providers } = settings;
  const config = providers[provider];
  const change = (changes: Partial<AiProviderConfig>) =>
    setSettings({ ...settings, providers: { ...providers, [provider]: { ...config, ...changes } } });

  async function save() {
    const { baseUrl } = providers.custom;
    if ((baseUrl || provider === "custom") && !isUsableAddress(baseUrl)) return setError(t.badAddress());
    if (provider === "custom" && !config.model.trim()) return setError(t.noModel());
    setSaving(true);
    try {
      await saveSettings(shown, settings);
      close();
    } catch (failure) {
      setError(EXPLAINED[errorCode(failure) ?? ""]?.() ?? t.failed({ error: errorMessage(failure) }));
      setSaving(false);
    }
  }

  return (
    <Dialog title={t.title()} submitLabel={t.save()} busy={isSaving} onSubmit={save} onClose={close}>
      <Field label={t.provider()}>
        <Select
          value={provider}
          options={PROVIDER_IDS.map((value) => ({
            value,
            label: value === "custom" ? t.custom() : PROVIDER_NAMES[value],
          }))}
          onChange={(chosen) => setSettings({ ...settings, provider: chosen })}
        />
      </Field>
      {provider === "custom" && (
        <Field label={t.address()}>
          <TextInput
            value={config.baseUrl ?? ""}
            placeholder="https://api.example.com/v1"
            spellCheck={false}
            onValueChange={(baseUrl) => change({ baseUrl: baseUrl.trim() })}
          />
        </Field>
      )}
      <Field label={t.model()}>
        <TextInput
          value={config.model}
          placeholder={providerDefaults(provider).model}
          maxLength={256}
          spellCheck={false}
          onValueChange={(model) => change({ model })}
        />
      </Field>
      {provider !== "brellow" && (
        <KeyField key={provider} value={config.apiKey} onChange={(apiKey) => change({ apiKey })} />
      )}
      <Account />
      <Switch
        label={t.tools()}
        checked={settings.brwToolsEnabled !== false}
        onChange={(brwToolsEnabled) => setSettings({ ...settings, brwToolsEnabled })}
      />
      {error && (
        <div role="alert" className={styles.errorText}>
          {error}
        </div>
      )}
    </Dialog>
  );
}

/** A stored key never reaches the page. What stands for it is sent back, unless another is typed or it is removed. */
function KeyField({ value, onChange }: { readonly value: string; readonly onChange: (key: string) => void }) {
  const isStored = value.startsWith(CREDENTIAL_SENTINEL_PREFIX);
  const [kept, setKept] = useState(isStored ? value : "");
  function remove() {
    setKept("");
    onChange("");
  }
  return (
    <Field label={t.key()} hint={t.keyHint()}>
      <PasswordField
        value={isStored ? "" : value}
        placeholder={isStored ? t.keySaved({ ending: value.slice(-4) }) : undefined}
        autoComplete="off"
        onValueChange={(typed) => onChange(typed || kept)}
      />
      {isStored && <Button onClick={remove}>{t.removeKey()}</Button>}
    </Field>
  );
}
