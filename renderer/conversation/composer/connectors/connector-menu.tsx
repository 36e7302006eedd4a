import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { keepFocus, Popover, Tooltip } from "../../../ui-kit/index.ts";
import { ConnectorIcon, useConnectors } from "../../extensions/index.ts";
import { menus } from "../../screen-kit/index.ts";
import { t } from "../texts.ts";
import { useOpenedLater } from "../use-opened-later.ts";
import styles from "./connectors.module.css";

const MAX_ICONS = 3;

/** Shows the icons of the connectors that agents can use here. The menu behind it lists all connectors. */
export function ConnectorMenu() {
  const later = useOpenedLater();
  const { connectors } = useConnectors();
  const inUse = connectors.filter((one) => one.enabled && one.status === "connected");
  if (inUse.length === 0) return null;
  return (
    <Popover
      label={t.connectors()}
      trigger={<SummaryButton connectors={inUse} />}
      side="top"
      shrinks
      className={menus.picker}
    >
      {(close) => later && <later.ConnectorList connectors={connectors} onLeave={close} />}
    </Popover>
  );
}

function SummaryButton({ connectors, ...rest }: { readonly connectors: readonly McpConnector[] }) {
  const shown = connectors.slice(0, MAX_ICONS);
  const hidden = connectors.length - shown.length;
  const more = hidden > 0 ? `+${hidden}` : "";
  const names = `${shown.map(({ name }) => name).join("、")} ${more}`.trim();
  const label = t.connectorsInUse({ names });
  return (
    <Tooltip content={label} side="top">
      <button type="button" aria-label={label} className={styles.summary} onMouseDown={keepFocus} {...rest}>
        {shown.map(({ id, name, iconUrl }) => (
          <span key={id} className={styles.shown}>
            <ConnectorIcon iconUrl={iconUrl} name={name} size={24} />
          </span>
        ))}
        {hidden > 0 && <span>{more}</span>}
      </button>
    </Tooltip>
  );
}
