import { useState } from "react";
import { Icon, keepFocus, showDialog, TextInput } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { isDesktopApp } from "../../desktop/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { menus, useHighlight } from "../../screen-kit/index.ts";
import { t } from "../texts.ts";
import { DirectoryBrowser } from "./directory/directory-browser.tsx";
import {
  chooseWorkspace,
  loadWorkspaces,
  openFolderPicker,
  useChosenWorkspace,
  useWorkspaces,
  type WorkspaceMenuItem,
  workspaceMenuItems,
} from "./workspace-list.ts";

/** The minimum number of folders for a search field. */
const SEARCHABLE = 6;

function Row({ item }: { readonly item: WorkspaceMenuItem }) {
  if (item.kind === "workspace") {
    return (
      <>
        <Icon name="folder" size={18} />
        <span className={menus.agent}>{item.option.name}</span>
        <span className={menus.remark} title={item.option.path}>
          {item.option.path}
        </span>
      </>
    );
  }
  const isEmpty = item.kind === "empty";
  return (
    <>
      <Icon name={isEmpty ? "folderPlus" : "open"} size={18} />
      <span className={menus.agent}>{isEmpty ? t.newFolder() : t.pickFolder()}</span>
      {isEmpty && <span className={menus.remark}>{t.newFolderHint()}</span>}
    </>
  );
}

export function WorkspaceOptions({ onChosen }: { readonly onChosen: () => void }) {
  const { workspaces } = useWorkspaces();
  const { id: chosenId } = useChosenWorkspace();
  const [workspaceFilter, setWorkspaceFilter] = useState("");
  const items = workspaceMenuItems(workspaces, workspaceFilter);
  const { index, highlight, keysFor } = useHighlight(items, workspaceFilter);
  function selectWorkspaceMenuItem(item: WorkspaceMenuItem) {
    onChosen();
    if (item.kind === "open") (isDesktopApp() ? openFolderPicker : browseFolders)();
    else chooseWorkspace(item.kind === "workspace" ? item.option.id : undefined);
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the field and the buttons within
    <div tabIndex={-1} data-takes-keys="" className={menus.keyed} onKeyDown={keysFor(selectWorkspaceMenuItem)}>
      {workspaces.length >= SEARCHABLE && (
        <TextInput
          icon="search"
          label={t.searchFolders()}
          placeholder={t.searchFolders()}
          value={workspaceFilter}
          onValueChange={setWorkspaceFilter}
        />
      )}
      <div className={menus.options}>
        {items.map((item, at) => {
          const id = item.kind === "workspace" ? item.option.id : undefined;
          return (
            <button
              key={id ?? item.kind}
              type="button"
              className={menus.row}
              data-highlighted={at === index || undefined}
              aria-pressed={item.kind === "open" ? undefined : id === chosenId}
              onMouseMove={() => highlight(at)}
              onMouseDown={keepFocus}
              onFocus={() => highlight(at)}
              onClick={() => selectWorkspaceMenuItem(item)}
            >
              <Row item={item} />
              {item.kind !== "open" && id === chosenId && <Icon name="check" className={menus.tick} />}
            </button>
          );
        })}
      </div>
    </div>
  );
}

/** Lists folders in a dialog, for pages in an ordinary browser, which have no picker of the desktop. */
function browseFolders(): void {
  const { workspaces } = useWorkspaces.getState();
  const chosen = workspaces.find(({ id }) => id === useChosenWorkspace.getState().id);
  showDialog((close) => (
    <DirectoryBrowser
      startPath={chosen?.path ?? workspaces[0]?.path}
      projectPath={chosen?.path}
      onCancel={close}
      onConfirm={async (path) => {
        try {
          const { id } = await callBackend("addWorkspace", { body: { path } });
          await loadWorkspaces();
          chooseWorkspace(id);
          close();
        } catch (error) {
          reportErrorToast(error, { fallbackTitle: t.folderRefused() });
        }
      }}
    />
  ));
}
