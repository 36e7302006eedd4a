/**
 * Shows a workbook that was converted to an HTML document. Its frame can't run scripts or load files, and is filled
 * from here.
 */
import { useCallback, useEffect, useState } from "react";
import { type CellArea, parseCell } from "../../../shared/workbook/index.ts";
import { currentLanguage, Tabs } from "../../ui-kit/index.ts";
import { FindBar, type Finding, MAX_MATCHES, openOnFindKey } from "../find-bar.tsx";
import { CellBar } from "./cell-bar.tsx";
import { sanitizePreviewHtml } from "./sanitize-html.ts";
import { t } from "./texts.ts";
import styles from "./workbook.module.css";

const DIRECTIONS: Readonly<Record<string, readonly [rows: number, columns: number]>> = {
  ArrowDown: [1, 0],
  ArrowUp: [-1, 0],
  ArrowRight: [0, 1],
  ArrowLeft: [0, -1],
};

const EMPTY_PAGE = `<!doctype html>
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data:">`;

/** The design tokens that the document's styles use. */
const TOKENS = ["font", "surface", "ground", "text", "text-2", "text-muted", "line", "accent", "selection"];

const NEAREST = { block: "nearest", inline: "nearest" } as const;

function dressUp(page: Document): void {
  const theme = getComputedStyle(document.documentElement);
  for (const name of TOKENS)
    page.documentElement.style.setProperty(`--ui-${name}`, theme.getPropertyValue(`--ui-${name}`));
  page.documentElement.style.setProperty("--empty-sheet", JSON.stringify(t.emptySheet()));
  page.documentElement.lang = currentLanguage() === "zh" ? "zh-CN" : "en";
}

function matchingCells(page: Document | undefined, sought: string): Element[] {
  const wanted = sought.toLowerCase();
  if (!page || wanted === "") return [];
  const cells = Array.from(page.querySelectorAll("[data-cell]"));
  return cells.filter(({ textContent }) => textContent?.toLowerCase().includes(wanted)).slice(0, MAX_MATCHES);
}

const firstCellOf = (sheet: HTMLElement | undefined) => sheet?.querySelector("[data-cell]") ?? undefined;

function showOnly(sheets: readonly HTMLElement[], index: number): void {
  for (const [at, sheet] of sheets.entries()) sheet.hidden = at !== index;
}

interface WorkbookDocumentViewProps {
  readonly html: string;
  readonly title: string;
  readonly finding: Finding;
}

export function WorkbookDocumentView({ html, title, finding }: WorkbookDocumentViewProps) {
  const { open: openFinding } = finding;
  const [page, setPage] = useState<Document>();
  const [sheets, setSheets] = useState<readonly HTMLElement[]>([]);
  const [shown, setShown] = useState<number>();
  const [cell, setCell] = useState<Element>();
  useEffect(() => {
    if (!page) return;
    const { styles, body } = sanitizePreviewHtml(html);
    const style = Object.assign(page.createElement("style"), { textContent: styles });
    page.head.append(style);
    page.body.replaceChildren(...body.childNodes);
    setSheets(Array.from(page.querySelectorAll("section")));
    return () => style.remove();
  }, [page, html]);
  // When the file changes, the current sheet stays selected if it still exists.
  const active = sheets.findIndex(({ hidden }) => !hidden);
  const index = Math.min(shown ?? active, sheets.length - 1);
  useEffect(() => {
    showOnly(sheets, index);
    setCell((chosen) => (chosen && sheets[index]?.contains(chosen) ? chosen : firstCellOf(sheets[index])));
  }, [sheets, index]);
  useEffect(() => {
    if (!page) return;
    dressUp(page);
    const observer = new MutationObserver(() => dressUp(page));
    observer.observe(document.documentElement, { attributeFilter: ["data-ui-theme", "lang"] });
    return () => observer.disconnect();
  }, [page]);
  useEffect(() => {
    if (!page) return;
    const choose = ({ clientX, clientY }: MouseEvent) => {
      const pointed = page.elementFromPoint(clientX, clientY)?.closest("[data-cell]");
      if (pointed) setCell(pointed);
    };
    const press = (event: KeyboardEvent) => {
      openOnFindKey(event, openFinding);
      const next = cell && !event.shiftKey && cellBeside(cell, event.key);
      if (!next) return;
      event.preventDefault();
      next.scrollIntoView(NEAREST);
      setCell(next);
    };
    page.addEventListener("click", choose);
    page.addEventListener("keydown", press);
    return () => {
      page.removeEventListener("click", choose);
      page.removeEventListener("keydown", press);
    };
  }, [page, cell, openFinding]);
  useEffect(() => {
    cell?.toggleAttribute("data-found", true);
    return () => cell?.removeAttribute("data-found");
  }, [cell]);
  const search = useCallback((sought: string) => matchingCells(page, sought), [page]);
  const show = useCallback(
    (found: Element) => {
      const at = sheets.findIndex((sheet) => sheet.contains(found));
      // Only the visible sheet can be scrolled.
      showOnly(sheets, at);
      found.scrollIntoView(NEAREST);
      setShown(at);
      setCell(found);
    },
    [sheets],
  );
  return (
    <div className={styles.workbook}>
      {sheets.length > 1 && (
        <Tabs
          label={t.sheets()}
          items={sheets.map(({ ariaLabel }, at) => ({ value: String(at), label: ariaLabel ?? "" }))}
          value={String(index)}
          onChange={(next) => setShown(Number(next))}
          className={styles.tabs}
        />
      )}
      {finding.isOpen && <FindBar label={t.find()} finding={finding} find={search} onFound={show} />}
      <CellBar
        address={cell?.getAttribute("data-cell") ?? ""}
        text={cell?.textContent ?? ""}
        formula={cell?.getAttribute("data-formula") ?? undefined}
        note={cell?.getAttribute("data-note") ?? undefined}
      />
      <iframe
        title={title}
        sandbox="allow-same-origin"
        srcDoc={EMPTY_PAGE}
        className={styles.document}
        onLoad={({ currentTarget }) => setPage(currentTarget.contentDocument ?? undefined)}
      />
    </div>
  );
}

function areaOf(cell: Element): CellArea {
  const { row = 0, column = 0 } = parseCell(cell.getAttribute("data-cell") ?? "") ?? {};
  const last = (attribute: string) => Number(cell.getAttribute(attribute) ?? 1) - 1;
  return { startRow: row, startColumn: column, endRow: row + last("rowspan"), endColumn: column + last("colspan") };
}

/** The next cell with content in the direction of an arrow key. */
function cellBeside(from: Element, key: string): Element | undefined {
  const [rows, columns] = DIRECTIONS[key] ?? [0, 0];
  if (rows === 0 && columns === 0) return undefined;
  const own = areaOf(from);
  let nearest: Element | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const cell of from.closest("section")?.querySelectorAll("[data-cell]") ?? []) {
    const area = areaOf(cell);
    const isInLine = rows
      ? area.startColumn <= own.endColumn && area.endColumn >= own.startColumn
      : area.startRow <= own.endRow && area.endRow >= own.startRow;
    const distance = (area.startRow - own.startRow) * rows + (area.startColumn - own.startColumn) * columns;
    if (isInLine && distance > 0 && distance < least) [nearest, least] = [cell, distance];
  }
  return nearest;
}
