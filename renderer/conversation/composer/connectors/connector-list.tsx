import { useState } from "react";
import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import { CONNECTORS_PATH, navigateTo } from "../../base/index.ts";
import { SearchedMenu } from "../menus/searched-menu.tsx";
import { t } from "../texts.ts";
import { ConnectorRow } from "./connector-row.tsx";

interface ConnectorListProps {
  readonly connectors: readonly McpConnector[];
  readonly onLeave: () => void;
}

export function ConnectorList({ connectors, onLeave }: ConnectorListProps) {
  const [keyword, setKeyword] = useState("");
  const listed = listedConnectors(connectors, keyword);
  return (
    <SearchedMenu
      searchLabel={t.searchConnectors()}
      query={keyword}
      onQueryChange={setKeyword}
      emptyText={keyword ? t.noSuchConnector() : t.noConnectors()}
      manageLabel={t.manageConnectors()}
      onManage={() => navigateTo(CONNECTORS_PATH)}
    >
      {listed.map((connector) => (
        <ConnectorRow key={connector.id} connector={connector} onLeave={onLeave} />
      ))}
    </SearchedMenu>
  );
}

function rankOf({ status, enabled }: McpConnector): number {
  if (status === "connected") return enabled ? 0 : 1;
  return status === "connection_failed" ? 2 : status === "connecting" ? 3 : 4;
}

/** The connectors that match the keyword. Those that agents can use now come first. */
function listedConnectors(connectors: readonly McpConnector[], keyword: string): McpConnector[] {
  return connectors.filter(({ name }) => isFoundIn([name], keyword)).sort((one, other) => rankOf(one) - rankOf(other));
}
