/** Describes the boxes, texts and pictures of an HTML page, from which a slide is made. */
import type { LocalFile } from "../../../shared/conversation/index.ts";
import { askPage } from "../../rich-content/index.ts";
import type { CallBackend } from "../host.ts";
import { assemblePage } from "./assemble.ts";
import { scriptUrl } from "./page-scripts.ts";

const [WIDTH, HEIGHT] = [1280, 720];

/**
 * This function is executed within the page, so it can't use anything from this module. Positions are in px of the
 * page, and the result is in painting order.
 */
function describePage() {
  const GENERIC_FONT =
    /^(system-ui|-apple-system|BlinkMacSystemFont|ui-.*|sans-serif|serif|monospace|cursive|fantasy)$/i;
  interface Place {
    readonly x: number;
    readonly y: number;
    readonly w: number;
    readonly h: number;
  }
  type Drawn = Place & Readonly<Record<string, unknown>>;
  const drawn: { readonly layer: number; readonly element: Drawn | Promise<Drawn | undefined> }[] = [];

  const palette = document.createElement("canvas").getContext("2d", { willReadFrequently: true });
  /** Converts any CSS colour. Undefined if it is transparent. */
  function colorOf(css: string, opacity: number): string | undefined {
    if (!palette) return undefined;
    palette.canvas.width = 1;
    palette.fillStyle = css;
    palette.fillRect(0, 0, 1, 1);
    const [red = 0, green = 0, blue = 0, alpha = 0] = palette.getImageData(0, 0, 1, 1).data;
    const shown = Math.round(alpha * opacity);
    const hex = (part: number) => part.toString(16).padStart(2, "0");
    return shown > 0 ? `#${[red, green, blue].map(hex).join("")}${shown < 255 ? hex(shown) : ""}` : undefined;
  }

  /**
   * Draws a picture as a PNG, or as a JPEG if it has no transparency, since a PNG of a photo would be many times
   * larger.
   */
  async function picture(url: string, place: Place): Promise<Drawn | undefined> {
    const image = new Image();
    image.src = url;
    try {
      await image.decode();
      const canvas = document.createElement("canvas");
      const scale = Math.min(2, 2560 / Math.max(place.w, place.h));
      canvas.width = Math.max(1, Math.round(place.w * scale));
      canvas.height = Math.max(1, Math.round(place.h * scale));
      const context = canvas.getContext("2d");
      context?.drawImage(image, 0, 0, canvas.width, canvas.height);
      const corner = context?.getImageData(0, 0, 1, 1).data[3];
      const isPhotograph =
        /^data:image\/jpe?g/i.test(url) || (corner === 255 && place.w >= innerWidth && place.h >= innerHeight);
      return { type: "image", ...place, url: canvas.toDataURL(isPhotograph ? "image/jpeg" : "image/png", 0.9) };
    } catch {
      // A picture that can't be read is left out.
      return undefined;
    }
  }

  /** Draws the background of an element, with gradients, pictures and rounded corners, in a canvas of its own. */
  function painted(style: CSSStyleDeclaration, place: Place, opacity: number): Promise<Drawn | undefined> {
    const looks = [
      "background-image",
      "background-size",
      "background-position",
      "background-repeat",
      "background-color",
    ];
    const box = document.createElement("div");
    box.style.cssText = `width:${place.w}px;height:${place.h}px;border-radius:${style.borderRadius};opacity:${opacity}`;
    for (const name of looks) box.style.setProperty(name, style.getPropertyValue(name));
    const html = new XMLSerializer().serializeToString(box);
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${place.w}" height="${place.h}"><foreignObject width="100%" height="100%">${html}</foreignObject></svg>`;
    return picture(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`, place);
  }

  function drawBox(style: CSSStyleDeclaration, place: Place, opacity: number, layer: number): void {
    if (place.w < 1 && place.h < 1) return;
    if (style.backgroundImage !== "none") {
      drawn.push({ layer, element: painted(style, place, opacity) });
      return;
    }
    const fill = colorOf(style.backgroundColor, opacity);
    const sides = (["Top", "Right", "Bottom", "Left"] as const).map((side) => {
      const width = style[`border${side}Style`] === "none" ? 0 : Number.parseFloat(style[`border${side}Width`]);
      const color = width > 0 ? colorOf(style[`border${side}Color`], opacity) : undefined;
      return { side, width: color ? width : 0, color };
    });
    const [top] = sides;
    const isFramed =
      top && top.width > 0 && sides.every(({ width, color }) => width === top.width && color === top.color);
    const stroke = isFramed ? { color: top.color, widthPt: top.width * 0.75 } : undefined;
    const radius = Number.parseFloat(style.borderTopLeftRadius) || 0;
    const share = style.borderTopLeftRadius.endsWith("%") ? radius / 100 : radius / Math.min(place.w, place.h);
    const isRound = share >= 0.5 && Math.abs(place.w - place.h) < 2;
    const shape = isRound
      ? { shape: "ellipse" }
      : share > 0
        ? { shape: "roundRect", radius: share * Math.min(place.w, place.h) }
        : { shape: "rect" };
    if (fill || stroke) drawn.push({ layer, element: { type: "shape", ...place, ...shape, fill, stroke } });
    if (isFramed) return;
    for (const { side, width, color } of sides) {
      if (width === 0) continue;
      const isAcross = side === "Top" || side === "Bottom";
      const x = side === "Right" ? place.x + place.w - width : place.x;
      const y = side === "Bottom" ? place.y + place.h - width : place.y;
      const line = { x, y, w: isAcross ? place.w : width, h: isAcross ? width : place.h };
      drawn.push({ layer, element: { type: "shape", shape: "rect", ...line, fill: color } });
    }
  }

  /** Draws the pseudo-elements of an element. These are mostly bars and dots with absolute positions. */
  function drawAdded(element: Element, which: "::before" | "::after", opacity: number, layer: number): string {
    const style = getComputedStyle(element, which);
    if (style.content === "none" || style.content === "normal" || style.display === "none") return "";
    const text = /^"(.*)"$/s.exec(style.content)?.[1] ?? "";
    if (style.position !== "absolute") return text;
    let holder: Element | null = element;
    while (holder && getComputedStyle(holder).position === "static") holder = holder.parentElement;
    const around = (holder ?? document.documentElement).getBoundingClientRect();
    const [x, y, w, h] = [style.left, style.top, style.width, style.height].map((side) => Number.parseFloat(side) || 0);
    drawBox(style, { x: around.x + (x ?? 0), y: around.y + (y ?? 0), w: w ?? 0, h: h ?? 0 }, opacity, layer);
    return "";
  }

  interface Run {
    readonly text: string;
    readonly [look: string]: unknown;
  }

  function runOf(text: string, style: CSSStyleDeclaration, opacity: number): Run {
    const font = style.fontFamily
      .split(",")
      .map((name) => name.trim().replace(/^["']|["']$/g, ""))
      .find((name) => name && !GENERIC_FONT.test(name));
    const cased = { uppercase: text.toUpperCase(), lowercase: text.toLowerCase() }[style.textTransform] ?? text;
    return {
      text: style.whiteSpace.startsWith("pre") ? cased : cased.replace(/\s+/g, " "),
      sizePt: Number.parseFloat(style.fontSize) * 0.75,
      bold: Number(style.fontWeight) >= 600,
      italic: style.fontStyle === "italic",
      color: colorOf(style.color, opacity),
      ...(font && { font, eaFont: font }),
    };
  }

  /** Draws adjacent nodes of a line of text in `block`. */
  function drawText(block: Element, nodes: readonly Node[], opacity: number, layer: number, added: string): void {
    const style = getComputedStyle(block);
    const lines: Run[][] = [[]];
    const read = (node: Node, look: CSSStyleDeclaration) => {
      if (node instanceof Text) lines.at(-1)?.push(runOf(node.data, look, opacity));
      else if (node instanceof HTMLBRElement) lines.push([]);
      else if (node instanceof Element) for (const child of node.childNodes) read(child, getComputedStyle(node));
    };
    if (added) lines[0]?.push(runOf(added, style, opacity));
    for (const node of nodes) read(node, style);
    if (!lines.some((runs) => runs.some(({ text }) => text.trim()))) return;
    const range = document.createRange();
    range.setStartBefore(nodes[0] ?? block);
    range.setEndAfter(nodes.at(-1) ?? block);
    const said = range.getBoundingClientRect();
    const box = block.getBoundingClientRect();
    const size = Number.parseFloat(style.fontSize);
    const lineHeight = Number.parseFloat(style.lineHeight) || size * 1.2;
    const isOneLine = said.height < lineHeight * 1.6 && lines.length === 1;
    const align = { center: "center", right: "right", end: "right", justify: "justify" }[style.textAlign] ?? "left";
    // Other programs may set the same text a little wider.
    const room = isOneLine ? said.width * 0.12 + size / 2 : said.width * 0.02 + 2;
    const width = isOneLine
      ? said.width
      : Math.max(said.width, box.width - Number.parseFloat(style.paddingLeft) - Number.parseFloat(style.paddingRight));
    const start = isOneLine || align === "center" ? said.x - (width - said.width) / 2 : said.x;
    const x = start - (align === "center" ? room / 2 : align === "right" ? room : 0);
    const isPoint = style.display === "list-item" && style.listStyleType !== "none" && block.firstChild === nodes[0];
    const number =
      isPoint && style.listStyleType === "decimal" ? [...(block.parentElement?.children ?? [])].indexOf(block) + 1 : 0;
    if (number > 0) lines[0]?.unshift(runOf(`${number}. `, style, opacity));
    const bullet = isPoint && number === 0;
    const trimmed = lines.map((runs) => {
      const kept = runs.filter(({ text }) => text !== "");
      return kept.map((run, at) => ({
        ...run,
        text: (at === 0 ? run.text.trimStart() : run.text).replace(at === kept.length - 1 ? /\s+$/ : /$^/, ""),
      }));
    });
    drawn.push({
      layer,
      element: {
        type: "text",
        x: bullet ? x - 24 : x,
        y: said.y,
        w: width + room + (bullet ? 24 : 0),
        h: said.height,
        paragraphs: trimmed.map((runs) => ({
          runs,
          align,
          bullet,
          ...(!isOneLine && { lineSpacingPct: (lineHeight / size / 1.2) * 100 }),
        })),
      },
    });
  }

  /** Whether a node is part of the text around it, without a box of its own. */
  function isInline(node: Node): boolean {
    if (node instanceof Text) return true;
    if (!(node instanceof HTMLElement) || node instanceof HTMLImageElement || node instanceof HTMLCanvasElement)
      return false;
    const { display, backgroundColor, backgroundImage, borderBottomWidth } = getComputedStyle(node);
    const isBare = !colorOf(backgroundColor, 1) && backgroundImage === "none" && borderBottomWidth === "0px";
    return display === "inline" && isBare && [...node.childNodes].every(isInline);
  }

  function walk(element: Element, above: number, opacityAbove: number): void {
    const style = getComputedStyle(element);
    const opacity = opacityAbove * Number(style.opacity);
    if (style.display === "none" || opacity === 0 || /^(SCRIPT|STYLE|NOSCRIPT|TEMPLATE)$/.test(element.tagName)) return;
    const { x, y, width: w, height: h } = element.getBoundingClientRect();
    const place = { x, y, w, h };
    const layer = style.position !== "static" && style.zIndex !== "auto" ? above + Number(style.zIndex) : above;
    const isShown = style.visibility === "visible";
    if (isShown && element instanceof SVGElement) {
      const copy = element.cloneNode(true) as SVGElement;
      copy.setAttribute("width", `${w}`);
      copy.setAttribute("height", `${h}`);
      copy.style.color = style.color;
      copy.style.fill = style.fill;
      const svg = new XMLSerializer().serializeToString(copy);
      drawn.push({ layer, element: picture(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`, place) });
      return;
    }
    if (isShown && element !== document.documentElement) drawBox(style, place, opacity, layer);
    const picturesUrl =
      element instanceof HTMLImageElement
        ? element.currentSrc
        : element instanceof HTMLCanvasElement
          ? element.toDataURL()
          : "";
    if (isShown && picturesUrl) drawn.push({ layer, element: picture(picturesUrl, place) });
    let added = isShown ? drawAdded(element, "::before", opacity, layer) : "";
    let line: Node[] = [];
    const endLine = () => {
      if (isShown && (line.length > 0 || added)) drawText(element, line, opacity, layer, added);
      line = [];
      added = "";
    };
    for (const child of element.childNodes) {
      if (isInline(child)) line.push(child);
      else if (child instanceof Element) {
        if (child instanceof HTMLBRElement && line.length > 0) line.push(child);
        else {
          if (line.length > 0) endLine();
          walk(child, layer, opacity);
        }
      }
    }
    endLine();
    if (isShown) drawAdded(element, "::after", opacity, layer);
  }

  async function describe() {
    await document.fonts.ready;
    for (const animation of document.getAnimations())
      if (animation.effect?.getComputedTiming().endTime !== Infinity) animation.finish();
    // Charts need some time for drawing themselves.
    const pause = document.querySelector("canvas") ? 1500 : 100;
    await new Promise((resolve) => setTimeout(resolve, pause));
    walk(document.documentElement, 0, 1);
    const elements = await Promise.all(drawn.map(async ({ layer, element }) => ({ layer, element: await element })));
    const background = colorOf(getComputedStyle(document.documentElement).backgroundColor, 1);
    return {
      background,
      elements: elements.sort((one, other) => one.layer - other.layer).flatMap(({ element }) => element ?? []),
    };
  }
  describe().then(
    (page) => parent.postMessage({ drawnPage: page }, "*"),
    () => parent.postMessage({ drawnPage: null }, "*"),
  );
}

const TIMEOUT_MS = 20_000;

/**
 * Renders the page in an invisible frame, and returns its description, which becomes a slide unchanged. Null for a page
 * that can't be drawn.
 */
export async function drawnPage(call: CallBackend, file: LocalFile): Promise<unknown> {
  const { html } = await assemblePage(call, file);
  const script = `<script src="${scriptUrl(`addEventListener("load", ${describePage});`)}"></script>`;
  return (await askPage(`${html}${script}`, { width: WIDTH, height: HEIGHT }, TIMEOUT_MS)) ?? null;
}
