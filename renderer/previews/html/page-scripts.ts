/** Scripts that the preview adds to a page. */
import { isChartLibrary } from "../../../shared/conversation/index.ts";
import { dialogsScript } from "./page-dialogs.ts";

const CHART_PAGE = /echarts|chart-(box|container|demo|full)|chartDemo/i;

/**
 * Redraws charts when the panel's width changes. That happens much more often than with a window, for which the page
 * was written.
 */
const RESIZE_CHARTS = `addEventListener("resize", () => {
  for (const box of document.querySelectorAll("[_echarts_instance_]")) echarts.getInstanceByDom(box)?.resize();
});`;

/** Reports clicked links to the preview, which decides what to do. The frame itself only scrolls to its own anchors. */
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

/**
 * Dispatches the submit events of forms. The frame isn't allowed to submit forms, so its scripts would never receive
 * them.
 */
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
 * Passes downloads to the preview, which saves the files, since the frame isn't allowed to download anything. Pages
 * often click a link that isn't part of the document.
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

/** Replaces the clipboard API, which the frame isn't allowed to use, by the older copy command. */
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

/**
 * Adds the scripts with which a page reports its links and its requests to the web, and with which forms, copying,
 * downloads and dialogs work.
 */
export function injectHelpers(page: Document): void {
  prependScripts(page, SAVE_FILES, REPORT_LINKS, REPORT_REFUSALS, SUBMIT_FORMS, COPY_TEXTS, dialogsScript());
}

/** Adds the program's copy of the chart library, so that charts are drawn without the network. */
export async function injectChartRuntime(page: Document, text: string): Promise<void> {
  if (!CHART_PAGE.test(text)) return;
  const { default: runtime } = await import("echarts/dist/echarts.min.js?raw");
  for (const script of page.querySelectorAll("script[src]")) {
    if (isChartLibrary(script.getAttribute("src") ?? "")) script.remove();
  }
  prependScripts(page, runtime, RESIZE_CHARTS);
}
