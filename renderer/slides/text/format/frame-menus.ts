/** The menus for the text's direction and its vertical alignment in the frame. */
import type { TextAddress } from "../../../../pptx-runtime/contract/index.ts";
import type { TextLayout } from "../../../../pptx-runtime/render/portable.ts";
import { compact } from "../../../../shared/index.ts";
import type { RibbonItem } from "../../../ui-kit/index.ts";
import {
  api,
  directionOf,
  type EditorCommand,
  type EditorState,
  editSlide,
  isShape,
  settle,
  shownSlide,
} from "../../editor/index.ts";
import { ANCHOR_NAMES, DIRECTION_NAMES } from "../../format/index.ts";
import { addressOf } from "../document-text.ts";
import { textFrameOf } from "../frame-look.ts";
import { t as general } from "../texts.ts";
import { editInOneStep } from "./apply.ts";
import { addressesOf, textHolders } from "./selected-text.ts";
import { t } from "./texts.ts";

const ANCHOR_ICONS = { top: "anchorTop", middle: "anchorMiddle", bottom: "anchorBottom" } as const;

function frames(state: EditorState): TextAddress[] {
  const { editingCell: cell } = state;
  return cell
    ? [addressOf(state, cell.sourceId, cell)]
    : textHolders(state).flatMap((node) => addressesOf(state, node));
}

function allFrames(state: EditorState, holds: (layout: TextLayout | undefined) => boolean): boolean {
  return frames(state).every(({ sourceId, cell }) =>
    holds(textFrameOf(shownSlide(state), { sourceId, ...cell })?.layout),
  );
}

function direction(vert: ReturnType<typeof directionOf>): EditorCommand {
  return {
    id: `text.direction.${vert}`,
    label: DIRECTION_NAMES[vert],
    checked: (state) => allFrames(state, (layout) => directionOf(layout) === vert),
    async run(state) {
      await settle();
      await editInOneStep(
        state,
        frames(state).filter(({ cell }) => !cell),
        ({ sourceId, groupId }) =>
          editSlide(
            (slideIndex) => api.setTextBodyProps(compact({ slideIndex, sourceId, groupId, props: { vert } })),
            state,
          ),
      );
    },
  };
}

function anchorTo(anchor: TextLayout["anchor"]): EditorCommand {
  return {
    id: `text.anchor.${anchor}`,
    label: ANCHOR_NAMES[anchor],
    icon: ANCHOR_ICONS[anchor],
    checked: (state) => allFrames(state, (layout) => layout?.anchor === anchor),
    async run(state) {
      await settle();
      const texts = frames(state).map(({ slideIndex: _, ...place }) => ({ ...place, anchor }));
      await editSlide((slideIndex) => api.editTexts({ slideIndex, texts }), state);
    },
  };
}

export const ANCHORS = (["top", "middle", "bottom"] as const).map(anchorTo);

const whyUnavailable = ({ master }: EditorState) => (master ? general.notInMaster() : t.selectShape());

export const directionMenu: RibbonItem<EditorState> = {
  kind: "menu",
  label: t.direction,
  icon: "textDirection",
  enabled: (state) => !state.master && textHolders(state).some(isShape),
  whyUnavailable,
  items: (["horz", "eaVert", "vert", "vert270", "wordArtVert"] as const).map(direction),
};

export const anchorMenu: RibbonItem<EditorState> = {
  kind: "menu",
  label: t.anchor,
  icon: "anchorMiddle",
  enabled: (state) => !state.master && textHolders(state).length > 0,
  whyUnavailable,
  items: ANCHORS,
};
