import { Button, Icon, Popover } from "../../../ui-kit/index.ts";
import { menus } from "../../screen-kit/index.ts";
import { t } from "../texts.ts";
import toolbar from "../toolbar/toolbar.module.css";
import { useOpenedLater } from "../use-opened-later.ts";
import { loadWorkspaces, useChosenWorkspace, useWorkspaces } from "./workspace-list.ts";

/** Lets the person choose the folder in which a new conversation works. It can't be changed later. */
export function WorkspaceMenu() {
  const later = useOpenedLater();
  const chosenId = useChosenWorkspace(({ id }) => id);
  const chosen = useWorkspaces(({ workspaces }) => workspaces.find(({ id }) => id === chosenId));
  if (!chosen) return null;
  const trigger = (
    <Button
      variant="ghost"
      className={toolbar.switcher}
      aria-label={t.chosenFolder({ name: chosen.name })}
      title={chosen.path}
    >
      <Icon name="folder" />
      <span className={toolbar.folderName}>{chosen.name}</span>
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
