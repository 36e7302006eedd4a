/** The format of messages in Word, which should match `paper.css` for printing. */
import { BorderStyle, LineRuleType, ShadingType } from "docx";
import { PAPER_COLORS } from "./paper-colors.ts";

/** Lengths are in twentieths of a point, and font sizes in half points, as in the file format. */
export const PAGE = { width: 11_906, height: 16_838, margin: 1134 };
export const TEXT_WIDTH = PAGE.width - 2 * PAGE.margin;
export const INDENT = 420;
export const HEADING_SIZES = [34, 28, 24, 22, 22, 22];
export const MAX_LIST_LEVEL = 8;

const LATIN = { ascii: "Segoe UI", hAnsi: "Segoe UI", cs: "Segoe UI" };
export const FONT = { ...LATIN, eastAsia: "Microsoft YaHei" };
export const CODE_FONT = { ascii: "Consolas", hAnsi: "Consolas", cs: "Consolas", eastAsia: "Microsoft YaHei" };
export const FORMULA_FONT = { ...FONT, ascii: "Cambria Math", hAnsi: "Cambria Math" };

export const LINE = { style: BorderStyle.SINGLE, size: 4, color: PAPER_COLORS.line, space: 4 } as const;
export const BOX = { top: LINE, bottom: LINE, left: LINE, right: LINE };
export const SHADE = { type: ShadingType.CLEAR, color: "auto", fill: PAPER_COLORS.shade } as const;
export const QUOTE = {
  color: PAPER_COLORS.muted,
  border: { left: { style: BorderStyle.SINGLE, size: 18, color: PAPER_COLORS.bar, space: 8 } },
};

/** Without this rule, some programs use an exact line height, and cut off pictures. */
export const AUTO = { lineRule: LineRuleType.AUTO } as const;
export const TEXT_SPACING = { ...AUTO, line: 340, after: 140 };
export const LIST_SPACING = { ...AUTO, line: 340, after: 60 };
export const BULLETS = "bullets";

/** The name of the numbering that begins with this number. */
export const numberedFrom = (start: number) => `numbers-${start}`;
