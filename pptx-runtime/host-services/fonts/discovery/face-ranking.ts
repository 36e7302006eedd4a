import { type FaceStyle, type StyleCode, styleCode } from "../font-key.ts";
import type { FaceDirEntry } from "../sfnt/face-directory.ts";

const STYLE_WORDS: Record<StyleCode, { wanted: string[]; avoided: string[] }> = {
  "11": { wanted: ["bolditalic"], avoided: [] },
  "10": { wanted: ["bold", "w6"], avoided: ["italic", "oblique"] },
  "01": { wanted: ["italic", "oblique"], avoided: ["bold"] },
  "00": { wanted: ["regular", "w3", "medium"], avoided: ["italic", "oblique", "bold"] },
};

/**
 * Sorts faces, the best first. `wantKey` is the name under which their file was found, and `origKey` the requested one:
 * "Meiryo UI" is found in the Meiryo collection by an alias and gets its UI face, which "Meiryo" doesn't.
 */
export function rankFaces<Face extends FaceDirEntry>(
  faces: readonly Face[],
  wantKey: string,
  style: FaceStyle,
  origKey: string,
): Face[] {
  const { wanted, avoided } = STYLE_WORDS[styleCode(style)];
  const score = ({ display, famKeys, styleText }: Face) => {
    let points = 0;
    // A name with a leading dot belongs to a font for the system's own interface.
    if (display.startsWith(".")) points -= 4;
    if (origKey && famKeys.includes(origKey)) points += 4;
    if (origKey && famKeys.some((key) => key !== origKey && key.startsWith(origKey))) points -= 1;
    if (famKeys.some((key) => key.startsWith(wantKey))) points += 2;
    if (wanted.some((word) => styleText.includes(word))) points += 1;
    if (avoided.some((word) => styleText.includes(word))) points -= 2;
    return points;
  };
  return faces.toSorted((a, b) => score(b) - score(a));
}

/** The difference between a face and a style, or 0 if it matches. Slant counts more than weight, as in browsers. */
export function styleDistance({ styleText }: FaceDirEntry, { bold, italic }: FaceStyle): number {
  return 2 * Number(/italic|oblique/.test(styleText) !== italic) + Number(/bold|w[67]/.test(styleText) !== bold);
}

/** The family name under which a page can use the face. */
export function displayFor(face: FaceDirEntry, wantKey: string): string {
  return face.fams[face.famKeys.indexOf(wantKey)] ?? face.display;
}
