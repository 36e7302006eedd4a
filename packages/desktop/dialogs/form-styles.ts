/** The look of dialogs and menus. */
export const FORM_STYLES = `
dialog, menu { color-scheme: light dark; color: CanvasText; background: Canvas;
  font: 14px/1.5 "Segoe UI", "PingFang SC", "Microsoft YaHei", "Noto Sans SC", "Noto Sans CJK SC", sans-serif;
  border: 1px solid #8884; border-radius: 10px; box-shadow: 0 12px 40px #0004; box-sizing: border-box; }
dialog { width: 440px; padding: 20px; accent-color: #0b62db; }
dialog :is(footer button, [type="radio"], [type="checkbox"]):focus-visible { outline: 2px solid #0b62db; outline-offset: 2px; }
dialog:has(select[size]) { width: 680px; }
dialog::backdrop { background: #0005; }
dialog[data-tone="warning"] { border-top: 4px solid #e6a23c; }
dialog[data-tone="error"] { border-top: 4px solid #d9534f; }
dialog h1 { font-size: 16px; margin: 0 0 12px; }
dialog p { margin: 8px 0; white-space: pre-wrap; overflow-wrap: anywhere; }
dialog .detail { opacity: 0.7; }
dialog label { display: flex; align-items: center; gap: 8px; margin: 8px 0; white-space: nowrap; }
dialog label:has([type="radio"], [type="checkbox"]) { user-select: none; }
dialog label:has([type="radio"]) + label:has([type="checkbox"]) { float: left; margin: 13px 0 0; }
dialog input[type="text"], dialog select { flex: 1; width: 100%; font: inherit; padding: 4px 6px; }
dialog option { padding: 2px 4px; }
dialog footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 16px; }
dialog button { font: inherit; min-width: 76px; padding: 5px 14px; border: 1px solid #8886; border-radius: 6px; }
dialog footer button { background: none; }
dialog footer button:hover { background: #8882; }
dialog footer button.default { background: #0b62db; border-color: #0b62db; color: white; }
dialog footer button.default:hover { background: #0953ba; }
dialog:has(menu) { all: unset; position: fixed; }
dialog:has(menu)::backdrop { background: none; }
menu { margin: 0; padding: 4px; white-space: nowrap; }
dialog menu button { display: block; width: 100%; border: 0; background: none; text-align: start; outline: 0; }
dialog menu button:enabled:is(:hover, :focus-visible) { background: #8883; }
menu hr { border: 0; border-top: 1px solid #8884; }
`;
