/** The form in which font names are compared: "Yu Gothic", "yu-gothic" and "YUGOTHIC" are one key. */
export function fontKey(name: string): string {
  return name
    .normalize("NFKC")
    .toLowerCase()
    .replace(/[\s_-]/g, "");
}

/** The "w6" of a family that is numbered by weight, such as "Hiragino Sans W6". */
export function weightNumber(family: string): string | undefined {
  return /w\d$/.exec(fontKey(family))?.[0];
}

export interface FaceStyle {
  readonly bold: boolean;
  readonly italic: boolean;
}

export const REGULAR: FaceStyle = { bold: false, italic: false };

/** A digit for bold, then one for italic. */
export type StyleCode = "00" | "01" | "10" | "11";

export function styleCode({ bold, italic }: FaceStyle): StyleCode {
  if (bold) return italic ? "11" : "10";
  return italic ? "01" : "00";
}
