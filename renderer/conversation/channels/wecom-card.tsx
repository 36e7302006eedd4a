import { useState } from "react";
import { Button, Field, Icon, type IconName, PasswordField, Spinner, TextInput } from "../../ui-kit/index.ts";
import styles from "./channels.module.css";
import { WECOM_SCAN, type WecomPhase } from "./platform.ts";
import { QrGenerator } from "./qr-code.tsx";
import { t } from "./texts.ts";
import type { WecomChannel } from "./wecom-channel.ts";

interface ChannelProps {
  readonly channel: WecomChannel;
}

type ShownPhase = Exclude<WecomPhase, "disconnected">;
const ICONS: Record<ShownPhase, IconName> = { connected: "success", connecting: "wait", failed: "error" };
const LABELS = {
  qr: { connected: t.wecomConnected, connecting: t.wecomConnecting, failed: t.wecomFailed },
  manual: { connected: t.botConnected, connecting: t.botConnecting, failed: t.botFailed },
};

/** Shows the state of the connection, and lets the person check it again. */
function ChannelStatusHint({ channel: { statusHint, action, phase, checkAgain } }: ChannelProps) {
  const isWaiting = action === "checking" || phase === "connecting";
  const text = statusHint || (isWaiting ? t.isConnecting() : "");
  if (!text) return null;
  return (
    <div role="status" className={styles.hint}>
      {action === "checking" && <Spinner decorative size={14} />}
      {text}
      {action !== "checking" && (
        <Button variant="link" disabled={action !== "none"} onClick={checkAgain}>
          {t.checkAgain()}
        </Button>
      )}
    </div>
  );
}

/** The card of a connection, whether it was made by scanning a code or by hand. */
function ConnectedCard({ channel, mode }: ChannelProps & { readonly mode: "qr" | "manual" }) {
  // After the person has agreed, the backend may need a moment to learn of it.
  const phase = channel.phase === "disconnected" ? "connecting" : channel.phase;
  const isDisconnecting = channel.action === "disconnecting";
  return (
    <section className={styles.connected} data-phase={phase}>
      <Icon name={ICONS[phase]} size={20} />
      <div className={styles.state}>
        <strong>{LABELS[mode][phase]()}</strong>
        {channel.botId && <span>{channel.botId}</span>}
        <ChannelStatusHint channel={channel} />
      </div>
      <Button
        loading={isDisconnecting}
        disabled={channel.action !== "none" && !isDisconnecting}
        onClick={channel.disconnect}
      >
        {t.unbind()}
      </Button>
    </section>
  );
}

export function WecomQrCard({ channel }: ChannelProps) {
  if (channel.activeMode === "qr") return <ConnectedCard channel={channel} mode="qr" />;
  return (
    <ol className={styles.steps}>
      <li>
        {t.stepCode()}
        <QrGenerator platformId={WECOM_SCAN} label={t.wecomCode()} onAuthorized={channel.onAuthorized} />
      </li>
      <li>{t.stepScan()}</li>
      <li>{t.stepDone()}</li>
    </ol>
  );
}

/** The card for a bot that the company's administrators have created. */
export function WecomBotCard({ channel }: ChannelProps) {
  const [botId, setBotId] = useState("");
  const [secret, setSecret] = useState("");
  if (channel.activeMode === "manual") return <ConnectedCard channel={channel} mode="manual" />;
  return (
    <div className={styles.fields}>
      <p>{t.botHint()}</p>
      <Field label={t.botId()}>
        <TextInput autoComplete="off" spellCheck={false} value={botId} onValueChange={setBotId} />
      </Field>
      <Field label={t.secret()}>
        <PasswordField autoComplete="new-password" value={secret} onValueChange={setSecret} />
      </Field>
      <Button
        variant="primary"
        className={styles.end}
        disabled={!botId.trim() || !secret.trim()}
        loading={channel.action === "connecting"}
        onClick={async () => (await channel.connectBot(botId.trim(), secret.trim())) && setSecret("")}
      >
        {t.connect()}
      </Button>
    </div>
  );
}
