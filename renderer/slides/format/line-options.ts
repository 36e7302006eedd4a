/** The named values of an outline's settings. */
import { defineMessages } from "../../ui-kit/index.ts";

export const LINE_WIDTHS_PT = [0.25, 0.5, 0.75, 1, 1.5, 2.25, 3, 4.5, 6];

export const DASHES = defineMessages({
  solid: ["实线", "Solid"],
  sysDot: ["圆点", "Round dot"],
  sysDash: ["方点", "Square dot"],
  dash: ["短划线", "Dash"],
  dashDot: ["划线-点", "Dash dot"],
  lgDash: ["长划线", "Long dash"],
  lgDashDot: ["长划线-点", "Long dash dot"],
  lgDashDotDot: ["长划线-点-点", "Long dash dot dot"],
});

export const CAPS = defineMessages({ flat: ["平", "Flat"], rnd: ["圆", "Round"], sq: ["方", "Square"] });

export const JOINS = defineMessages({ round: ["圆角", "Round"], bevel: ["棱台", "Bevel"], miter: ["斜角", "Mitre"] });

export const COMPOUNDS = defineMessages({
  sng: ["单线", "Single"],
  dbl: ["双线", "Double"],
  thickThin: ["由粗到细", "Thick to thin"],
  thinThick: ["由细到粗", "Thin to thick"],
  tri: ["三线", "Triple"],
});
