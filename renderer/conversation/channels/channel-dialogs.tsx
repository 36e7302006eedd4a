/** The dialogs for connecting a platform, by scanning a code or by entering its keys. */
import { useState } from "react";
import {
  Button,
  Dialog,
  Field,
  PasswordField,
  SegmentedControl,
  showDialog,
  TextInput,
  toast,
} from "../../ui-kit/index.ts";
import { type ChannelValues, saveChannel, testChannel } from "./actions.ts";
import { loadChannels, useChannelWork } from "./channel-list.ts";
import styles from "./channels.module.css";
import { type ChannelField, type ChannelPlatform, WECOM_SCAN } from "./platform.ts";
import { QrGenerator } from "./qr-code.tsx";
import { t } from "./texts.ts";
import { WecomBotCard, WecomQrCard } from "./wecom-card.tsx";
import { useWecomChannel } from "./wecom-channel.ts";

const WEIXIN = "weixin";

interface DialogProps {
  readonly platform: ChannelPlatform;
  readonly onClose: () => void;
}

function titleOf({ name }: ChannelPlatform, isConnected: boolean): string {
  return isConnected ? name : t.connectTitle({ name });
}

function Guide({ platform: { steps, docsUrl } }: Pick<DialogProps, "platform">) {
  const link = (url: string, label: string) => (
    <a href={url} target="_blank" rel="noopener noreferrer">
      {label}
    </a>
  );
  return (
    <>
      {steps.length > 0 && (
        <ol className={styles.steps}>
          {steps.map(({ text, url }) => (
            <li key={text}>
              {text} {url && link(url, t.openStep())}
            </li>
          ))}
        </ol>
      )}
      {docsUrl && <p className={styles.docs}>{link(docsUrl, t.docs())}</p>}
    </>
  );
}

function WecomDialog({ platform, onClose }: DialogProps) {
  const channel = useWecomChannel();
  const [way, setWay] = useState<"qr" | "manual">("qr");
  const mode = channel.activeMode ?? way;
  return (
    <Dialog title={titleOf(platform, channel.activeMode !== undefined)} width={520} onClose={onClose}>
      <div className={styles.fields}>
        {!channel.activeMode && (
          <SegmentedControl
            label={t.mode()}
            value={way}
            onChange={setWay}
            items={[
              { value: "qr", label: t.qr() },
              { value: "manual", label: t.manual() },
            ]}
          />
        )}
        {mode === "qr" ? <WecomQrCard channel={channel} /> : <WecomBotCard channel={channel} />}
        <Guide platform={platform} />
      </div>
    </Dialog>
  );
}

function WeixinDialog({ platform, onClose }: DialogProps) {
  async function onAuthorized() {
    toast(t.weixinConnected(), { tone: "success", duration: 3000 });
    onClose();
    await loadChannels();
  }
  return (
    <Dialog title={titleOf(platform, platform.configured)} description={t.weixinHint()} onClose={onClose}>
      <div className={styles.fields}>
        <QrGenerator platformId={platform.id} onAuthorized={onAuthorized} />
        <Guide platform={platform} />
      </div>
    </Dialog>
  );
}

/** The initial value of a field. Secrets begin empty, because the backend never sends them in clear text. */
function valueAtFirst({ sensitive, currentValue }: ChannelField): string {
  return sensitive ? "" : (currentValue ?? "");
}

const isKept = ({ sensitive, currentValue }: ChannelField) => sensitive && Boolean(currentValue);

function FieldsDialog({ platform, onClose }: DialogProps) {
  const { fields } = platform;
  const [initial] = useState<ChannelValues>(() =>
    Object.fromEntries(fields.map((field) => [field.envName, valueAtFirst(field)])),
  );
  const [values, setValues] = useState(initial);
  const [problem, setProblem] = useState("");
  const [isSaving, setSaving] = useState(false);
  const isTesting = useChannelWork((work) => work.isTesting);
  async function test() {
    const filled = filledIn();
    if (filled) await testChannel(platform, filled);
  }
  const typedIn = ({ envName }: ChannelField) => values[envName]?.trim() ?? "";

  /**
   * The values to store, without secrets that stay the same. Returns undefined when all fields are empty: only the
   * platform knows which of them it requires, but it surely requires some.
   */
  function filledIn(): ChannelValues | undefined {
    const changed = fields.filter((field) => typedIn(field) || !isKept(field));
    const isEmpty = changed.length === fields.length && !fields.some(typedIn);
    setProblem((isEmpty && fields[0]?.envName) || "");
    return isEmpty ? undefined : Object.fromEntries(changed.map((field) => [field.envName, typedIn(field)]));
  }
  async function save() {
    const filled = filledIn();
    if (!filled) return;
    setSaving(true);
    const isSaved = await saveChannel(platform.id, filled);
    setSaving(false);
    if (isSaved) onClose();
  }
  return (
    <Dialog
      title={titleOf(platform, platform.configured)}
      width={520}
      submitLabel={t.save()}
      busy={isSaving}
      onSubmit={save}
      isChanged={values !== initial}
      onClose={onClose}
      footer={
        <Button loading={isTesting} className={styles.test} onClick={test}>
          {t.test()}
        </Button>
      }
    >
      <div className={styles.fields}>
        <Guide platform={platform} />
        {fields.map((field) => {
          const { envName, label, sensitive } = field;
          const input = {
            spellCheck: false,
            value: values[envName] ?? "",
            onValueChange: (value: string) => {
              setValues({ ...values, [envName]: value });
              setProblem("");
            },
          };
          return (
            <Field key={envName} label={label} error={problem === envName ? t.required() : undefined}>
              {sensitive ? (
                <PasswordField autoComplete="new-password" placeholder={isKept(field) ? t.kept() : ""} {...input} />
              ) : (
                <TextInput autoComplete="off" {...input} />
              )}
            </Field>
          );
        })}
      </div>
    </Dialog>
  );
}

export function showChannel(platform: ChannelPlatform): void {
  const Content = { [WECOM_SCAN]: WecomDialog, [WEIXIN]: WeixinDialog }[platform.id] ?? FieldsDialog;
  void showDialog((close) => <Content platform={platform} onClose={close} />);
}
