/** How messages from outside channels and automatic sources are presented in a thread. */

/** CSS colours for each part. An empty one leaves its part unstyled. */
interface ConnectorTheme {
  readonly avatar?: { readonly background: string; readonly ring: string };
  readonly label?: { readonly color: string };
  readonly labelLink?: { readonly color: string; readonly hoverColor: string };
  readonly bubble?: { readonly background: string; readonly border: string };
}

interface ConnectorDefinition {
  readonly id: string;
  readonly displayName: string;
  /** The name of an icon, or the path of a picture that is served with the page. */
  readonly icon: string;
  readonly color: { readonly primary: string; readonly secondary: string };
  readonly description: string;
  readonly theme?: ConnectorTheme;
}

const HUES = {
  slate: "#334155",
  purple: "#7E22CE",
  emerald: "#047857",
  blue: "#1D4ED8",
  green: "#15803D",
  red: "#B91C1C",
  indigo: "#4338CA",
  violet: "#6D28D9",
};

function linkOnly(hue: string): ConnectorTheme {
  return { labelLink: { color: hue, hoverColor: `color-mix(in srgb, ${hue} 70%, black)` } };
}

function themed(hue: string): ConnectorTheme {
  const tint = (percent: number) => `color-mix(in srgb, ${hue} ${percent}%, transparent)`;
  return {
    ...linkOnly(hue),
    avatar: { background: tint(12), ring: tint(24) },
    label: { color: hue },
    bubble: { background: tint(6), border: tint(24) },
  };
}

export const CONNECTOR_DEFINITIONS: readonly ConnectorDefinition[] = [
  {
    id: "github-review",
    displayName: "GitHub Review",
    icon: "github",
    color: { primary: "#2563EB", secondary: "#EFF6FF" },
    description: "GitHub PR review 邮件通知",
    theme: themed(HUES.slate),
  },
  {
    id: "github-ci",
    displayName: "GitHub CI/CD",
    icon: "github",
    color: { primary: "#2563EB", secondary: "#EFF6FF" },
    description: "GitHub CI/CD 状态通知",
    theme: themed(HUES.slate),
  },
  {
    id: "vote-result",
    displayName: "投票结果",
    icon: "ballot",
    color: { primary: "#7C3AED", secondary: "#F5F3FF" },
    description: "投票系统自动汇总结果",
    theme: linkOnly(HUES.purple),
  },
  {
    id: "multi-mention-result",
    displayName: "共识总结结果",
    icon: "users",
    color: { primary: "#059669", secondary: "#ECFDF5" },
    description: "多猫 @mention 聚合结果",
    theme: linkOnly(HUES.emerald),
  },
  {
    id: "feishu",
    displayName: "飞书",
    icon: "/images/connectors/feishu.png",
    color: { primary: "#3370FF", secondary: "#E8F0FE" },
    description: "飞书机器人",
    theme: themed(HUES.blue),
  },
  {
    id: "dingtalk",
    displayName: "钉钉",
    icon: "/images/connectors/dingtalk.png",
    color: { primary: "#3296FA", secondary: "#E8F4FE" },
    description: "钉钉企业内部应用",
    theme: themed(HUES.blue),
  },
  {
    id: "weixin",
    displayName: "微信",
    icon: "/images/connectors/weixin.png",
    color: { primary: "#07C160", secondary: "#E8F8EE" },
    description: "微信个人号 iLink Bot",
    theme: themed(HUES.green),
  },
  {
    id: "fenlo",
    displayName: "Fenlo",
    icon: "/images/connectors/fenlo.png",
    color: { primary: "#CF0A2C", secondary: "#FEE8EB" },
    description: "NorvaneFenlo智慧助手 A2A",
    theme: themed(HUES.red),
  },
  {
    id: "wecom-bot",
    displayName: "企业微信",
    icon: "/images/connectors/wecom-bot.png",
    color: { primary: "#4F46E5", secondary: "#EEF2FF" },
    description: "企业微信智能机器人 (WebSocket)",
    theme: themed(HUES.indigo),
  },
  {
    id: "wecom-agent",
    displayName: "企微自建应用",
    icon: "/images/connectors/wecom-agent.png",
    color: { primary: "#7C3AED", secondary: "#F5F3FF" },
    description: "企业微信自建应用 (HTTP 回调)",
    theme: themed(HUES.violet),
  },
  {
    id: "system-command",
    displayName: "Lumaro",
    icon: "settings",
    color: { primary: "#6B7280", secondary: "#F9FAFB" },
    description: "系统命令响应",
  },
];

export const connectorMap: ReadonlyMap<string, ConnectorDefinition> = new Map(
  CONNECTOR_DEFINITIONS.map((definition) => [definition.id, definition]),
);

export function getConnectorDefinition(id: string): ConnectorDefinition | undefined {
  return connectorMap.get(id);
}
