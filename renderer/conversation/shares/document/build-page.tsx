/**
 * Builds a single HTML file from a conversation. It checks as on screen and contains everything that is shown, but
 * neither runs scripts nor loads anything.
 */
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { pause } from "../../../../shared/index.ts";
import { type RichContentHost, RichContentProvider } from "../../../rich-content/index.ts";
import { StillMessage } from "../../messages/index.ts";
import pageLook from "./page-look.css?inline";
import type { SharePayload } from "./payload.ts";
import type { SharedRow } from "./rows.ts";
import { stillCopy } from "./still-copy.ts";
import { usedStyles } from "./used-styles.ts";

/** In pixels. Beside an editor, the column on screen can be much narrower than this. */
const MIN_WIDTH = 720;
const POLICY = "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:";
/** Matches elements that are still empty, because their library is being loaded. */
const UNFINISHED = "[data-arriving], [data-echarts-block]:empty, code.language-math";
const ROWS_AT_ONCE = 10;
const CHECK_INTERVAL_MS = 20;
const MAX_CHECKS = 500;
const DATE = new Intl.DateTimeFormat("zh-CN", { dateStyle: "long" });

type Places = Pick<RichContentHost, "fileUrl" | "basePath" | "webFiles" | "vocabulary">;

/** An invisible element that is laid out like the finished page. */
function createStage(width: number): HTMLElement {
  const stage = document.createElement("div");
  stage.inert = true;
  stage.style.cssText = `position:fixed;top:0;left:0;width:${width}px;visibility:hidden;pointer-events:none`;
  document.body.append(stage);
  return stage;
}

async function settled(stage: HTMLElement): Promise<void> {
  const isUnfinished = () =>
    stage.querySelector(UNFINISHED) !== null || Array.from(stage.querySelectorAll("img")).some((one) => !one.complete);
  for (let checks = 0; checks < MAX_CHECKS && isUnfinished(); checks++) await pause(CHECK_INTERVAL_MS);
  await document.fonts.ready;
}

async function drawMessage({ message }: SharedRow, width: number, host: RichContentHost): Promise<HTMLElement> {
  const prefix = `${message.id}-`;
  const stage = createStage(width);
  const root = createRoot(stage, { identifierPrefix: prefix });
  try {
    flushSync(() =>
      root.render(
        <RichContentProvider value={host}>
          <StillMessage message={message} />
        </RichContentProvider>,
      ),
    );
    await settled(stage);
    const copy = await stillCopy(stage, prefix);
    copy.removeAttribute("style");
    copy.removeAttribute("inert");
    return copy;
  } finally {
    root.unmount();
    stage.remove();
  }
}

/** Renders a few messages at a time, so that a long conversation needs little memory. */
async function drawRows(rows: readonly SharedRow[], width: number, places: Places, signal?: AbortSignal) {
  const host: RichContentHost = { ...places, isStill: true };
  const copies: HTMLElement[] = [];
  while (copies.length < rows.length && !signal?.aborted) {
    const next = rows.slice(copies.length, copies.length + ROWS_AT_ONCE);
    copies.push(...(await Promise.all(next.map((row) => drawMessage(row, width, host)))));
  }
  return copies;
}

function metaElement(page: Document, attributes: Readonly<Record<string, string>>): HTMLElement {
  const meta = page.createElement("meta");
  for (const [name, value] of Object.entries(attributes)) meta.setAttribute(name, value);
  return meta;
}

function headerOf(page: Document, title: string, payload: SharePayload, mark: string): HTMLElement {
  const header = page.createElement("header");
  const heading = page.createElement("h1");
  const origin = page.createElement("p");
  heading.textContent = title;
  origin.textContent = [payload.title, DATE.format(payload.createdAt), mark].filter(Boolean).join(" · ");
  header.append(heading, origin);
  return header;
}

export async function buildConversationPage(
  title: string,
  payload: SharePayload,
  mark: string,
  places: Places,
  signal?: AbortSignal,
): Promise<string> {
  const { rows, theme, fontFamily, color, backgroundColor } = payload.conversation;
  const width = Math.max(payload.conversation.width, MIN_WIDTH);
  const page = document.implementation.createHTMLDocument(title);
  const { documentElement: html, head, body } = page;
  html.lang = document.documentElement.lang;
  Object.assign(html.dataset, document.documentElement.dataset, theme && { uiTheme: theme });
  const main = page.createElement("main");
  main.className = "conversation";
  main.style.setProperty("--width", `${width}px`);
  main.append(headerOf(page, title, payload, mark), ...(await drawRows(rows, width, places, signal)));
  Object.assign(body.style, { fontFamily, color, backgroundColor });
  body.append(main);

  const styles = page.createElement("style");
  styles.textContent = `${await usedStyles(page)}\n${pageLook}`;
  head.prepend(
    metaElement(page, { charset: "utf-8" }),
    metaElement(page, { "http-equiv": "Content-Security-Policy", content: POLICY }),
    metaElement(page, { name: "viewport", content: "width=device-width" }),
  );
  head.append(styles);
  return `<!doctype html>${html.outerHTML}`;
}
