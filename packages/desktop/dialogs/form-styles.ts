/** The look of dialogs and menus: that of the pages' own, whose tokens don't reach a window's shell. */
export const FORM_STYLES = `
dialog, menu { --text-2: light-dark(#4e5661, #b4bac4); --accent: light-dark(#0b62db, #6aa8ff); --on-accent: light-dark(#ffffff, #0b1220);
  --line: light-dark(#858d9973, #6f788573); --hover: light-dark(#1f23290f, #e8eaed0f); --edge: light-dark(#0f141c0f, #ffffff1a);
  color-scheme: light dark; color: light-dark(#1f2329, #e8eaed); background: light-dark(#ffffff, #272b32);
  font: 14px/22px "Segoe UI", "PingFang SC", "Microsoft YaHei", "Noto Sans SC", "Noto Sans CJK SC", sans-serif;
  border: 0; border-radius: 12px; box-shadow: 0 0 0 1px var(--edge), 0 24px 64px light-dark(#0f141c3d, #0009);
  box-sizing: border-box; -webkit-font-smoothing: antialiased; }
dialog { width: 440px; padding: 20px 24px; accent-color: var(--accent); outline: 0; }
dialog :is(footer button, input, select):focus-visible { outline: 2px solid light-dark(#1476ff, #6aa8ff); outline-offset: 1px; }
dialog:has(select[size]) { width: 680px; }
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
dialog :is(input[type="text"], select:not([size])) { height: 32px; padding: 0 8px; }
dialog select[size] { margin-top: 12px; padding: 4px; }
dialog option { padding: 1px 8px; border-radius: 4px; background: light-dark(#ffffff, #272b32); }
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
`;
