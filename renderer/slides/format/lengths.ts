/** Converts between the pixels of a drawn slide and the units of people and files. */
import { EMU_PER_PX } from "../../../shared/index.ts";
import { editor, shownSlide } from "../editor/index.ts";

export const EMU_PER_CM = 360_000;

function emuPerPx(): number {
  return EMU_PER_PX / (shownSlide(editor.getState())?.scale ?? 1);
}

export const pxToEmu = (px: number) => Math.round(px * emuPerPx());
export const pxToCm = (px: number) => (px * emuPerPx()) / EMU_PER_CM;
export const cmToPx = (cm: number) => (cm * EMU_PER_CM) / emuPerPx();
