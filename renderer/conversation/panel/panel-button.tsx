import { IconButton } from "../../ui-kit/index.ts";
import { changePanel, usePanel } from "./panel-state.ts";
import { t } from "./texts.ts";

/** Brings a closed panel back, at the tab that it showed last. */
export function ShowPanelButton({ threadId }: { readonly threadId: string }) {
  const rightPanelMode = usePanel(threadId, (panel) => panel.lastMode);
  const show = () => changePanel(threadId, { rightPanelMode, userInitiated: true });
  return <IconButton icon="panelRight" label={t.showPanel()} onClick={show} />;
}
