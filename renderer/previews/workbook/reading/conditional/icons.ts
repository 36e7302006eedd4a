/** The icons of conditional formats as small pictures. Each set begins with the icon for the lowest values. */
import { getOrCreate } from "../../../../../shared/index.ts";
import { svgAddress } from "../svg-address.ts";

const GREEN = "#4fa95d";
const YELLOW = "#e9b22d";
const RED = "#d6453d";
const GREY = "#7f858d";
const PALE = "#d5d8dc";
const BLUE = "#4179c0";
const BLACK = "#3b3f45";

const path = (d: string, fill: string, more = "") => `<path d="${d}" fill="${fill}" ${more}/>`;
const CIRCLE = "M8 2a6 6 0 1 1 0 12A6 6 0 0 1 8 2Z";
const CHECK = "M3.5 8.5l3 3 6-7";
const CROSS = "M4.5 4.5l7 7m0-7l-7 7";
const MARK = "M8 3.5v5.5m0 2.6v.4";
const STAR = "M8 1.5l2 4.3 4.6.6-3.4 3.2.9 4.7L8 12l-4.1 2.3.9-4.7L1.4 6.4 6 5.8Z";

const stroke = (d: string, color: string, width = 2) =>
  path(d, "none", `stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"`);
/** An arrow, rotated from pointing up. */
const arrow = (color: string, degrees: number) =>
  path("M8 2l6 6.2H10.5V14h-5V8.2H2Z", color, `transform="rotate(${degrees} 8 8)"`);
const circle = (color: string) => path(CIRCLE, color);
const light = (color: string) =>
  path("M3 1h10a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H3a2 2 0 0 1-2-2V3a2 2 0 0 1 2-2Z", BLACK) + circle(color);
const flag = (color: string) => path("M4 2l9 3.5L5.5 9v5.5H4Z", color);
const inCircle = (color: string, d: string) => circle(color) + stroke(d, "#ffffff", 1.6);
const star = (share: number) =>
  path(STAR, share === 1 ? YELLOW : PALE) +
  (share === 0.5 ? path("M8 1.5V12l-4.1 2.3.9-4.7L1.4 6.4 6 5.8Z", YELLOW) : "");
const bars = (count: number) =>
  [0, 1, 2, 3].map((at) => path(`M${2 + at * 3.2} 14V${11 - at * 3}h2.4V14Z`, at < count ? BLUE : PALE)).join("");
const boxes = (count: number) =>
  ["M2 8.5h5.5V14H2Z", "M8.5 8.5H14V14H8.5Z", "M2 2h5.5v5.5H2Z", "M8.5 2H14v5.5H8.5Z"]
    .map((d, at) => path(d, at < count ? BLUE : PALE))
    .join("");
const QUARTERS = ["", "M8 8V2a6 6 0 0 1 6 6Z", "M8 2a6 6 0 0 1 0 12Z", "M8 8V2a6 6 0 1 1-6 6Z", CIRCLE];
const quarter = (count: number) => path(CIRCLE, PALE) + path(QUARTERS[count] ?? "", BLACK);

const arrows = (colors: readonly string[], turns: readonly number[]) =>
  turns.map((degrees, at) => arrow(colors[at % colors.length] ?? GREY, degrees));
const THREE = [RED, YELLOW, GREEN];

const SETS: Readonly<Record<string, readonly string[]>> = {
  "3Arrows": arrows(THREE, [180, 90, 0]),
  "3ArrowsGray": arrows([GREY], [180, 90, 0]),
  "3Flags": THREE.map(flag),
  "3TrafficLights1": THREE.map(circle),
  "3TrafficLights2": THREE.map(light),
  "3Signs": [path("M8 1.5L14.5 8 8 14.5 1.5 8Z", RED), path("M8 2l6.5 12h-13Z", YELLOW), circle(GREEN)],
  "3Symbols": [inCircle(RED, CROSS), inCircle(YELLOW, MARK), inCircle(GREEN, CHECK)],
  "3Symbols2": [stroke(CROSS, RED), stroke(MARK, YELLOW), stroke(CHECK, GREEN)],
  "3Stars": [0, 0.5, 1].map(star),
  "3Triangles": [path("M2 5h12l-6 7Z", RED), path("M2 6.5h12v3H2Z", YELLOW), path("M2 11h12L8 4Z", GREEN)],
  "4Arrows": arrows([RED, YELLOW, YELLOW, GREEN], [180, 135, 45, 0]),
  "4ArrowsGray": arrows([GREY], [180, 135, 45, 0]),
  "4RedToBlack": [BLACK, GREY, "#e8a5a0", RED].map(circle),
  "4Rating": [1, 2, 3, 4].map(bars),
  "4TrafficLights": [BLACK, ...THREE].map(circle),
  "5Arrows": arrows([RED, YELLOW, YELLOW, YELLOW, GREEN], [180, 135, 90, 45, 0]),
  "5ArrowsGray": arrows([GREY], [180, 135, 90, 45, 0]),
  "5Rating": [0, 1, 2, 3, 4].map(bars),
  "5Quarters": [0, 1, 2, 3, 4].map(quarter),
  "5Boxes": [0, 1, 2, 3, 4].map(boxes),
};

const addresses = new Map<string, string>();

/** The data URL of the picture. Undefined for an unknown set. */
export function iconAddress(set: string, step: number): string | undefined {
  const icon = SETS[set]?.[step];
  return icon && getOrCreate(addresses, icon, () => svgAddress(16, 16, icon));
}
