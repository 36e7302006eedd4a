/** Our own pictures, as SVG text. */
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { ICONS, type IconName } from "../../renderer/ui-kit/icons/icon-table.ts";

/** Readable on light and dark grounds alike: a picture file cannot see the theme. */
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
  const light = '<circle cx="24" cy="8" r="84" fill="#fff" opacity=".14"/>';
  return svg(
    128,
    128,
    `<rect width="128" height="128" fill="${color}"/>${light}${placed(name, "#fff", 32, 32, 64, 2)}`,
  );
}

export function emptyPicture(name: IconName): string {
  const ground = `<g fill="${NEUTRAL}"><circle cx="60" cy="62" r="50" opacity=".14"/><circle cx="110" cy="20" r="5" opacity=".3"/><circle cx="8" cy="100" r="3" opacity=".3"/></g>`;
  return svg(120, 120, ground + placed(name, NEUTRAL, 32, 34, 56, 1.5));
}

/** An L that holds a spark of light. */
const MARK_SHAPES = `${gradient("mark", "#3D9BFF", "#1247D6")}<rect width="56" height="56" rx="14" fill="url(#mark)"/>
<path d="M17 15v19a7 7 0 0 0 7 7h16" fill="none" stroke="#fff" stroke-width="6" stroke-linecap="round"/>
<path d="M35 12q1.5 8.5 10 10-8.5 1.5-10 10-1.5-8.5-10-10 8.5-1.5 10-10z" fill="#FFD76A"/>`;

export const MARK = svg(56, 56, MARK_SHAPES);

/** The name is drawn in strokes, so that it needs no font. */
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

function poster(from: string, to: string, content: string): string {
  return svg(160, 160, `${gradient("sky", from, to)}<rect width="160" height="160" fill="url(#sky)"/>${content}`);
}

/** A sample of each style that a poster can be asked for in. */
export const POSTER_STYLES = {
  "cartoon-style": poster(
    "#FFE066",
    "#FFB347",
    '<g stroke="#40260F" stroke-width="5" stroke-linecap="round"><circle cx="80" cy="82" r="48" fill="#FFF6DC"/><path d="M62 68v10M98 68v10"/><path d="M60 94a20 18 0 0 0 40 0z" fill="#FF6B6B"/></g>',
  ),
  "flat-illustration": poster(
    "#FFE8D1",
    "#FFE8D1",
    '<circle cx="116" cy="46" r="20" fill="#FF8A5B"/><path d="M-10 160 54 60l66 100z" fill="#2A9D8F"/><path d="m60 160 58-68 58 68z" fill="#264653"/>',
  ),
  "futuristic-tech": poster(
    "#0A1033",
    "#2A1468",
    '<g fill="none" stroke="#3DE0FF" stroke-width="2"><circle cx="80" cy="64" r="30"/><ellipse cx="80" cy="64" rx="52" ry="12"/><path d="M0 116h160M0 134h160M80 116v44M50 116l-30 44M110 116l30 44" opacity=".6"/></g>',
  ),
  "guochao-chinese-style": poster(
    "#C1272D",
    "#8E1620",
    '<circle cx="80" cy="66" r="36" fill="#F4C76B"/><path d="M-10 160v-24a30 30 0 0 1 60 0 30 30 0 0 1 60 0 30 30 0 0 1 60 0v26zM4 138a16 16 0 0 1 32 0M64 138a16 16 0 0 1 32 0M124 138a16 16 0 0 1 32 0" fill="#14555A" stroke="#F4C76B" stroke-width="3"/>',
  ),
  "minimalist-business": poster(
    "#F7F9FC",
    "#E4EAF3",
    '<path d="M24 28h64v8H24zM24 44h40v4H24z" fill="#1F2F4D"/><path d="M64 108h18v28H64zM91 90h18v46H91zM118 66h18v70h-18z" fill="#2F7BEA"/>',
  ),
  "pixel-art": poster(
    "#6EC6FF",
    "#6EC6FF",
    '<path d="M44 32h24v12h24V32h24v12h12v36h-12v12h-12v12H92v12H68v-12H56V92H44V80H32V44h12z" fill="#F0435A"/><path d="M44 44h12v12H44z" fill="#fff"/><path d="M0 136h24v-12h24v12h72v-12h24v12h16v24H0z" fill="#3FA34D"/>',
  ),
  "realistic-photography": poster(
    "#36598C",
    "#FFC48A",
    '<circle cx="110" cy="86" r="14" fill="#FFF3D6"/><path d="m0 96 30-30 18 16 14-10 36 34 62-10v64H0z" fill="#3B4A66" opacity=".8"/><path d="m0 124 44-18 44 20 72-14v48H0z" fill="#1B2436"/>',
  ),
  "watercolor-handdrawn": poster(
    "#FFFDF7",
    "#FBF3E4",
    '<g opacity=".45"><circle cx="62" cy="60" r="32" fill="#F28CA6"/><circle cx="100" cy="66" r="28" fill="#7FB8E8"/><circle cx="78" cy="92" r="26" fill="#F6CE62"/></g><path d="M80 84q-8 34 2 62M79 128q18-4 26-18" fill="none" stroke="#5D8A5A" stroke-width="3" stroke-linecap="round"/>',
  ),
};
