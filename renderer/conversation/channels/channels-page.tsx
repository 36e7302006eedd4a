import { useEffect } from "react";
import { getConnectorDefinition } from "../../../shared/conversation/index.ts";
import { Button, confirm, EmptyState, Tag } from "../../ui-kit/index.ts";
import { ConnectorIcon } from "../extensions/index.ts";
import { Card, CardGrid, ListScreen, NotLoaded } from "../screen-kit/index.ts";
import { leaveChannel } from "./actions.ts";
import { showChannel } from "./channel-dialogs.tsx";
import { loadChannels, useChannels, useChannelWork } from "./channel-list.ts";
import { type ChannelPlatform, WECOM_SCAN } from "./platform.ts";
import { t } from "./texts.ts";

const COLORS = { connected: "green", connecting: "blue", failed: "red", disconnected: "default" } as const;
const STATES = { connected: t.connected, connecting: t.connecting, failed: t.failed, disconnected: t.notConnected };

function ChannelCard({ platform }: { readonly platform: ChannelPlatform }) {
  const { id, name, fields, configured, wecom } = platform;
  const disconnecting = useChannelWork((work) => work.disconnecting);
  const phase = wecom?.connection.phase ?? (configured ? "connected" : "disconnected");
  const isOn = phase !== "disconnected";
  const definition = getConnectorDefinition(wecom ? "wecom-bot" : id);
  const hint = fields.length > 0 ? t.fieldsHint({ fields: fields.map(({ label }) => label).join("、") }) : t.scanHint();

  async function disconnect() {
    const question = { title: t.disconnectTitle({ name }), message: t.disconnectText(), confirmLabel: t.disconnect() };
    if (await confirm({ ...question, danger: true })) await leaveChannel(id);
  }
  return (
    <Card
      picture={<ConnectorIcon iconUrl={definition?.icon ?? ""} name={name} />}
      name={name}
      badges={<Tag color={COLORS[phase]}>{STATES[phase]()}</Tag>}
      text={phase === "connected" ? t.connectedHint({ name }) : hint}
      actions={
        <>
          {(!isOn || wecom || fields.length > 0) && (
            <Button variant="ghost" onClick={() => showChannel(platform)}>
              {isOn ? t.configure() : t.connect()}
            </Button>
          )}
          {/* WeCom has its own button for disconnecting, beside the kind of its connection. */}
          {isOn && id !== WECOM_SCAN && (
            <Button
              variant="ghost"
              loading={disconnecting === id}
              disabled={disconnecting !== undefined && disconnecting !== id}
              onClick={disconnect}
            >
              {t.disconnect()}
            </Button>
          )}
        </>
      }
    />
  );
}

function ConnectorConfigTab() {
  const { platforms, status } = useChannels();
  useEffect(() => void loadChannels(), []);
  if (status !== "ready") return <NotLoaded status={status} failure={t.listFailed()} load={loadChannels} />;
  if (platforms.length === 0) return <EmptyState icon="chat" title={t.none()} description={t.noneText()} />;
  return (
    <CardGrid label={t.title()}>
      {platforms.map((platform) => (
        <ChannelCard key={platform.id} platform={platform} />
      ))}
    </CardGrid>
  );
}

export function ChannelsPage() {
  return (
    <ListScreen title={t.title()} description={t.description()} isWide>
      <ConnectorConfigTab />
    </ListScreen>
  );
}
