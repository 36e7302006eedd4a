/** What is drawn on the page, as HTML that needs neither scripts nor the page. */
import { redactSharedField } from "../../../../shared/conversation/index.ts";
import { isPortableAddress } from "../../../rich-content/index.ts";
import { carryAddress, carryPicture } from "./carried-resources.ts";
import { t } from "./texts.ts";

const IN_STYLE = /url\("([^"]+)"\)/;
const CHOICES = "[aria-pressed], [role=checkbox], [role=switch], [role=radio]";
/** What tells of a choice, and how it looks. */
const KEPT_OF_CHOICES = ["class", "data-variant", "role", "aria-label", "aria-pressed", "aria-checked"];

/** `prefix` keeps its notes apart from those of other messages. */
export async function stillCopy(drawn: HTMLElement, prefix: string): Promise<HTMLElement> {
  const copy = document.importNode(drawn, true);
  for (const button of copy.querySelectorAll("button")) settleButton(button);
  await Promise.all([
    carryPictures(drawn, copy),
    ...Array.from(copy.querySelectorAll("image"), carryChartPicture),
    ...Array.from(copy.querySelectorAll("[style]"), carryMask),
  ]);
  for (const chart of copy.querySelectorAll("[data-echarts-block]")) letShrink(chart);
  for (const frame of copy.querySelectorAll("iframe")) frame.replaceWith(drawingIn(frame) ?? leftOut());
  for (const player of copy.querySelectorAll("audio, video, canvas")) player.replaceWith(leftOut());
  for (const field of copy.querySelectorAll("input, textarea, select")) field.setAttribute("disabled", "");
  for (const name of copy.querySelectorAll("dt")) maskField(name);
  for (const link of copy.querySelectorAll("a")) settleLink(link, prefix);
  // That of a file may tell where it lies.
  for (const titled of copy.querySelectorAll("[title*='/'], [title*='\\\\']")) titled.removeAttribute("title");
  for (const note of copy.querySelectorAll('[id^="user-content-"]')) note.id = prefix + note.id;
  return copy;
}

/** Whether it shows an answer of a form. Lists to choose from are named, and say what was chosen. */
function isChoice(button: HTMLButtonElement): boolean {
  return button.matches(CHOICES) || (button.matches("[aria-haspopup][aria-label]") && button.textContent !== "");
}

/** What a form offers stays, and a picture that a click would enlarge. */
function settleButton(button: HTMLButtonElement): void {
  const { parentElement } = button;
  if (isChoice(button)) {
    const still = document.createElement("span");
    for (const name of KEPT_OF_CHOICES.filter((name) => button.hasAttribute(name)))
      still.setAttribute(name, button.getAttribute(name) ?? "");
    still.append(...button.childNodes);
    button.replaceWith(still);
  } else button.replaceWith(...button.querySelectorAll("img"));
  // It was a row of buttons.
  if (parentElement?.childNodes.length === 0) parentElement.remove();
}

/** Both trees hold the same pictures, but only those on the page have been loaded and laid out. */
async function carryPictures(drawn: HTMLElement, copy: HTMLElement): Promise<void> {
  const copies = [...copy.querySelectorAll("img")];
  await Promise.all(
    Array.from(drawn.querySelectorAll("img"), async (picture, at) => {
      const address = await carryPicture(picture);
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

async function carryChartPicture(image: SVGImageElement): Promise<void> {
  const carried = await carryAddress(image.href.baseVal);
  if (carried) image.setAttribute("href", carried);
  else image.remove();
}

/** The library gives a chart the size that it was drawn at. */
function letShrink(chart: Element): void {
  const svg = chart.querySelector("svg");
  if (!svg) return;
  const { width, height } = svg;
  svg.setAttribute("viewBox", `0 0 ${width.baseVal.value} ${height.baseVal.value}`);
  svg.setAttribute("style", "display:block;width:100%;height:auto");
  chart.removeAttribute("style");
  chart.replaceChildren(svg);
}

async function carryMask(element: Element): Promise<void> {
  const style = element.getAttribute("style") ?? "";
  const address = IN_STYLE.exec(style)?.[1];
  const carried = address && !address.startsWith("data:") && (await carryAddress(address));
  if (carried) element.setAttribute("style", style.replace(IN_STYLE, `url("${carried}")`));
}

/** Drawings lie in frames of their own, which the page can't look into, but whose source it has written. */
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

/** Links to files and screens of this computer lead nowhere on another, and would tell what lies on it. */
function settleLink(link: HTMLAnchorElement, prefix: string): void {
  const address = link.getAttribute("href") ?? "";
  if (address.startsWith("#")) link.setAttribute("href", `#${prefix}${address.slice(1)}`);
  else if (!isPortableAddress(address)) {
    const words = document.createElement("span");
    words.append(...link.childNodes);
    link.replaceWith(words);
  }
}
