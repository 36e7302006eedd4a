/** Copies rendered messages as HTML that works without scripts and outside this page. */
import { redactSharedField } from "../../../../shared/conversation/index.ts";
import { isPortableAddress } from "../../../rich-content/index.ts";
import { embedAddress, embedPicture } from "./embedded-resources.ts";
import { t } from "./texts.ts";

const IN_STYLE = /url\("([^"]+)"\)/;
const CHOICES = "[aria-pressed], [role=checkbox], [role=switch], [role=radio]";
/** The attributes that show whether something was chosen. */
const KEPT_OF_CHOICES = ["class", "data-variant", "role", "aria-label", "aria-pressed", "aria-checked"];

/** Copies an element. `prefix` makes the ids of its footnotes unique among all messages. */
export async function stillCopy(drawn: HTMLElement, prefix: string): Promise<HTMLElement> {
  const copy = document.importNode(drawn, true);
  for (const button of copy.querySelectorAll("button")) settleButton(button);
  await Promise.all([
    embedPictures(drawn, copy),
    ...Array.from(copy.querySelectorAll("image"), embedChartPicture),
    ...Array.from(copy.querySelectorAll("[style]"), embedMask),
  ]);
  for (const chart of copy.querySelectorAll("[data-echarts-block]")) letShrink(chart);
  for (const frame of copy.querySelectorAll("iframe")) frame.replaceWith(drawingIn(frame) ?? leftOut());
  for (const player of copy.querySelectorAll("audio, video, canvas")) player.replaceWith(leftOut());
  for (const field of copy.querySelectorAll("input, textarea, select")) field.setAttribute("disabled", "");
  for (const name of copy.querySelectorAll("dt")) maskField(name);
  for (const link of copy.querySelectorAll("a")) settleLink(link, prefix);
  // The tooltip of a file may contain its path.
  for (const titled of copy.querySelectorAll("[title*='/'], [title*='\\\\']")) titled.removeAttribute("title");
  for (const note of copy.querySelectorAll('[id^="user-content-"]')) note.id = prefix + note.id;
  return copy;
}

/** Whether a button shows an answer in a form. A list's button counts if it has a name and shows the chosen entry. */
function isChoice(button: HTMLButtonElement): boolean {
  return button.matches(CHOICES) || (button.matches("[aria-haspopup][aria-label]") && button.textContent !== "");
}

/** Replaces a button by plain content. The choices of a form stay, as do pictures that could be enlarged by a click. */
function settleButton(button: HTMLButtonElement): void {
  const { parentElement } = button;
  if (isChoice(button)) {
    const still = document.createElement("span");
    for (const name of KEPT_OF_CHOICES.filter((name) => button.hasAttribute(name)))
      still.setAttribute(name, button.getAttribute(name) ?? "");
    still.append(...button.childNodes);
    button.replaceWith(still);
  } else button.replaceWith(...button.querySelectorAll("img"));
  // The parent was a row of buttons, and is now empty.
  if (parentElement?.childNodes.length === 0) parentElement.remove();
}

/** Embeds the pictures. They are taken from the page, because only there they have been loaded and laid out. */
async function embedPictures(drawn: HTMLElement, copy: HTMLElement): Promise<void> {
  const copies = [...copy.querySelectorAll("img")];
  await Promise.all(
    Array.from(drawn.querySelectorAll("img"), async (picture, at) => {
      const address = await embedPicture(picture);
      const still = copies[at];
      if (address) still?.setAttribute("src", address);
      else still?.replaceWith(wordsFor(picture));
    }),
  );
}

function wordsFor({ alt, src }: HTMLImageElement): Node {
  if (!/^https?:/.test(src) || src.startsWith(location.origin)) return document.createTextNode(alt && `[${alt}]`);
  const link = document.createElement("a");
  link.href = src;
  link.textContent = `[${alt || src}]`;
  return link;
}

async function embedChartPicture(image: SVGImageElement): Promise<void> {
  const embedded = await embedAddress(image.href.baseVal);
  if (embedded) image.setAttribute("href", embedded);
  else image.remove();
}

/** Makes a chart shrink with the page. The library has given it a fixed size. */
function letShrink(chart: Element): void {
  const svg = chart.querySelector("svg");
  if (!svg) return;
  const { width, height } = svg;
  svg.setAttribute("viewBox", `0 0 ${width.baseVal.value} ${height.baseVal.value}`);
  svg.setAttribute("style", "display:block;width:100%;height:auto");
  chart.removeAttribute("style");
  chart.replaceChildren(svg);
}

async function embedMask(element: Element): Promise<void> {
  const style = element.getAttribute("style") ?? "";
  const address = IN_STYLE.exec(style)?.[1];
  const embedded = address && !address.startsWith("data:") && (await embedAddress(address));
  if (embedded) element.setAttribute("style", style.replace(IN_STYLE, `url("${embedded}")`));
}

/**
 * Converts a drawing into a picture. Drawings are in frames that the page can't read, but it has written their source.
 */
function drawingIn(frame: HTMLIFrameElement): HTMLElement | undefined {
  const svg = new DOMParser().parseFromString(frame.srcdoc, "text/html").querySelector("body > svg");
  if (!svg) return undefined;
  const image = document.createElement("img");
  image.alt = frame.title;
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(new XMLSerializer().serializeToString(svg))}`;
  image.className = frame.className;
  image.style.cssText = frame.style.cssText;
  return image;
}

function leftOut(): HTMLElement {
  const note = document.createElement("p");
  note.className = "left-out";
  note.textContent = t.leftOut();
  return note;
}

function maskField(name: Element): void {
  const value = name.nextElementSibling;
  if (!value) return;
  const masked = redactSharedField(name.textContent, value.textContent);
  if (masked !== value.textContent) value.textContent = masked;
}

/**
 * Turns links to files and screens of this computer into text. They wouldn't work for others, and would reveal what is
 * on it.
 */
function settleLink(link: HTMLAnchorElement, prefix: string): void {
  const address = link.getAttribute("href") ?? "";
  if (address.startsWith("#")) link.setAttribute("href", `#${prefix}${address.slice(1)}`);
  else if (!isPortableAddress(address)) {
    const words = document.createElement("span");
    words.append(...link.childNodes);
    link.replaceWith(words);
  }
}
