/** A sheet's printed header and footer: one text with codes in the file, three plain texts to people. */
import type { HeaderFooterParts, WorkbookFilePageSetup } from "../../../../shared/workbook/index.ts";
import type { PageSetup } from "../../journal/index.ts";
import { readScreen } from "../../reading/index.ts";
import type { ViewContext } from "../../view/index.ts";

const SECTIONS = { L: "left", C: "center", R: "right" } as const;
const MAX_SECTION = 255;

/** A font's name, a size, a colour, an escaped ampersand, any other code, or a plain character. */
const TOKENS = /&"[^"]*"?|&\d+|&K.{0,6}|&&|&.?|[^&]+/gis;

/** Keeps the codes for page, date and names, and drops those for looks. */
export function parseHeaderFooterSections(text: string): HeaderFooterParts | null {
  const parts = { left: "", center: "", right: "" };
  let section: keyof typeof parts = "center";
  for (const [token] of text.matchAll(TOKENS)) {
    const code = token.length === 2 && token.startsWith("&") ? token.charAt(1).toUpperCase() : "";
    if (code === "L" || code === "C" || code === "R") section = SECTIONS[code];
    else if (/^&(?:"|\d|K)/i.test(token) || /^[BIUESXY]$/.test(code)) continue;
    else parts[section] += code && code !== "&" ? `&${code}` : token;
  }
  const filled = Object.entries(parts).filter(([, content]) => content !== "");
  return filled.length > 0 ? Object.fromEntries(filled) : null;
}

export interface SectionLook {
  readonly font?: string;
  /** In points. */
  readonly size?: number;
  readonly color?: string;
  readonly bold?: boolean;
  readonly italic?: boolean;
}

export type HeaderFooterLooks = Readonly<Partial<Record<keyof HeaderFooterParts, SectionLook>>>;

/** How each section begins. The rest of it is printed alike. */
export function parseHeaderFooterLooks(text: string): HeaderFooterLooks {
  const looks: Partial<Record<keyof HeaderFooterParts, SectionLook>> = {};
  let section: keyof HeaderFooterParts = "center";
  let hasText = false;
  const add = (look: SectionLook) => {
    if (!hasText) looks[section] = { ...looks[section], ...look };
  };
  for (const [token] of text.matchAll(TOKENS)) {
    const code = token.startsWith("&") ? token.charAt(1).toUpperCase() : "";
    const rest = token.slice(2);
    if (code === "L" || code === "C" || code === "R") {
      section = SECTIONS[code];
      hasText = false;
    } else if (code === "B") add({ bold: true });
    else if (code === "I") add({ italic: true });
    else if (code === "K" && /^[\da-f]{6}$/i.test(rest)) add({ color: `#${rest}` });
    else if (/\d/.test(code)) add({ size: Number(token.slice(1)) });
    else if (code === '"') {
      const [font = "", style = ""] = rest.replace('"', "").split(",");
      add({
        ...(font !== "" && font !== "-" && { font }),
        bold: /bold/i.test(style),
        italic: /italic|oblique/i.test(style),
      });
    } else if (!/^[KUESXY]$/.test(code)) hasText = true;
  }
  return looks;
}

export interface HeaderFooterState {
  readonly header: HeaderFooterParts | null;
  readonly footer: HeaderFooterParts | null;
  /** Of those that are the file's own. */
  readonly looks?: { readonly header?: HeaderFooterLooks; readonly footer?: HeaderFooterLooks };
  /** Why they can't be edited here. */
  readonly restriction?: string;
}

export function headerFooterState(
  { header, footer }: Pick<PageSetup, "header" | "footer">,
  file: WorkbookFilePageSetup | null | undefined,
): HeaderFooterState {
  if (file?.unsupported) return { header: null, footer: null, restriction: file.unsupported };
  const [fileHeader, fileFooter] = [file?.oddHeader, file?.oddFooter].map((text) =>
    text ? parseHeaderFooterSections(text) : null,
  );
  const sections = [fileHeader, fileFooter].flatMap((parts) => Object.values(parts ?? {}));
  if (sections.some((section) => section.length > MAX_SECTION))
    return { header: null, footer: null, restriction: "sectionTextTooLong" };
  return {
    header: header === undefined ? (fileHeader ?? null) : header,
    footer: footer === undefined ? (fileFooter ?? null) : footer,
    looks: {
      ...(header === undefined && file?.oddHeader && { header: parseHeaderFooterLooks(file.oddHeader) }),
      ...(footer === undefined && file?.oddFooter && { footer: parseHeaderFooterLooks(file.oddFooter) }),
    },
  };
}

/** Of the active sheet. */
export async function readHeaderFooter({ gridRef, lazyWorkbookRef }: ViewContext): Promise<HeaderFooterState> {
  const state = lazyWorkbookRef.current;
  const sheetId = gridRef.current?.api.getActiveWorkbook()?.getActiveSheet()?.getSheetId();
  const edited = (sheetId && state?.editJournal.pageSetup.get(sheetId)) || {};
  const firstCell = { startRow: 0, startColumn: 0, endRow: 0, endColumn: 0 };
  const read = state && sheetId ? await readScreen(state, sheetId, firstCell) : undefined;
  return headerFooterState(edited, read?.raw.pageSetup);
}
