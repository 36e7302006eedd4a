/** The addresses of cloud documents. A ticket in the address signs the person in, once, and so it is never stored. */
import { callBackend, offers, useDistributionPolicy } from "../backend-access/index.ts";
import { isDesktopApp } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

export function isCloudDocument(link: string): boolean {
  const { documentsUrl } = useDistributionPolicy.getState().policy;
  if (!offers("cloudDocuments") || !documentsUrl || !URL.canParse(link)) return false;
  const [{ protocol, host }, service] = [new URL(link), new URL(documentsUrl)];
  return protocol === "https:" && (host === service.host || host.endsWith(`.${service.host}`));
}

/** The address of a page with a ticket that signs the person in. Without a page, it leads to the service's start. */
export async function addressWithTicket(page: string | undefined): Promise<string> {
  return (await callBackend("documentTicket", { body: page === undefined ? {} : { url: page } })).url;
}

export function withoutTicket(address: string): string {
  const url = new URL(address);
  url.searchParams.delete("ticket");
  return url.href;
}

/**
 * Opens a page in the system's browser, which has its own session. If this page itself runs in an ordinary browser, the
 * tab must be opened immediately, or it is blocked as a pop-up. Its address follows.
 */
export async function openTessaryDocument(page: string | undefined): Promise<void> {
  if (isDesktopApp()) {
    window.open(page, "_blank", "noopener,noreferrer");
    return;
  }
  const tab = window.open("", "_blank");
  if (tab) tab.opener = null;
  try {
    const address = await addressWithTicket(page);
    if (tab && !tab.closed) tab.location.replace(address);
    else window.open(address, "_blank", "noopener,noreferrer");
  } catch (error) {
    tab?.close();
    reportErrorToast(error, { fallbackTitle: t.failed() });
  }
}
