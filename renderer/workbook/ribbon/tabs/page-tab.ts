import type { RibbonTab } from "../../../ui-kit/index.ts";
import { hasFile, sends } from "../send.ts";
import type { RibbonState, WorkbookCommand } from "../state.ts";
import { t } from "./messages.ts";

const WITH_FILE = { enabled: hasFile, whyUnavailable: t.needsFile };

const choice = (command: string, label: () => string, checked: (state: RibbonState) => boolean): WorkbookCommand =>
  sends(command, { ...WITH_FILE, label, checked });

/** By the numbers that files give to them. */
const PAPERS = [
  [9, "A4 (210 × 297 mm)"],
  [8, "A3 (297 × 420 mm)"],
  [11, "A5 (148 × 210 mm)"],
  [13, "B5 (182 × 257 mm)"],
  [1, "Letter (8.5 × 11 in)"],
  [5, "Legal (8.5 × 14 in)"],
] as const;

export const PAGE_TAB: RibbonTab<RibbonState> = {
  id: "page",
  label: t.pageLayout,
  groups: [
    {
      id: "page-setup",
      label: t.pageSetup,
      icon: "slideSize",
      launcher: sends("page-setup-open", { ...WITH_FILE, label: t.pageSetupMore }),
      items: [
        {
          kind: "menu",
          label: t.margins,
          icon: "margins",
          ...WITH_FILE,
          items: [
            choice("page-margins:normal", t.marginsNormal, ({ pageSetup }) => pageSetup.margins === "normal"),
            choice("page-margins:wide", t.marginsWide, ({ pageSetup }) => pageSetup.margins === "wide"),
            choice("page-margins:narrow", t.marginsNarrow, ({ pageSetup }) => pageSetup.margins === "narrow"),
          ],
        },
        {
          kind: "menu",
          label: t.paperOrientation,
          icon: "orientation",
          ...WITH_FILE,
          items: [
            choice("page-orientation:portrait", t.portrait, ({ pageSetup }) => pageSetup.orientation === "portrait"),
            choice("page-orientation:landscape", t.landscape, ({ pageSetup }) => pageSetup.orientation === "landscape"),
          ],
        },
        {
          kind: "menu",
          label: t.paperSize,
          icon: "file",
          ...WITH_FILE,
          items: PAPERS.map(([size, name]) =>
            choice(
              `page-paper:${size}`,
              () => name,
              ({ pageSetup }) => pageSetup.paperSize === size,
            ),
          ),
        },
        {
          kind: "menu",
          label: t.printArea,
          icon: "printArea",
          ...WITH_FILE,
          items: [
            sends("print-area-set", { ...WITH_FILE, label: t.printAreaSet }),
            sends("print-area-clear", { ...WITH_FILE, label: t.printAreaClear }),
          ],
        },
        {
          kind: "menu",
          label: t.breaks,
          icon: "pageBreak",
          ...WITH_FILE,
          items: [
            sends("page-break-insert", { ...WITH_FILE, label: t.breakInsert }),
            sends("page-break-remove", { ...WITH_FILE, label: t.breakRemove }),
            sends("page-break-reset", { ...WITH_FILE, label: t.breakReset }),
          ],
        },
        sends("page-setup-open", { ...WITH_FILE, label: t.printTitles, icon: "heading" }),
        sends("header-footer-open", { ...WITH_FILE, label: t.headerFooter, icon: "headerFooter" }),
      ],
    },
    {
      id: "sheet-options",
      label: t.sheetOptions,
      icon: "grid",
      items: [
        {
          kind: "stack",
          items: [
            sends("print-gridlines", {
              ...WITH_FILE,
              label: t.printGridlines,
              icon: "grid",
              checked: ({ pageSetup }) => pageSetup.printGridlines === true,
            }),
            sends("print-headings", {
              ...WITH_FILE,
              label: t.printHeadings,
              icon: "tableRows",
              checked: ({ pageSetup }) => pageSetup.printHeadings === true,
            }),
            sends("toggle-page-break-preview", {
              ...WITH_FILE,
              label: t.breakPreview,
              icon: "pageBreak",
              checked: ({ breakPreviews, sheetId }) => breakPreviews.has(sheetId),
            }),
          ],
        },
      ],
    },
  ],
};
