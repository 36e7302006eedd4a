/** Keys for search engines. With any one of them, agents can search the web. */
import { useEffect, useState } from "react";
import { SEARCH_ENGINES, type SearchEngineId } from "../../../shared/conversation/index.ts";
import { Button, Dialog, Field, PasswordField, Spinner, showDialog, toast } from "../../ui-kit/index.ts";
import { callBackend, createCatalogue } from "../backend-access/index.ts";
import { NotLoaded } from "../screen-kit/index.ts";
import { reportUnsaved } from "./setting.ts";
import styles from "./settings.module.css";
import { SettingsSection } from "./settings-section.tsx";
import { t } from "./texts.ts";

const ENGINES: Readonly<Record<SearchEngineId, { readonly name: () => string; readonly keyPage: string }>> = {
  bocha: { name: t.bocha, keyPage: "https://open.bochaai.com" },
  zhipu: { name: t.zhipu, keyPage: "https://open.bigmodel.cn/usercenter/apikeys" },
  tavily: { name: () => "Tavily", keyPage: "https://app.tavily.com" },
  brave: { name: () => "Brave Search", keyPage: "https://api-dashboard.search.brave.com" },
};

const { useCatalogue, show, load } = createCatalogue(() => callBackend("searchEngines"), {
  configured: [],
  keysPersist: true,
});

export function SearchEngineKeysPanel() {
  const { status, configured } = useCatalogue();
  useEffect(() => void load(), []);
  if (status === "loading")
    return (
      <div className={styles.waiting}>
        <Spinner />
      </div>
    );
  if (status === "failed") return <NotLoaded status={status} failure={t.enginesNotLoaded()} load={load} />;
  return (
    <>
      <SettingsSection title={t.webSearch()} description={t.webSearchText()} />
      {SEARCH_ENGINES.map((id) => {
        const isConfigured = configured.includes(id);
        const edit = () => showDialog((close) => <KeyDialog id={id} isConfigured={isConfigured} close={close} />);
        return (
          <SettingsSection
            key={id}
            title={ENGINES[id].name()}
            description={isConfigured ? t.keySet() : t.keyMissing()}
            action={<Button onClick={edit}>{isConfigured ? t.changeKey() : t.addKey()}</Button>}
          />
        );
      })}
    </>
  );
}

interface KeyDialogProps {
  readonly id: SearchEngineId;
  readonly isConfigured: boolean;
  readonly close: () => void;
}

function KeyDialog({ id, isConfigured, close }: KeyDialogProps) {
  const [value, setValue] = useState("");
  const [saving, setSaving] = useState(false);
  const { keysPersist } = useCatalogue();
  const { name, keyPage } = ENGINES[id];
  async function save(next: string) {
    setSaving(true);
    try {
      show(await callBackend("saveSearchKey", { body: { engineId: id, value: next } }));
      toast(next ? t.searchReady() : t.keyRemoved(), { tone: "success", duration: 3000 });
      close();
    } catch (error) {
      reportUnsaved(error);
      setSaving(false);
    }
  }
  return (
    <Dialog
      title={t.keyOf({ name: name() })}
      onClose={close}
      onSubmit={() => save(value.trim())}
      submitLabel={t.save()}
      submitDisabled={!value.trim()}
      busy={saving}
      footer={
        isConfigured && (
          <Button disabled={saving} onClick={() => save("")}>
            {t.removeKey()}
          </Button>
        )
      }
    >
      <Field label={t.key()} hint={keysPersist ? t.keyStays() : t.passwordForgotten()}>
        <PasswordField autoComplete="off" value={value} onValueChange={setValue} />
      </Field>
      <a href={keyPage} target="_blank" rel="noopener noreferrer">
        {t.openKeyPage({ name: name() })}
      </a>
    </Dialog>
  );
}
