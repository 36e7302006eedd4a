/** Puts the pictures, styles and scripts of a page into its HTML, for a frame that can't load any files. */
import type { LocalFile } from "../../../shared/conversation/index.ts";
import { CodedError, toProjectRelativePath } from "../../../shared/index.ts";
import type { CallBackend } from "../host.ts";
import { t } from "../texts.ts";
import { injectChartRuntime, injectHelpers, scriptUrl } from "./page-scripts.ts";
import { type Place, placeOf, placeUnder, webAddressOf } from "./references.ts";
import { pageResources, type Resources } from "./resources.ts";
import { inlineCssImports } from "./style-sheets.ts";
import { type WebReader, webReader } from "./web.ts";

/**
 * The maximum nesting of elements. The browser's parser checks all open elements for each new one, and blocks the page
 * meanwhile.
 */
const MAX_OPEN = 2000;

/** Elements that have no content, or that the parser closes by itself. */
const SELF_CLOSED = new Set(
  `area base br col embed hr img input link meta source track wbr
   html head body p li dt dd tr td th thead tbody tfoot colgroup option optgroup rp rt`.split(/\s+/),
);

export const NESTED_ENDLESSLY = "NESTED_ENDLESSLY";

export interface AssembledPage {
  /** The original HTML. */
  readonly text: string;
  readonly html: string;
  /** The base for the page's links. Missing for attachments, which have no files beside them. */
  readonly place: Place | undefined;
}

const escapeStyle = (css: string) => css.replace(/<(?=\/style)/gi, "<\\");

async function rewriteInlinedResources(page: Document, place: Place, resources: Resources): Promise<void> {
  const each = (selector: string, rewrite: (element: Element) => Promise<void>) =>
    Array.from(page.querySelectorAll(selector), rewrite);
  const eachAttribute = (tags: string, name: string, rewrite: (value: string) => Promise<string | undefined>) =>
    each(`:is(${tags})[${name}]`, async (element) => {
      const value = await rewrite(element.getAttribute(name) ?? "");
      if (value) element.setAttribute(name, value);
    });
  const asData = async (reference: string) => (await resources.dataUrl(reference, place))?.content;
  await Promise.all([
    ...eachAttribute("img, audio, video, source", "src", asData),
    ...eachAttribute("video", "poster", asData),
    ...eachAttribute("*", "style", (css) => inlineCssImports(css, place, resources)),
    ...eachAttribute("script", "src", async (reference) => {
      const script = await resources.text(reference, place);
      return script && scriptUrl(script.content);
    }),
    ...each("style", async (style) => {
      style.textContent = await inlineCssImports(style.textContent ?? "", place, resources);
    }),
    ...each("link[rel~=stylesheet i][href]", async (link) => {
      const sheet = await resources.text(link.getAttribute("href") ?? "", place);
      if (!sheet) return;
      const own = placeOf(sheet.path, place.projectPath);
      const textContent = escapeStyle(await inlineCssImports(sheet.content, own, resources, new Set([sheet.path])));
      const media = link.getAttribute("media") ?? "all";
      link.replaceWith(Object.assign(page.createElement("style"), { textContent, media }));
    }),
  ]);
}

/**
 * Removes hints for network requests, which are not possible, and alternative sizes of pictures, of which only one is
 * embedded.
 */
function dropAlternatives(page: Document): void {
  const hints = ["preload", "modulepreload", "prefetch", "preconnect", "dns-prefetch"];
  for (const hint of page.querySelectorAll(hints.map((rel) => `link[rel~="${rel}" i]`).join())) hint.remove();
  for (const source of page.querySelectorAll("picture:has(> img[src]) > source")) source.remove();
  for (const picture of page.querySelectorAll("img[src][srcset]")) picture.removeAttribute("srcset");
}

/** Without a base, the page in the frame would use our own address, and request missing files from the backend. */
function injectBaseHref(page: Document): void {
  if (/^https?:\/\//i.test(page.querySelector("base[href]")?.getAttribute("href") ?? "")) return;
  page.head.prepend(Object.assign(page.createElement("base"), { href: "about:blank" }));
}

export async function assemblePage(
  call: CallBackend,
  { path, projectPath }: LocalFile,
  { signal, web = webReader(call) }: { readonly signal?: AbortSignal; readonly web?: WebReader } = {},
): Promise<AssembledPage> {
  const { content: text } = await call("readText", { body: { path, projectPath } }, { signal });
  if (isNestedEndlessly(text)) throw new CodedError(NESTED_ENDLESSLY, t.tooLarge());
  // A document created by `DOMParser` runs no scripts and loads nothing.
  const page = new DOMParser().parseFromString(text, "text/html");
  const inProject = toProjectRelativePath(path, projectPath);
  const base = page.querySelector("base[href]")?.getAttribute("href") ?? "";
  const place = inProject && projectPath ? placeUnder(base, placeOf(inProject, projectPath)) : undefined;
  await injectChartRuntime(page, text);
  dropAlternatives(page);
  const start = place ?? { projectPath: "", folder: "", address: webAddressOf(base, {}) };
  await rewriteInlinedResources(page, start, pageResources(call, start.projectPath, web, signal));
  injectHelpers(page);
  injectBaseHref(page);
  const doctype = page.doctype ? `${new XMLSerializer().serializeToString(page.doctype)}\n` : "";
  return { text, html: doctype + page.documentElement.outerHTML, place };
}

function isNestedEndlessly(html: string): boolean {
  let open = 0;
  for (const [, isEnd, tag = ""] of html.matchAll(/<(\/?)([a-z][a-z\d-]*)/gi)) {
    if (SELF_CLOSED.has(tag.toLowerCase())) continue;
    open = isEnd ? Math.max(0, open - 1) : open + 1;
    if (open > MAX_OPEN) return true;
  }
  return false;
}
