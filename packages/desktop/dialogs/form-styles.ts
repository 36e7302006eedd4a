/** The icons as outlines in a square of 24 units, like those of the pages. */
const ICONS = {
  ".up": "m5 12 7-7 7 7M12 19V5",
  '[data-kind="folder"]':
    "M20 20a2 2 0 0 0 2-2V8a2 2 0 0 0-2-2h-7.9a2 2 0 0 1-1.69-.9L9.6 3.9A2 2 0 0 0 7.93 3H4a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2Z",
  '[data-kind="file"]':
    "M6 22a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2h8a2.4 2.4 0 0 1 1.7.7l3.6 3.6A2.4 2.4 0 0 1 20 8v12a2 2 0 0 1-2 2zM14 2v5a1 1 0 0 0 1 1h5",
  '[data-kind="desktop"]': "M4 3h16a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2zM8 21h8M12 17v4",
  '[data-kind="documents"]':
    "M6 22a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2h8a2.4 2.4 0 0 1 1.7.7l3.6 3.6A2.4 2.4 0 0 1 20 8v12a2 2 0 0 1-2 2zM14 2v5a1 1 0 0 0 1 1h5M8 13h8M8 17h8",
  '[data-kind="downloads"]': "M12 15V3M21 15v4a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2v-4M7 10l5 5 5-5",
  '[data-kind="drive"]':
    "M22 12H2M5.5 5.1 2 12v6a2 2 0 0 0 2 2h16a2 2 0 0 0 2-2v-6l-3.5-6.9A2 2 0 0 0 16.8 4H7.2a2 2 0 0 0-1.7 1.1zM6 16h.01M10 16h.01",
};

