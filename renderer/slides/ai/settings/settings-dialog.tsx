import { useEffect, useState } from "react";
import { PROVIDER_IDS, PROVIDER_NAMES, type ProviderId, providerDefaults } from "../../../../ai-core/index.ts";
import {
  type AiProviderConfig,
  type AiSettings,
  CREDENTIAL_SENTINEL_PREFIX,
  type SlidesResult,
} from "../../../../pptx-runtime/contract/index.ts";
import { errorCode, errorMessage } from "../../../../shared/index.ts";
import { Button, Dialog, Field, PasswordField, Select, Switch, showDialog, TextInput } from "../../../ui-kit/index.ts";
import { api, reportFailure, runtime } from "../../editor/index.ts";
import styles from "../panel/panel.module.css";
import { useAi } from "../store.ts";
import { isSameModel, lookForOwnModel, tryStoredModel } from "./own-model.ts";
import { defaultSettings, saveSettings } from "./settings.ts";
import { t } from "./texts.ts";

const SIGN_IN_POLL_MS = 2000;

const EXPLAINED: Readonly<Record<string, () => string>> = {
  AI_CREDENTIAL_ENCRYPTION_UNAVAILABLE: t.noKeyStore,
  AI_SETTINGS_CONFLICT: t.conflict,
};

/**
 * The provider that is offered first if Brellow can't be reached. Most people who use this dialog can get a key there
 * at once.
 */
const FIRST_CHOICE: ProviderId = "deepseek";

export async function openSettings(): Promise<void> {
  const [stored, tool] = await Promise.all([
    api.getAiSettings().catch(() => undefined),
    api.brwStatus().catch(() => ({ available: false })),
  ]);
  await showDialog((close) => <SettingsDialog stored={stored} hasBrellow={tool.available} close={close} />);
  await lookForOwnModel().catch(reportFailure);
}

function isUsableAddress(address = ""): boolean {
  const url = URL.parse(address);
  return url?.protocol === "https:" && !url.username && !url.password;
}

interface SettingsDialogProps {
  readonly stored: AiSettings | undefined;
  readonly hasBrellow: boolean;
  readonly close: () => void;
}

function SettingsDialog({ stored, hasBrellow, close }: SettingsDialogProps) {
  const [shown] = useState(stored ?? defaultSettings);
  const isOffered = (id: ProviderId) => id !== "brellow" || hasBrellow || shown.providers.brellow.apiKey !== "";
  const [settings, setSettings] = useState(isOffered(shown.provider) ? shown : { ...shown, provider: FIRST_CHOICE });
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
    if (provider !== "brellow" && !config.apiKey && !runtime.hasConversation) return setError(t.needsKey());
    setSaving(true);
    try {
      await saveSettings(shown, settings);
      // A run in progress goes on, and shows by itself whether the model answers.
      const isUntried = config.apiKey && !isSameModel(shown, settings) && !useAi.getState().busy;
      const error = isUntried ? await tryStoredModel() : undefined;
      if (error === undefined) return close();
      setError(t.notAnswering({ error }));
    } catch (failure) {
      setError(EXPLAINED[errorCode(failure) ?? ""]?.() ?? t.failed({ error: errorMessage(failure) }));
    }
    setSaving(false);
  }

  return (
    <Dialog title={t.title()} submitLabel={t.save()} busy={isSaving} onSubmit={save} onClose={close}>
      <Field label={t.provider()}>
        <Select
          value={provider}
          options={PROVIDER_IDS.filter(isOffered).map((value) => ({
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

/**
 * The field for a key. A stored key never reaches the page, which only has a placeholder for it. That is sent back,
 * unless the person types another key or removes the old one.
 */
function KeyField({ value, onChange }: { readonly value: string; readonly onChange: (key: string) => void }) {
  const isStored = value.startsWith(CREDENTIAL_SENTINEL_PREFIX);
  const [kept, setKept] = useState(isStored ? value : "");
  function remove() {
    setKept("");
    onChange("");
  }
  return (
    <Field label={t.key()} hint={runtime.hasConversation ? t.keyOrConversation() : t.keyHint()}>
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

/** The account. People sign in in the browser, so only the account's status shows whether they have. */
function Account() {
  const [status, setStatus] = useState<SlidesResult<"aiBrwStatus">>({ loggedIn: false });
  const [signIn, setSignIn] = useState<"idle" | "started" | "unavailable">("idle");
  const isWaiting = signIn === "started" && !status.loggedIn;
  useEffect(() => {
    const look = () => void api.aiBrwStatus(true).then(setStatus, () => {});
    look();
    const timer = isWaiting ? setInterval(look, SIGN_IN_POLL_MS) : undefined;
    return () => clearInterval(timer);
  }, [isWaiting]);
  const start = () =>
    api.aiBrwLogin().then(
      () => setSignIn("started"),
      () => setSignIn("unavailable"),
    );
  return (
    <Field label={t.account()} error={signIn === "unavailable" ? t.noSignIn() : undefined}>
      <span role="status" className={styles.grow}>
        {status.loggedIn ? t.signedIn({ email: status.email ?? "" }) : isWaiting ? t.waiting() : t.signedOut()}
      </span>
      {!status.loggedIn && <Button onClick={start}>{t.signIn()}</Button>}
    </Field>
  );
}
