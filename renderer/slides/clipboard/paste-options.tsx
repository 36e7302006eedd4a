/** The button on a slide that has just been pasted, for pasting it in another way. */
import { type SyntheticEvent, useEffect } from "react";
import { Icon, isChrome, keepFocus, Menu } from "../../ui-kit/index.ts";
import { emptyContent } from "../arrange/index.ts";
import { pictureOfFile } from "../drawing/index.ts";
import { currentSlide, editor, selectedNode } from "../editor/index.ts";
import { insertPicture } from "../pictures/index.ts";
import { insertCopiedCells } from "../tables/index.ts";
import { copiedCells, type PasteHandler, setPasteHandler } from "../text/index.ts";
import { inTurn } from "../whole-slides/index.ts";
import { PASTE_MODES } from "./commands.ts";
import { dismissPasteOptions, type PasteMode, pasteCopied, repasteSlides, useLastPaste } from "./paste.ts";
import styles from "./paste-options.module.css";
import { t } from "./texts.ts";

/** Takes pastes that are meant for the slide, although the caret is in a text. */
const pasteIntoText: PasteHandler = (data, isTextEmpty) => {
  const state = editor.getState();
  const slide = currentSlide(state);
  if (state.master || !slide) return undefined;
  const text = data.getData("text/plain");
  const cells = copiedCells(text);
  // Cells replace a placeholder that waits for content. In any other text, they are pasted as text.
  const isAwaited = isTextEmpty && emptyContent(slide) === selectedNode(state);
  if (cells && cells.length > 1 && isAwaited) return () => insertCopiedCells(cells);
  const picture = text ? undefined : [...data.files].find(({ type }) => type.startsWith("image/"));
  if (picture) return () => inTurn(async (asked) => insertPicture(await pictureOfFile(picture), undefined, asked));
  // Copied slides and elements stay in the main process, so the browser's paste event holds no data.
  return data.types.length === 0 ? pasteCopied : undefined;
};

interface Placed {
  readonly className: string | undefined;
}

export function PasteOptions({ slideId, className }: Placed & { readonly slideId: string | undefined }) {
  const last = useLastPaste((paste) => (paste?.slideId === slideId ? paste : null));
  return last && <PasteOptionsFloater mode={last.mode} count={last.count} className={className} />;
}

const stop = (event: SyntheticEvent) => event.stopPropagation();

/** Keeps the menu's events from the slide, to which React would pass them too. */
const KEPT_FROM_THE_SLIDE = { onPointerDown: stop, onContextMenu: stop, onMouseDown: keepFocus };

function PasteOptionsFloater({ mode, count, className }: Placed & { mode: PasteMode; count: number }) {
  useEffect(() => {
    const onKey = ({ key, target }: KeyboardEvent) => key === "Escape" && !isChrome(target) && dismissPasteOptions();
    window.addEventListener("keydown", onKey, true);
    return () => window.removeEventListener("keydown", onKey, true);
  }, []);
  const items = PASTE_MODES.map((option) => ({
    id: `clipboard.repaste.${option.mode}`,
    label: option.label,
    checked: () => option.mode === mode,
    enabled: () => option.mode !== "picture" || count === 1,
    whyUnavailable: t.onlyOneAsPicture,
    run: () => repasteSlides(option.mode),
  }));
  const button = (
    <button type="button" aria-label={t.appPasteOptions()} title={t.appPasteOptions()} className={styles.button}>
      <Icon name="paste" size={14} />
      <Icon name="chevronDown" size={12} />
    </button>
  );
  return (
    <div className={className} data-ui-chrome="" {...KEPT_FROM_THE_SLIDE}>
      <Menu trigger={button} items={items} />
    </div>
  );
}

/** Removes the button when the person goes on to another slide, for the life of the page. */
export function followPastes(): void {
  setPasteHandler(pasteIntoText);
  editor.subscribe((state, previous) => {
    const slideOf = ({ documentKey, slides, current }: typeof state) => `${documentKey}/${slides[current]?.slideId}`;
    if (slideOf(state) !== slideOf(previous)) dismissPasteOptions();
  });
}
