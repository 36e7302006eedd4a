/** The page of the transparent view that lies over the main window while a close needs the person's word. */
import { createRoot } from "react-dom/client";
import { isOneOf } from "../../shared/index.ts";
import type { PptxCloseDialogBridge } from "../../shared/surfaces/index.ts";
import { applyTheme, THEMES } from "../ui-kit/index.ts";
import { PptxCloseDialog } from "./close-dialog.tsx";

declare const pptxCloseDialog: PptxCloseDialogBridge;

// If the colour scheme of a frame differs from that of its window, the browser gives the frame an opaque background.
document.documentElement.style.colorScheme = "normal";

const root = createRoot(document.getElementById("root") ?? document.body);
let showings = 0;

pptxCloseDialog.subscribe(({ requestId, state, theme, themeClass }) => {
  document.documentElement.className = themeClass;
  applyTheme(isOneOf(theme, THEMES) ? theme : "business");
  root.render(
    <PptxCloseDialog key={++showings} state={state} onChoose={(action) => pptxCloseDialog.choose(requestId, action)} />,
  );
});
