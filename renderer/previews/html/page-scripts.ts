/** What the preview adds to a page. */
import { isChartLibrary } from "../../../shared/conversation/index.ts";
import { dialogsScript } from "./page-dialogs.ts";

const CHART_PAGE = /echarts|chart-(box|container|demo|full)|chartDemo/i;

/** The panel's width changes far more often than a window's, for which the page was written. */
const RESIZE_CHARTS = `addEventListener("resize", () => {
  for (const box of document.querySelectorAll("[_echarts_instance_]")) echarts.getInstanceByDom(box)?.resize();
});`;

/** The frame only jumps to its own anchors. Else it names the link, and the preview decides. */
const REPORT_LINKS = `addEventListener("click", (event) => {
  const href = event.target.closest?.("a[href], area[href]")?.getAttribute("href");
  if (!href || event.defaultPrevented || /^\\s*javascript:/i.test(href)) return;
  event.preventDefault();
  if (href.trim().startsWith("#")) return location.replace(new URL(href, location.href));
  parent.postMessage({ followLink: URL.canParse(href, document.baseURI) ? new URL(href, document.baseURI).href : href }, "*");
});`;

const REPORT_REFUSALS = `addEventListener("securitypolicyviolation", ({ blockedURI }) => {
  if (/^(https?|wss?):/i.test(blockedURI)) parent.postMessage({ refusedAddress: blockedURI }, "*");
});`;

/** The frame may send no form anywhere, and so its pages would never hear that one was submitted. */
const SUBMIT_FORMS = `{
  const submit = (form, submitter) => {
    if (!form.noValidate && !submitter?.formNoValidate && !form.reportValidity()) return;
    const goesOn = form.dispatchEvent(new SubmitEvent("submit", { submitter, bubbles: true, cancelable: true }));
    if (goesOn && form.method === "dialog") form.closest("dialog")?.close(submitter?.value);
  };
  const isSubmitter = ({ type }) => type === "submit" || type === "image";
  HTMLFormElement.prototype.requestSubmit = function (submitter) { submit(this, submitter); };
  addEventListener("click", (event) => {
    const button = event.target.closest?.("button, input");
    if (!button?.form || !isSubmitter(button) || event.defaultPrevented) return;
    event.preventDefault();
    submit(button.form, button);
  });
  addEventListener("keydown", (event) => {
    const { form } = event.target;
    if (event.key !== "Enter" || event.isComposing || event.defaultPrevented || !event.target.matches("input")) return;
    if (form && ![...form.elements].some(isSubmitter)) submit(form);
  });
}`;

/**
 * The frame may download nothing. What its page has made for the person to keep goes to the preview, which saves it. Pages
 * often press a link for that which stands nowhere in them.
 */
const SAVE_FILES = `{
  const made = new Map();
  const { createObjectURL, revokeObjectURL } = URL;
  URL.createObjectURL = (object) => {
    const url = createObjectURL(object);
    if (object instanceof Blob) made.set(url, object);
    return url;
  };
  URL.revokeObjectURL = (url) => {
    made.delete(url);
    revokeObjectURL(url);
  };
  const fromText = (address) => {
    const [, type, isBase64, text] = /^data:([^,]*?)(;base64)?,(.*)$/is.exec(address) ?? [];
    if (text === undefined) return undefined;
    const content = decodeURIComponent(text);
    return new Blob([isBase64 ? Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0)) : content], { type });
  };
  const save = (link) => {
    if (!link?.hasAttribute("download")) return false;
    const content = made.get(link.href) ?? fromText(link.href);
    if (content) parent.postMessage({ saveFile: link.download || document.title || "download", content }, "*");
    return content !== undefined;
  };
  addEventListener("click", (event) => {
    if (!event.defaultPrevented && save(event.target.closest?.("a[download]"))) event.preventDefault();
  });
  const { click, dispatchEvent } = HTMLElement.prototype;
  HTMLAnchorElement.prototype.click = function () {
    if (this.isConnected || !save(this)) click.call(this);
  };
  HTMLAnchorElement.prototype.dispatchEvent = function (event) {
    return event.type === "click" && !this.isConnected && save(this) ? false : dispatchEvent.call(this, event);
  };
}`;

/** The frame may not use the clipboard's own interface, but may copy as an editor does. */
const COPY_TEXTS = `Object.defineProperty(navigator, "clipboard", { value: {
  async writeText(text) {
    const fill = (event) => {
      event.preventDefault();
      event.stopImmediatePropagation();
      event.clipboardData.setData("text/plain", text);
    };
    addEventListener("copy", fill, true);
    const isCopied = document.execCommand("copy");
    removeEventListener("copy", fill, true);
    if (!isCopied) throw new DOMException("Only when somebody asks for it", "NotAllowedError");
  },
} });`;

export const scriptUrl = (source: string) => `data:text/javascript;charset=utf-8,${encodeURIComponent(source)}`;

function prependScripts(page: Document, ...sources: string[]): void {
  page.head.prepend(
    ...sources.map((source) => Object.assign(page.createElement("script"), { src: scriptUrl(source) })),
  );
}

/** The frame tells the preview where its links lead, and what it wanted of the web. Forms, copying, downloads and dialogs work within it. */
export function injectHelpers(page: Document): void {
  prependScripts(page, SAVE_FILES, REPORT_LINKS, REPORT_REFUSALS, SUBMIT_FORMS, COPY_TEXTS, dialogsScript());
}

/** Charts are drawn without the network, by the library that we carry. */
export async function injectChartRuntime(page: Document, text: string): Promise<void> {
  if (!CHART_PAGE.test(text)) return;
  const { default: runtime } = await import("echarts/dist/echarts.min.js?raw");
  for (const script of page.querySelectorAll("script[src]")) {
    if (isChartLibrary(script.getAttribute("src") ?? "")) script.remove();
  }
  prependScripts(page, runtime, RESIZE_CHARTS);
}
