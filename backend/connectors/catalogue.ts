/**
 * Services that the person can connect by selecting them. The versions of their programs are fixed, so that each start
 * runs the same one.
 */
import type { CatalogueEntry, ConfigItem, McpConnectorInput } from "../../shared/conversation/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { allConnectors } from "./records.ts";

/** A secret that the person enters, in place of `{value}`. */
type Secret = { readonly key: string; readonly value: string };

interface Service extends Omit<CatalogueEntry, "transport" | "iconUrl" | "installedConnectorId"> {
  readonly server:
    | { readonly command: string; readonly args: readonly string[]; readonly env: Secret }
    | { readonly url: string; readonly headers?: Secret };
}

const keyField = (label: string, hint: string) => [
  { name: "key", componentType: "text_input", label, required: true, hint },
];

const SERVICES: readonly Service[] = [
  {
    catalogKey: "amap",
    name: "高德地图",
    description: "查地点、路线、距离和天气，适合安排出差和拜访。",
    authKind: "credentials",
    fields: keyField("Web 服务 Key", "[获取 Key](https://console.amap.com/dev/key/app)"),
    server: {
      command: "npx",
      args: ["-y", "@amap/amap-maps-mcp-server@0.0.8"],
      env: { key: "AMAP_MAPS_API_KEY", value: "{value}" },
    },
  },
  {
    catalogKey: "baidu-map",
    name: "百度地图",
    description: "查地点、路线、路况和天气。",
    authKind: "credentials",
    fields: keyField("服务端 AK", "[获取 AK](https://lbsyun.baidu.com/apiconsole/key)"),
    server: {
      command: "npx",
      args: ["-y", "@baidumap/mcp-server-baidu-map@1.0.5"],
      env: { key: "BAIDU_MAP_API_KEY", value: "{value}" },
    },
  },
  {
    catalogKey: "notion",
    name: "Notion",
    description: "搜索、阅读和更新工作区中的页面与数据库。",
    authKind: "oauth",
    fields: [],
    server: { url: "https://mcp.notion.com/mcp" },
  },
  {
    catalogKey: "linear",
    name: "Linear",
    description: "查看和更新项目、任务与进度。",
    authKind: "oauth",
    fields: [],
    server: { url: "https://mcp.linear.app/mcp" },
  },
  {
    catalogKey: "github",
    name: "GitHub",
    description: "查看仓库、问题与合并请求。",
    authKind: "credentials",
    fields: keyField("个人访问令牌", "[创建令牌](https://github.com/settings/personal-access-tokens)"),
    server: {
      url: "https://api.githubcopilot.com/mcp/",
      headers: { key: "Authorization", value: "Bearer {value}" },
    },
  },
];

export function serviceOf(catalogKey: string): Service {
  return SERVICES.find((service) => service.catalogKey === catalogKey) ?? refuse("NOT_FOUND");
}

export function connectorCatalogue(backend: Backend): CatalogueEntry[] {
  const installed = new Map(allConnectors(backend).map(({ catalogKey, id }) => [catalogKey, id]));
  return SERVICES.map(({ server, ...service }) => {
    const installedConnectorId = installed.get(service.catalogKey);
    return {
      ...service,
      transport: "command" in server ? "stdio" : "http",
      iconUrl: "",
      ...(installedConnectorId && { installedConnectorId }),
    };
  });
}

/** The connector for a service, with the data that the person has entered. */
export function connectorFor(catalogKey: string, values: Readonly<Record<string, string>>): McpConnectorInput {
  const { name, description, fields, server } = serviceOf(catalogKey);
  const missing = fields.find((field) => field.required && !values[field.name]?.trim());
  if (missing) refuse("CONNECTOR_INVALID", { error: `请填写${missing.label}` });
  const items = (secret: Secret | undefined): ConfigItem[] =>
    secret
      ? [{ key: secret.key, value: secret.value.replace("{value}", () => values.key?.trim() ?? ""), sensitive: true }]
      : [];
  const said = { name, description };
  if ("command" in server)
    return { ...said, transport: "stdio", command: server.command, args: [...server.args], env: items(server.env) };
  return { ...said, transport: "http", url: server.url, headers: items(server.headers) };
}
