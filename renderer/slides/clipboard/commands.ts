/** Cut, copy and paste apply to the text with the focus, the selected elements, or the slides in the strip. */
import { isTextField, type RibbonGroup } from "../../ui-kit/index.ts";
import { api, canEditSlide, type EditorCommand, type EditorState, hasSelection, isTyping } from "../editor/index.ts";
import { formatPainter } from "../text/index.ts";
import { canDeleteSlides } from "../whole-slides/index.ts";
import { copySelection } from "./copy.ts";
import { type PasteMode, pasteClipboard, pasteSlidesAs } from "./paste.ts";
import { t } from "./texts.ts";

function canCopy(state: EditorState): boolean {
  return isTyping(state) || (canEditSlide(state) && (hasSelection(state) ? !state.enteredGroupId : state.inStrip));
}

function whyUnavailable(state: EditorState): string {
  if (state.master) return t.notInMaster();
  if (state.enteredGroupId) return t.ungroupFirst();
  return state.inStrip ? t.keepOne() : t.selectFirst();
}

function clipboardCommand(name: "cut" | "copy" | "paste", key: string, run: () => unknown): EditorCommand {
  return {
    id: `clipboard.${name}`,
    label: t[name],
    icon: name,
    keys: [key],
    whyUnavailable,
    run: () => (isTextField(document.activeElement) ? api.nativeClipboard(name) : run()),
  };
}

export const cut: EditorCommand = {
  ...clipboardCommand("cut", "Mod+X", () => copySelection(true)),
  enabled: (state) => canCopy(state) && (hasSelection(state) || isTyping(state) || canDeleteSlides(state)),
};

export const copy: EditorCommand = {
  ...clipboardCommand("copy", "Mod+C", () => copySelection(false)),
  enabled: canCopy,
};

export const paste: EditorCommand = {
  ...clipboardCommand("paste", "Mod+V", pasteClipboard),
  enabled: (state) => isTyping(state) || canEditSlide(state),
};

export const CLIPBOARD_ENTRIES = [cut, copy, paste];

export const PASTE_MODES: readonly { mode: PasteMode; label: () => string }[] = [
  { mode: "source", label: t.appPasteOptSource },
  { mode: "theme", label: t.appPasteOptTheme },
  { mode: "picture", label: t.appCtxPasteSlideAsPicture },
];

const SLIDE_PASTES = PASTE_MODES.map(
  ({ mode, label }): EditorCommand => ({
    id: `clipboard.paste.${mode}`,
    label,
    enabled: canEditSlide,
    run: () => pasteSlidesAs(mode),
  }),
);

export const CLIPBOARD_GROUP: RibbonGroup<EditorState> = {
  id: "clipboard",
  label: t.clipboard,
  icon: "paste",
  items: [
    { kind: "split", command: paste, items: [{ kind: "heading", label: t.pasteSlideAs }, ...SLIDE_PASTES] },
    { kind: "stack", items: [cut, copy, formatPainter] },
  ],
};
