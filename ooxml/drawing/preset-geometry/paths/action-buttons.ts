/** A button is its box with a darker icon in the middle. */
import type { PathB } from "../path-builder.ts";
import type { PresetFrame } from "../preset-frame.ts";
import { boxOutline, type Drawing, type PathPresets, pen } from "./preset.ts";

/** The side of the icon's square, as a fraction of the shorter side. */
const ICON_SIZE = 0.75;

/**
 * `icon` draws in a square of `grid` units. If its parts cover each other, as told by `isLayered`, only their outlines
 * are drawn, since a common fill would hide them.
 */
function button(grid: number, icon: (path: PathB) => PathB, isLayered = false): (frame: PresetFrame) => Drawing {
  return (frame) => {
    const place = (centre: number, units: number) => centre + (units / grid - 0.5) * ICON_SIZE * frame.ss;
    const drawn = () => icon(pen((x, y) => [place(frame.hc, x), place(frame.vc, y)]));
    return { path: boxOutline(frame), strokePath: drawn(), ...(!isLayered && { shadedPath: drawn() }) };
  };
}

// biome-ignore format: a line for each stretch of the outline
export const ACTION_BUTTON_PATHS: PathPresets = {
  actionButtonBlank: (frame) => ({ path: boxOutline(frame) }),
  actionButtonBackPrevious: button(2, (icon) => icon.polygon([0, 1], [2, 0], [2, 2])),
  actionButtonForwardNext: button(2, (icon) => icon.polygon([2, 1], [0, 2], [0, 0])),
  actionButtonBeginning: button(8, (icon) => icon
    .polygon([2, 4], [8, 0], [8, 8])
    .polygon([0, 0], [1, 0], [1, 8], [0, 8])),
  actionButtonEnd: button(8, (icon) => icon
    .polygon([6, 4], [0, 8], [0, 0])
    .polygon([7, 0], [8, 0], [8, 8], [7, 8])),
  actionButtonHome: button(16, (icon) => icon
    .polygon([8, 0], [16, 8], [0, 8])
    .polyline([11, 3], [11, 1], [13, 1], [13, 5])
    .polyline([2, 8], [2, 16], [14, 16], [14, 8])
    .polyline([7, 16], [7, 12], [9, 12], [9, 16])),
  actionButtonDocument: button(8, (icon) => icon
    .polygon([1, 0], [5, 0], [7, 2], [7, 8], [1, 8])
    .polyline([7, 2], [5, 2], [5, 0])),
  actionButtonSound: button(16, (icon) => icon
    .polygon([0, 5], [5, 5], [10, 0], [10, 16], [5, 11], [0, 11])
    .M(12, 5).L(16, 2).M(12, 8).L(16, 8).M(12, 11).L(16, 14)),
  actionButtonInformation: button(32, (icon) => icon
    .ellipse(16, 16, 16, 16).ellipse(16, 4, 3, 3)
    .polygon([10, 10], [19, 10], [19, 26], [22, 26], [22, 28], [10, 28], [10, 26], [13, 26], [13, 12], [10, 12]), true),
  actionButtonHelp: button(28, (icon) => icon
    .arc(14, 8, 8, 8, 180, 180, "M").arc(18, 8, 4, 6, 0, 90).arc(18, 17, 2, 3, 270, -90)
    .L(16, 21).L(12, 21).L(12, 17)
    .arc(16, 17, 4, 6, 180, 90).arc(16, 8, 2, 3, 90, -90).arc(14, 8, 4, 4, 0, -180).Z()
    .ellipse(14, 25, 3, 3)),
  actionButtonReturn: button(8, (icon) => icon
    .polyline([7, 2], [8, 2], [6, 0], [4, 2], [5, 2])
    .arc(4, 5, 1, 1, 0, 90, "L").arc(3, 5, 1, 1, 90, 90, "L").L(2, 2).L(0, 2)
    .arc(3, 5, 3, 3, 180, -90, "L").arc(4, 5, 3, 3, 90, -90, "L").Z()),
  actionButtonMovie: button(21600, (icon) => icon.polygon(
    [0, 5280], [1455, 5280], [1905, 5730], [16155, 5730], [17010, 6630], [17010, 7492], [19725, 7492],
    [20595, 6630], [21600, 6630], [21600, 14580], [20595, 14580], [19335, 13342], [17010, 13342],
    [17010, 15592], [2325, 15592], [2325, 9067], [1905, 9067], [1455, 9555], [0, 9555])),
};
