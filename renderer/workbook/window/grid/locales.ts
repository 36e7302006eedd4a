/** The texts of the grid's own menus, tabs and dialogs. */
import { type ILocales, LocaleType, merge, mergeLocales } from "@univerjs/core";
import validationErrors from "@univerjs/data-validation/locale/zh-CN";
import design from "@univerjs/design/locale/zh-CN";
import docsUi from "@univerjs/docs-ui/locale/zh-CN";
import findReplace from "@univerjs/find-replace/locale/zh-CN";
import sheets from "@univerjs/sheets/locale/zh-CN";
import conditionalFormatting from "@univerjs/sheets-conditional-formatting-ui/locale/zh-CN";
import validationRules from "@univerjs/sheets-data-validation/locale/zh-CN";
import dataValidation from "@univerjs/sheets-data-validation-ui/locale/zh-CN";
import filterErrors from "@univerjs/sheets-filter/locale/zh-CN";
import filter from "@univerjs/sheets-filter-ui/locale/zh-CN";
import formulas from "@univerjs/sheets-formula/locale/zh-CN";
import formulaUi from "@univerjs/sheets-formula-ui/locale/zh-CN";
import notes from "@univerjs/sheets-note-ui/locale/zh-CN";
import numberFormats from "@univerjs/sheets-numfmt-ui/locale/zh-CN";
import sorting from "@univerjs/sheets-sort-ui/locale/zh-CN";
import sheetsUi from "@univerjs/sheets-ui/locale/zh-CN";
import ui from "@univerjs/ui/locale/zh-CN";

/** Texts that the grid shows, but doesn't contain. */
const progress = {
  analyzing: "正在分析公式",
  calculating: "正在计算",
  "array-analysis": "正在分析数组公式",
  "array-calculation": "正在计算数组公式",
  done: "计算完成",
};

const find = findReplace["find-replace"];
const findScope = { ...find.dialog["find-scope"], "current-sheet": "当前工作表", selection: "所选单元格" };
const partialSuccess = { "partial-success": "已替换 {0} 个匹配项，另有 {1} 个未能替换" };

const letDetail = (name: string, detail: string) => ({ name, detail });
/** Texts for which the grid uses other keys than in its own locale. */
const missing = {
  formula: { operation: { pasteFormula: "仅粘贴公式" } },
  "sheets-filter-ui": { permission: { filterErr: "该范围受保护，不能筛选" } },
  "sheets-formula": {
    functionList: {
      LET: {
        functionParameter: {
          name1: letDetail("名称1", "第一个名称，以字母或汉字开头"),
          nameValue1: letDetail("值1", "名称1 代表的值"),
          calculationOrName2: letDetail("计算或名称2", "用到以上名称的计算，或第二个名称"),
          nameValue2: letDetail("值2", "名称2 代表的值"),
          calculationOrName3: letDetail("计算或名称3", "用到以上名称的计算，或第三个名称"),
        },
      },
    },
  },
  "sheets-ui": {
    filter: { confirm: { error: "无法执行", notAllowedToInsertRange: "下面有筛选时隐藏的行，请先清除筛选" } },
    info: { error: "提示", forceStringInfo: "以文本形式存储的数字" },
    merge: { confirm: { warning: "提示", dismantleMergeCellWarning: "这会拆分一些合并单元格。要继续吗？" } },
  },
};

/**
 * The title of the validation panel. It is also the title of the list of all rules, which is shown in the same panel.
 */
const validationTitle = { "sheets-data-validation-ui": { panel: { addTitle: "数据验证" } } };

/** The name for new sheets, to which a number is added. It is the same as in new workbooks. */
const tabs = { ...sheets.sheets.tabs, sheet: "Sheet" };

export const locales: ILocales = {
  [LocaleType.ZH_CN]: merge(
    mergeLocales(
      design,
      ui,
      docsUi,
      { ...sheets, sheets: { ...sheets.sheets, tabs } },
      sheetsUi,
      { ...formulas, "sheets-formula": { ...formulas["sheets-formula"], progress } },
      formulaUi,
      numberFormats,
      {
        "find-replace": {
          ...find,
          dialog: {
            ...find.dialog,
            title: "查找和替换",
            "find-scope": findScope,
            "none-selected": "所选单元格中无结果",
          },
          replace: { ...find.replace, ...partialSuccess },
        },
      },
      conditionalFormatting,
      validationErrors,
      validationRules,
      dataValidation,
      filterErrors,
      filter,
      sorting,
      notes,
    ),
    missing,
    validationTitle,
  ),
};
