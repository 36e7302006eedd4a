import { useState } from "react";
import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { Icon, TextInput } from "../../../ui-kit/index.ts";
import { CONNECTORS_PATH, navigateTo } from "../../navigation.ts";
import menus from "../menus/menus.module.css";
import { t } from "../texts.ts";
import { ConnectorRow } from "./connector-row.tsx";
import { listedConnectors } from "./sorting.ts";

interface ConnectorListProps {
  readonly connectors: readonly McpConnector[];
  readonly onLeave: () => void;
}

export function ConnectorList({ connectors, onLeave }: ConnectorListProps) {
  const [keyword, setKeyword] = useState("");
  const listed = listedConnectors(connectors, keyword);
  return (
    <>
      <TextInput
        icon="search"
        label={t.searchConnectors()}
        placeholder={t.searchConnectors()}
        value={keyword}
        onValueChange={setKeyword}
      />
      <div className={menus.options}>
        {listed.map((connector) => (
          <ConnectorRow key={connector.id} connector={connector} onLeave={onLeave} />
        ))}
        {listed.length === 0 && (
          <div className={`${menus.row} ${menus.remark}`}>{keyword ? t.noSuchConnector() : t.noConnectors()}</div>
        )}
      </div>
      <hr className={menus.separator} />
      <button type="button" className={menus.row} onClick={() => navigateTo(CONNECTORS_PATH)}>
        <Icon name="settings" size={18} />
        {t.manageConnectors()}
      </button>
    </>
  );
}
