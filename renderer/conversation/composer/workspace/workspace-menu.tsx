import { Button, Icon, Popover } from "../../../ui-kit/index.ts";
import { menus } from "../../screen-kit/index.ts";
import { t } from "../texts.ts";
import toolbar from "../toolbar/toolbar.module.css";
import { useOpenedLater } from "../use-opened-later.ts";
import { loadWorkspaces, useWorkspaces } from "./workspace-list.ts";

/** For a conversation that has not begun: later on, its folder stays. */
export function WorkspaceMenu() {
  const later = useOpenedLater();
  const chosen = useWorkspaces(({ workspaceOptions, chosenId }) => workspaceOptions.find(({ id }) => id === chosenId));
  const trigger = (
    <Button
      variant="ghost"
      className={toolbar.switcher}
      aria-label={chosen ? t.chosenFolder({ name: chosen.name }) : t.workFolder()}
      title={chosen?.path}
    >
      <Icon name="folder" />
      {chosen && <span className={toolbar.folderName}>{chosen.name}</span>}
    </Button>
  );
  return (
    <Popover
      label={t.workFolder()}
      trigger={trigger}
      side="top"
      shrinks
      className={menus.picker}
      onOpenChange={(open) => open && void loadWorkspaces()}
    >
      {(close) => later && <later.WorkspaceOptions onChosen={close} />}
    </Popover>
  );
}
