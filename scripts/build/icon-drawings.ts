/** Our own pictures, as SVG text. */
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { BODY, STAR } from "../../pet/shapes.ts";
import { ICONS, type IconName } from "../../renderer/ui-kit/icons/icon-table.ts";

/** A grey that is readable on light and dark backgrounds, since a picture file can't know the theme. */
const NEUTRAL = "#7A8494";

function svg(width: number, height: number, content: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${content}</svg>`;
}

function placed(name: IconName, color: string, x: number, y: number, size: number, strokeWidth = 1.75): string {
  const icon = renderToStaticMarkup(createElement(ICONS[name], { color, strokeWidth }));
  return `<g transform="translate(${x} ${y}) scale(${size / 24})">${icon}</g>`;
}

function gradient(id: string, from: string, to: string): string {
  return `<linearGradient id="${id}" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>`;
}

export function glyph(name: IconName, color = NEUTRAL): string {
  return svg(24, 24, placed(name, color, 0, 0, 24));
}

export function frame(across: number, down: number): string {
  const scale = 18 / Math.max(across, down);
  const [width, height] = [across * scale, down * scale];
  const box = `x="${12 - width / 2}" y="${12 - height / 2}" width="${width}" height="${height}"`;
  return svg(24, 24, `<rect ${box} rx="2" fill="none" stroke="${NEUTRAL}" stroke-width="1.75"/>`);
}

export function fileIcon(name: IconName, color: string): string {
  const sheet = `<path d="M8 2h12l8 8v17a3 3 0 0 1-3 3H8a3 3 0 0 1-3-3V5a3 3 0 0 1 3-3z" fill="${color}"/>`;
  const fold = '<path d="M20 2l8 8h-6a2 2 0 0 1-2-2z" fill="#fff" opacity=".45"/>';
  return svg(32, 32, sheet + fold + placed(name, "#fff", 10, 13, 13, 2.5));
}

export function badge(name: IconName, color: string): string {
  return svg(128, 128, `<rect width="128" height="128" rx="28" fill="${color}"/>${placed(name, "#fff", 28, 28, 72)}`);
}

export function avatar(name: IconName, color: string): string {
  // There is no outline, since that would look like a flaw in a small picture.
  const light = `${gradient("light", "#fff", color)}<rect width="128" height="128" fill="url(#light)" opacity=".24"/>`;
  return svg(
    128,
    128,
    `<rect width="128" height="128" fill="${color}"/>${light}${placed(name, "#fff", 32, 32, 64, 2)}`,
  );
}

/**
 * The assistant's avatar. It has the face of the desktop pet, with larger eyes, since it is mostly shown in a small
 * size.
 */
export const ASSISTANT = svg(
  128,
  128,
  `${gradient("ground", "#E6F1FF", "#BBD8FF")}<radialGradient id="body" cx=".38" cy=".26" r=".85"><stop stop-color="#8FC7FF"/><stop offset=".45" stop-color="#4791FB"/><stop offset="1" stop-color="#1D4FD8"/></radialGradient>
<rect width="128" height="128" fill="url(#ground)"/><g transform="translate(-68 -28) scale(1.2)"><path d="M110 62q-1-10 7-15" fill="none" stroke="#3F86F5" stroke-width="4" stroke-linecap="round"/>
<path d="${BODY}" fill="url(#body)"/><ellipse cx="89" cy="75" rx="12" ry="6" fill="#fff" opacity=".3" transform="rotate(-36 89 75)"/><path transform="translate(121 42) scale(1.15)" d="${STAR}" fill="#FFC93C"/>
<g fill="#0D1D4D"><ellipse cx="94" cy="97" rx="7" ry="9.5"/><ellipse cx="126" cy="97" rx="7" ry="9.5"/></g><g fill="#fff"><circle cx="96.6" cy="93" r="2.8"/><circle cx="128.6" cy="93" r="2.8"/></g>
<g fill="#FF9DB0" opacity=".65"><ellipse cx="80" cy="110" rx="6" ry="3.8"/><ellipse cx="140" cy="110" rx="6" ry="3.8"/></g><path d="M103 111q7 7 14 0" fill="none" stroke="#0D1D4D" stroke-width="3.2" stroke-linecap="round"/></g>`,
);

export function emptyPicture(name: IconName): string {
  const ground = `<g fill="${NEUTRAL}"><circle cx="60" cy="62" r="50" opacity=".14"/><circle cx="110" cy="20" r="5" opacity=".3"/><circle cx="8" cy="100" r="3" opacity=".3"/></g>`;
  return svg(120, 120, ground + placed(name, NEUTRAL, 32, 34, 56, 1.5));
}

/** The logo's symbol, the letter L with a spark of light. */
const MARK_SHAPES = `${gradient("mark", "#3D9BFF", "#1247D6")}<rect width="56" height="56" rx="14" fill="url(#mark)"/>
<path d="M17 15v19a7 7 0 0 0 7 7h16" fill="none" stroke="#fff" stroke-width="6" stroke-linecap="round"/>
<path d="M35 12q1.5 8.5 10 10-8.5 1.5-10 10-1.5-8.5-10-10 8.5-1.5 10-10z" fill="#FFD76A"/>`;

export const MARK = svg(56, 56, MARK_SHAPES);

/** The logo. The name is drawn as paths, so that no font is needed. */
export const LOGO = svg(
  248,
  56,
  `${MARK_SHAPES}<g fill="none" stroke="#2F7BEA" stroke-width="5" stroke-linecap="round" stroke-linejoin="round">
<path d="M75 12v31h16M100 22v12a9 9 0 0 0 18 0V22M128 43V30a8 8 0 0 1 16 0v13M144 30a8 8 0 0 1 16 0v13M190 22v21M201 43V32a10 10 0 0 1 10-10"/>
<circle cx="179.5" cy="32.5" r="10.5"/><circle cx="228.5" cy="32.5" r="10.5"/></g>`,
);

export const VERSION_BACKGROUND = svg(
  360,
  360,
  `<radialGradient id="glow" cx=".85" cy="0" r=".8"><stop stop-color="#3D9BFF" stop-opacity=".28"/><stop offset="1" stop-color="#3D9BFF" stop-opacity="0"/></radialGradient><rect width="360" height="360" fill="url(#glow)"/>`,
);
