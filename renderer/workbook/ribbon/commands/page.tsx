/** Commands for how a sheet is printed. */
import { defineMessages, type RibbonTab } from "../../../ui-kit/index.ts";
import { effectivePageSetup } from "../../features/index.ts";
import type { PageSetup } from "../../journal/index.ts";
import {
  changePageSetup,
  HeaderFooterDialog,
  PageSetupDialog,
  readHeaderFooter,
  setHeaderFooter,
} from "../../panels/index.ts";
import { onSelection, type ViewCommandContext } from "../../view/index.ts";
import { controlFor, defineAction, defineCommand } from "../command.ts";
import { type RibbonState, ribbonStore, WITH_FILE } from "../state.ts";
import { pageBreaksMenu, previewPageBreaks } from "./page-breaks.ts";

const t = defineMessages({
  pageLayout: ["页面布局", "Page Layout"],
  pageSetup: ["页面设置", "Page Setup"],
  pageSetupMore: ["页面设置…", "Page Setup…"],
  margins: ["页边距", "Margins"],
  marginsNormal: ["常规", "Normal"],
  marginsWide: ["宽", "Wide"],
  marginsNarrow: ["窄", "Narrow"],
  paperOrientation: ["纸张方向", "Orientation"],
  portrait: ["纵向", "Portrait"],
  landscape: ["横向", "Landscape"],
  paperSize: ["纸张大小", "Size"],
  printArea: ["打印区域", "Print Area"],
  printAreaSet: ["设置打印区域", "Set Print Area"],
  printAreaClear: ["取消打印区域", "Clear Print Area"],
  printTitles: ["打印标题", "Print Titles"],
  headerFooter: ["页眉和页脚", "Header & Footer"],
  sheetOptions: ["工作表选项", "Sheet Options"],
  printGridlines: ["打印网格线", "Print Gridlines"],
  printHeadings: ["打印行列标题", "Print Headings"],
});

function apply(context: ViewCommandContext, edit: PageSetup): void {
  const failure = changePageSetup(context, edit);
  if (failure !== null) context.setMessage(failure);
}

function toggle(id: string, name: "printGridlines" | "printHeadings", icon: "grid" | "tableRows") {
  return defineCommand(id, {
    ...WITH_FILE,
    label: t[name],
    icon,
    checked: ({ pageSetup }) => pageSetup[name] === true,
    run: onSelection(({ sheet }, _, context) => {
      const state = context.lazyWorkbookRef.current;
      const setup = state ? effectivePageSetup(state, sheet.getSheetId()) : {};
      apply(context, { [name]: !setup[name] });
    }),
  });
}

const MARGINS = { normal: t.marginsNormal, wide: t.marginsWide, narrow: t.marginsNarrow } as const;
const MARGIN_NAMES = ["normal", "wide", "narrow"] as const;
const setMargins = defineAction(
  "page-margins",
  onSelection((_, name, context) => {
    const margins = MARGIN_NAMES.find((one) => one === name);
    if (margins) apply(context, { margins });
  }),
);

const setOrientation = defineAction(
  "page-orientation",
  onSelection((_, name, context) => apply(context, { orientation: name === "landscape" ? "landscape" : "portrait" })),
);

/** The paper sizes, with their numbers in files. */
const PAPERS = [
  [9, "A4 (210 × 297 mm)"],
  [8, "A3 (297 × 420 mm)"],
  [11, "A5 (148 × 210 mm)"],
  [13, "B5 (182 × 257 mm)"],
  [1, "Letter (8.5 × 11 in)"],
  [5, "Legal (8.5 × 14 in)"],
] as const;
const setPaper = defineAction(
  "page-paper",
  onSelection((_, size, context) => apply(context, { paperSize: Number(size) })),
);

const setUpPage = defineCommand("page-setup-open", {
  ...WITH_FILE,
  label: t.pageSetupMore,
  opens: ({ host, onClose }) => (
    <PageSetupDialog
      start={ribbonStore.getState().pageSetup}
      apply={(edit) => changePageSetup(host.commandContext(), edit)}
      onClose={onClose}
    />
  ),
});

export const PAGE_TAB: RibbonTab<RibbonState> = {
  id: "page",
  label: t.pageLayout,
  groups: [
    {
      id: "page-setup",
      label: t.pageSetup,
      icon: "slideSize",
      launcher: setUpPage,
      items: [
        {
          kind: "menu",
          label: t.margins,
          icon: "margins",
          ...WITH_FILE,
          items: MARGIN_NAMES.map((choice) =>
            controlFor(setMargins, {
              ...WITH_FILE,
              choice,
              label: MARGINS[choice],
              checked: ({ pageSetup }) => pageSetup.margins === choice,
            }),
          ),
        },
        {
          kind: "menu",
          label: t.paperOrientation,
          icon: "orientation",
          ...WITH_FILE,
          items: (["portrait", "landscape"] as const).map((choice) =>
            controlFor(setOrientation, {
              ...WITH_FILE,
              choice,
              label: t[choice],
              checked: ({ pageSetup }) => pageSetup.orientation === choice,
            }),
          ),
        },
        {
          kind: "menu",
          label: t.paperSize,
          icon: "file",
          ...WITH_FILE,
          items: PAPERS.map(([choice, label]) =>
            controlFor(setPaper, {
              ...WITH_FILE,
              choice,
              label,
              checked: ({ pageSetup }) => pageSetup.paperSize === choice,
            }),
          ),
        },
        {
          kind: "menu",
          label: t.printArea,
          icon: "printArea",
          ...WITH_FILE,
          items: [
            defineCommand("print-area-set", {
              ...WITH_FILE,
              label: t.printAreaSet,
              run: onSelection(({ sheet, ranges }, _, context) =>
                apply(context, { printArea: ranges.map((range) => sheet.getRange(range).getA1Notation()).join() }),
              ),
            }),
            defineCommand("print-area-clear", {
              ...WITH_FILE,
              label: t.printAreaClear,
              run: onSelection((_target, _, context) => apply(context, { printArea: null })),
            }),
          ],
        },
        pageBreaksMenu,
        { ...setUpPage, label: t.printTitles, icon: "heading" },
        defineCommand("header-footer-open", {
          ...WITH_FILE,
          label: t.headerFooter,
          icon: "headerFooter",
          opens: ({ host, onClose }) => (
            <HeaderFooterDialog
              read={() => readHeaderFooter(host.commandContext())}
              apply={(edit) => setHeaderFooter(host.commandContext(), edit)}
              onClose={onClose}
            />
          ),
        }),
      ],
    },
    {
      id: "sheet-options",
      label: t.sheetOptions,
      icon: "grid",
      items: [
        {
          kind: "stack",
          ticks: true,
          items: [
            toggle("print-gridlines", "printGridlines", "grid"),
            toggle("print-headings", "printHeadings", "tableRows"),
            previewPageBreaks,
          ],
        },
      ],
    },
  ],
};