function pictureOf(path: string): string {
  const outline = "fill='none' stroke='black' stroke-width='2' stroke-linecap='round' stroke-linejoin='round'";
  const svg = `<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24' ${outline}><path d='${path}'/></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}

/** The styles of dialogs and menus. They look like those of the pages, whose own styles aren't available here. */
export const FORM_STYLES = `
dialog, menu { --text-2: light-dark(#4e5661, #b4bac4); --accent: light-dark(#0b62db, #6aa8ff); --on-accent: light-dark(#ffffff, #0b1220);
  --ground: light-dark(#f5f6f8, #16181c); --soft: light-dark(#e8f1ff, #1b2f4f); --rule: light-dark(#e8e8e8, #33383f); --focus: light-dark(#1476ff, #6aa8ff);
  --line: light-dark(#858d9973, #6f788573); --hover: light-dark(#1f23290f, #e8eaed0f); --edge: light-dark(#0f141c0f, #ffffff1a);
  color-scheme: light dark; color: light-dark(#1f2329, #e8eaed); background: light-dark(#ffffff, #272b32);
  font: 14px/22px "Segoe UI", "PingFang SC", "Microsoft YaHei", "Noto Sans SC", "Noto Sans CJK SC", sans-serif;
  border: 0; border-radius: 12px; box-shadow: 0 0 0 1px var(--edge), 0 24px 64px light-dark(#0f141c3d, #0009);
  box-sizing: border-box; -webkit-font-smoothing: antialiased; }
dialog { width: 440px; padding: 20px 24px; accent-color: var(--accent); outline: 0; }
dialog :is(footer button, .up, input, select):focus-visible { outline: 2px solid var(--focus); outline-offset: 1px; }
dialog .folder :is(button, .entries):focus-visible { outline: 2px solid var(--focus); outline-offset: -2px; }
dialog::backdrop { background: light-dark(#0f141c5c, #0000008f); }
dialog h1 { font-size: 16px; font-weight: 600; line-height: 24px; margin: 0 0 8px; overflow-wrap: anywhere; }
dialog[data-tone="error"] h1::before { content: "!" / ""; float: left; width: 20px; margin: 2px 8px 0 0; border-radius: 50%;
  background: light-dark(#c62828, #ff8078); color: var(--on-accent); font-size: 13px; line-height: 20px; text-align: center; }
dialog p { margin: 8px 0 0; white-space: pre-wrap; overflow-wrap: anywhere; }
dialog .detail { color: var(--text-2); }
dialog label { display: flex; align-items: center; gap: 8px; margin: 12px 0 0; white-space: nowrap; }
dialog label:has([type="radio"], [type="checkbox"]) { user-select: none; }
dialog label:has([type="radio"]) + label:has([type="checkbox"]) { float: left; margin: 25px 0 0; }
dialog :is(input[type="text"], select) { flex: 1; width: 100%; box-sizing: border-box; font: inherit; color: inherit;
  background: none; border: 1px solid var(--line); border-radius: 6px; }
dialog :is(input[type="text"], select) { height: 32px; padding: 0 8px; }
dialog option { background: light-dark(#ffffff, #272b32); }
dialog footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 20px; }
dialog button { font: inherit; color: inherit; border: 1px solid var(--line); border-radius: 6px; background: none; }
dialog footer button { min-width: 76px; height: 32px; padding: 0 12px; }
dialog footer button:first-child { order: 1; }
dialog footer button:hover { background: var(--hover); }
dialog footer button.default { background: var(--accent); border-color: transparent; color: var(--on-accent); }
dialog footer button.default:hover { background: color-mix(in srgb, light-dark(#1f2329, #e8eaed) 8%, var(--accent)); }
dialog:has(menu) { all: unset; position: fixed; }
dialog:has(menu)::backdrop { background: none; }
menu { margin: 0; padding: 4px; white-space: nowrap; border-radius: 8px; box-shadow: 0 0 0 1px var(--edge), 0 8px 24px light-dark(#0f141c1f, #0000007a); }
dialog menu button { display: block; width: 100%; padding: 5px 12px; border: 0; text-align: start; outline: 0; }
dialog menu button:enabled:is(:hover, :focus-visible) { background: var(--hover); }
menu hr { margin: 4px 0; border: 0; border-top: 1px solid var(--line); }
dialog:has(.folder) { width: 760px; }
dialog:has(.folder) .detail { color: light-dark(#c62828, #ff8078); }
dialog:has(.folder) label { display: grid; grid-template-columns: 44px minmax(0, 1fr); }
.location { display: flex; gap: 8px; margin-top: 12px; }
.location label { flex: 1; margin: 0; }
.location .up { order: 1; width: 32px; height: 32px; padding: 0; }
.location .up:enabled:hover { background: var(--hover); }
.location .up:disabled { opacity: 0.45; }
.folder { display: grid; grid-template-columns: 136px minmax(0, 1fr); height: min(352px, 100vh - 310px); min-height: 120px; margin-top: 12px;
  overflow: hidden; border: 1px solid var(--rule); border-radius: 8px; font-size: 13px; line-height: 20px; user-select: none; }
.folder button { border: 0; font: inherit; text-align: start; }
.folder nav { padding: 4px; overflow: auto; border-inline-end: 1px solid var(--rule); background: var(--ground); }
.folder nav button { display: flex; align-items: center; gap: 8px; width: 100%; height: 32px; padding: 0 8px; overflow: hidden; white-space: nowrap; }
.folder nav button:hover { background: var(--hover); }
.folder nav button[aria-current] { background: var(--soft); }
.folder [role="grid"] { display: flex; flex-direction: column; min-width: 0; }
.folder [role="row"] { display: grid; grid-template-columns: minmax(0, 1fr) 136px 72px; align-items: center; }
.folder .heads { flex: none; padding: 0 14px 0 4px; border-bottom: 1px solid var(--rule); color: var(--text-2); }
.folder [role="columnheader"] button { width: 100%; height: 32px; padding: 0 8px; color: inherit; font-weight: 600; }
.folder [role="columnheader"] button:hover { background: var(--hover); }
.folder [aria-sort="ascending"] button::after { content: " ↑" / ""; }
.folder [aria-sort="descending"] button::after { content: " ↓" / ""; }
.folder :is([role="columnheader"], [role="gridcell"]):last-child { text-align: end; }
.folder [role="columnheader"]:last-child button { text-align: end; }
.entries { flex: 1; padding: 4px; overflow: hidden auto; scrollbar-gutter: stable; }
.entries:empty::before { content: attr(aria-label); display: block; padding: 48px 16px; color: var(--text-2); text-align: center; }
.entries [role="row"] { height: 28px; border-radius: 6px; outline: 0; content-visibility: auto; contain-intrinsic-height: 28px; }
.entries [role="row"]:hover { background: var(--hover); }
.entries [role="row"][aria-selected="true"] { background: var(--soft); }
.entries [role="row"]:focus-visible { box-shadow: inset 0 0 0 1px var(--focus); }
.entries [role="gridcell"] { padding: 0 8px; overflow: hidden; color: var(--text-2); font-variant-numeric: tabular-nums; text-overflow: ellipsis; white-space: nowrap; }
.entries [role="gridcell"]:first-child { color: inherit; }
:is(.entries [role="gridcell"]:first-child, .folder nav button, .up)::before { content: ""; display: inline-block; flex: none; width: 16px; height: 16px;
  background: var(--text-2); mask: var(--icon) center / 16px no-repeat; }
.entries [role="gridcell"]:first-child::before { margin-inline-end: 8px; vertical-align: -3px; }
.folder nav button::before, .folder [data-kind="folder"] [role="gridcell"]:first-child::before { background: var(--accent); }
.up::before { vertical-align: -3px; }
.folder ::-webkit-scrollbar { width: 10px; height: 10px; }
.folder ::-webkit-scrollbar-thumb { border: 2px solid transparent; border-radius: 5px; background: var(--line) content-box; }
${Object.entries(ICONS)
  .map(([selector, path]) => `${selector} { --icon: url("${pictureOf(path)}"); }`)
  .join("\n")}
`;
