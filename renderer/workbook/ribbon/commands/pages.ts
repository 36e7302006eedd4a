/** The sheet on paper. */
import { effectivePageSetup } from "../../features/index.ts";
import { showsHeadings } from "../../grid/index.ts";
import type { PageSetup } from "../../journal/index.ts";
import { changePageSetup } from "../../panels/index.ts";
import { type CommandHandlers, type GridTarget, onSelection, type ViewCommandContext } from "../../view/index.ts";
import { changePageBreaks, togglePageBreakPreview } from "./page-breaks.ts";

function apply(context: ViewCommandContext, edit: PageSetup): void {
  const failure = changePageSetup(context, edit);
  if (failure !== null) context.setMessage(failure);
}

function setupOf({ sheet }: GridTarget, { lazyWorkbookRef }: ViewCommandContext): PageSetup {
  const state = lazyWorkbookRef.current;
  return state ? effectivePageSetup(state, sheet.getSheetId()) : {};
}

const toggle = (name: "printGridlines" | "printHeadings") =>
  onSelection((target, _, context) => apply(context, { [name]: !setupOf(target, context)[name] }));

const MARGINS = ["normal", "wide", "narrow"] as const;

export const PAGE_COMMANDS: CommandHandlers = {
  "page-orientation": onSelection((_, name, context) =>
    apply(context, { orientation: name === "landscape" ? "landscape" : "portrait" }),
  ),
  "page-margins": onSelection((_, name, context) => {
    const margins = MARGINS.find((one) => one === name);
    if (margins) apply(context, { margins });
  }),
  /** By the number that files give to a size of paper. */
  "page-paper": onSelection((_, size, context) => apply(context, { paperSize: Number(size) })),
  "print-area-set": onSelection(({ sheet, ranges }, _, context) =>
    apply(context, { printArea: ranges.map((range) => sheet.getRange(range).getA1Notation()).join() }),
  ),
  "print-area-clear": onSelection((_target, _, context) => apply(context, { printArea: null })),
  "page-break-insert": onSelection(changePageBreaks("insert")),
  "page-break-remove": onSelection(changePageBreaks("remove")),
  "page-break-reset": onSelection(changePageBreaks("reset")),
  "toggle-page-break-preview": onSelection(togglePageBreakPreview),
  "toggle-headings": onSelection(({ sheet }, _, context) => apply(context, { showHeadings: !showsHeadings(sheet) })),
  "print-gridlines": toggle("printGridlines"),
  "print-headings": toggle("printHeadings"),
};
