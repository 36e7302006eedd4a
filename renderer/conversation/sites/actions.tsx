/** The actions on sites. Each tells the person how it went. */
import { useState } from "react";
import { quickActionToken, SITE_NAME_MAX_LENGTH, type Site } from "../../../shared/conversation/index.ts";
import { ended, errorMessage } from "../../../shared/index.ts";
import { confirm, Dialog, Field, showDialog, TextInput, toast } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { navigateTo, PATHS, sitePath, threadPath } from "../base/index.ts";
import { NEW_THREAD, setPendingChatInsert } from "../chat/index.ts";
import { isDesktopApp, openInBrowser, writeClipboardText } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { refreshSites } from "./site-list.ts";
import { indexOf, placeOfSite, type SiteReference } from "./site-place.ts";
import { deleteSiteData } from "./storage/site-data.ts";
import { t } from "./texts.ts";

/** The address for opening a site in another tab, when this page runs in an ordinary browser. */
function hostedSiteUrl(appId: string): string {
  return new URL(sitePath(appId), location.origin).href;
}

const toastFailure = (title: string) => (error: unknown) =>
  void toast(errorMessage(error) || t.tryAgain(), { tone: "error", title, duration: 3000 });

export async function openSiteExternally(site: SiteReference): Promise<void> {
  if (!isDesktopApp()) {
    if (!openInBrowser(hostedSiteUrl(site.appId))) toastFailure(t.openFailed())(t.noBrowser());
    return;
  }
  try {
    await callBackend("openLocal", { body: indexOf(await placeOfSite(site)) });
    toast(t.openedText(), { tone: "success", title: t.opened(), duration: 3200 });
  } catch (error) {
    toastFailure(t.openFailed())(error);
  }
}

export async function copySiteLink(site: SiteReference): Promise<void> {
  try {
    const link = isDesktopApp() ? (await placeOfSite(site)).localUrl : hostedSiteUrl(site.appId);
    if (!(await writeClipboardText(link))) throw new Error(t.copyLinkYourself());
    toast(t.linkCopiedText(), { tone: "success", title: t.linkCopied(), duration: 2200 });
  } catch (error) {
    toastFailure(t.copyFailed())(error);
  }
}

export async function copySiteHtml(site: SiteReference): Promise<void> {
  try {
    const { content } = await callBackend("readText", { body: indexOf(await placeOfSite(site)) });
    if (!(await writeClipboardText(content))) throw new Error(t.copyCodeYourself());
    toast(t.htmlCopied(), { tone: "success", duration: 2200 });
  } catch (error) {
    toastFailure(t.copyFailed())(error);
  }
}

export async function openSiteFolder(site: SiteReference): Promise<void> {
  try {
    const { folder } = await placeOfSite(site);
    await callBackend("openLocal", { body: { path: folder, projectPath: folder } });
  } catch (error) {
    toastFailure(t.openFailed())(error);
  }
}

export async function changeSite(id: string, change: Partial<Pick<Site, "name" | "favorite">>): Promise<boolean> {
  try {
    await callBackend("changeSite", { params: { id }, body: change });
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.changeFailed() });
    return false;
  }
  // The socket reports the change as well. The list is read here so that the control stays busy until the result is
  // visible.
  await ended(refreshSites());
  return true;
}

interface RenameDialogProps {
  readonly site: Pick<Site, "id" | "name">;
  readonly close: () => void;
}

function RenameDialog({ site, close }: RenameDialogProps) {
  const [name, setName] = useState(site.name);
  const [error, setError] = useState<string>();
  const [isBusy, setBusy] = useState(false);
  async function save() {
    if (!name.trim()) return setError(t.needsName());
    setBusy(true);
    if (await changeSite(site.id, { name: name.trim() })) close();
    else setBusy(false);
  }
  return (
    <Dialog title={t.rename()} width={400} submitLabel={t.save()} busy={isBusy} onSubmit={save} onClose={close}>
      <Field label={t.name()} error={error}>
        <TextInput
          value={name}
          maxLength={SITE_NAME_MAX_LENGTH}
          onFocus={({ target }) => target.select()}
          onValueChange={setName}
        />
      </Field>
    </Dialog>
  );
}

export function renameSite(site: Pick<Site, "id" | "name">): void {
  void showDialog((close) => <RenameDialog site={site} close={close} />);
}

/** Deletes sites, and returns whether they are gone. */
export async function deleteSites(sites: readonly Pick<Site, "id" | "name">[]): Promise<boolean> {
  const [first] = sites;
  if (!first) return false;
  const message = sites.length === 1 ? t.deleteText({ name: first.name }) : t.deleteManyText({ n: sites.length });
  if (!(await confirm({ title: t.deleteTitle(), message, confirmLabel: t.delete(), danger: true }))) return false;
  try {
    for (const { id } of sites) {
      await callBackend("deleteSite", { params: { id } });
      await deleteSiteData(id);
    }
    toast(t.deleted(), { tone: "success" });
    return true;
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.deleteFailed() });
    return false;
  } finally {
    await ended(refreshSites());
  }
}

export function createSiteByChat(): void {
  setPendingChatInsert({ threadId: NEW_THREAD, text: `${quickActionToken("智能网页")} `, replaceAll: true });
  navigateTo(PATHS.home);
}

/** Opens the thread in which a site was made, because its agent still knows what it did there. */
export function changeSiteByChat({ name, threadId }: Pick<Site, "name" | "threadId">): void {
  setPendingChatInsert({ threadId: threadId ?? NEW_THREAD, text: t.changePrompt({ name }) });
  navigateTo(threadId ? threadPath(threadId) : PATHS.home);
}
