/** The form of a font's name for comparisons: "Yu Gothic", "yu-gothic" and "YUGOTHIC" are the same. */
export function fontKey(name: string): string {
  return name
    .normalize("NFKC")
    .toLowerCase()
    .replace(/[\s_-]/g, "");
}

/** The weight number in a family's name, such as "w6" in "Hiragino Sans W6". */
export function weightNumber(family: string): string | undefined {
  return /w\d$/.exec(fontKey(family))?.[0];
}

export interface FaceStyle {
  readonly bold: boolean;
  readonly italic: boolean;
}

export const REGULAR: FaceStyle = { bold: false, italic: false };

/** The style: a digit for bold, followed by one for italic. */
export type StyleCode = "00" | "01" | "10" | "11";

export function styleCode({ bold, italic }: FaceStyle): StyleCode {
  if (bold) return italic ? "11" : "10";
  return italic ? "01" : "00";
}
