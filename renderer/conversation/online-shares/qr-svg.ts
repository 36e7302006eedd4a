import { encode } from "uqr";

export const QR_SIDE = 480;
export const QR_MARGIN = 48;

const INK = "#252525";
const FINDER = 7;

/** The part of the code's width that a picture in its middle may cover. Error correction makes up for that. */
const OVERLAY_SHARE = 0.2;

function square(x: number, y: number, side: number, radius: number, fill?: string): string {
  return `<rect x="${x}" y="${y}" width="${side}" height="${side}" rx="${radius}"${fill ? ` fill="${fill}"` : ""}/>`;
}

function overlayOf(pictureUrl: string): string {
  const side = Math.round((QR_SIDE - 2 * QR_MARGIN) * OVERLAY_SHARE);
  const at = (QR_SIDE - side) / 2;
  const href = pictureUrl.replace(/[&<"]/g, (character) => `&#${character.charCodeAt(0)};`);
  const picture = `<image x="${at + 6}" y="${at + 6}" width="${side - 12}" height="${side - 12}" href="${href}"/>`;
  return square(at, at, side, 12, "#fff") + picture;
}

/**
 * Draws a QR code. `overlayUrl` must be a data address, because an SVG that is used as an image can't load anything.
 */
export function buildShareQrSvg(text: string, overlayUrl?: string): string {
  const { data, size } = encode(text, { ecc: "H", border: 0 });
  const far = size - FINDER;
  const corners = [
    [0, 0],
    [far, 0],
    [0, far],
  ] as const;
  const isInFinder = (x: number, y: number) => (y < FINDER ? x < FINDER || x >= far : y >= far && x < FINDER);
  const modules = data.flatMap((row, y) =>
    row.flatMap((isDark, x) => (isDark && !isInFinder(x, y) ? square(x, y, 1, 0.08) : [])),
  );
  const finders = corners.map(
    ([x, y]) => square(x, y, FINDER, 1.2) + square(x + 1, y + 1, 5, 0.7, "#fff") + square(x + 2, y + 2, 3, 0.4),
  );
  const transform = `translate(${QR_MARGIN} ${QR_MARGIN}) scale(${(QR_SIDE - 2 * QR_MARGIN) / size})`;
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${QR_SIDE}" height="${QR_SIDE}" viewBox="0 0 ${QR_SIDE} ${QR_SIDE}">`,
    square(0, 0, QR_SIDE, 0, "#fff"),
    `<g transform="${transform}" fill="${INK}">${modules.join("")}${finders.join("")}</g>`,
    overlayUrl ? overlayOf(overlayUrl) : "",
    "</svg>",
  ].join("");
}
