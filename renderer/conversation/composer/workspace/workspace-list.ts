/** The folders in which a new conversation can work: one that is created for it, or one of the person's own. */
import { create } from "zustand";
import type { Workspace } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import { toast } from "../../../ui-kit/index.ts";
import { callBackend, createCatalogue } from "../../backend-access/index.ts";
import { invokeDesktopChannel } from "../../desktop/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { t } from "../texts.ts";

const catalogue = createCatalogue<{ readonly workspaces: readonly Workspace[] }>(() => callBackend("workspaces"), {
  workspaces: [],
});

export const useWorkspaces = catalogue.useCatalogue;

/**
 * The chosen folder. It isn't stored, so that nobody works in a folder which they have chosen long ago and forgotten.
 */
export const useChosenWorkspace = create<{ readonly id?: string | undefined }>(() => ({}));

export type WorkspaceMenuItem =
  { readonly kind: "empty" | "open" } | { readonly kind: "workspace"; readonly option: Workspace };

export function workspaceMenuItems(options: readonly Workspace[], filter: string): WorkspaceMenuItem[] {
  const found = options.filter(({ name, path }) => isFoundIn([name, path], filter));
  return [{ kind: "empty" }, { kind: "open" }, ...found.map((option) => ({ kind: "workspace", option }) as const)];
}

export async function loadWorkspaces(): Promise<void> {
  try {
    await catalogue.refresh();
  } catch (error) {
    reportErrorToast(error);
  }
}

export function chooseWorkspace(id: string | undefined): void {
  useChosenWorkspace.setState({ id });
}

let picking = Promise.resolve();

/** The chosen folder. It waits for a folder that is just being added, which can take a while on a server. */
export async function settledWorkspace(): Promise<string | undefined> {
  await picking;
  return useChosenWorkspace.getState().id;
}

/** Adds a folder with the system's picker. The page itself can't choose paths. */
export function openFolderPicker(): void {
  picking = pickFolder();
}

async function pickFolder(): Promise<void> {
  try {
    const { workspaceId, refusal } = await invokeDesktopChannel("workspace.choose");
    if (refusal) toast(refusal, { tone: "warning", title: t.folderRefused(), duration: 8000 });
    if (!workspaceId) return;
    await loadWorkspaces();
    chooseWorkspace(workspaceId);
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.folderRefused() });
  }
}
