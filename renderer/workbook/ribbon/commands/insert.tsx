import { cellAddress } from "../../../../shared/workbook/index.ts";
import { defineMessages, type RibbonTab, wordsFor } from "../../../ui-kit/index.ts";
import { SymbolDialog } from "../../panels/index.ts";
import { activeCellOf, gridTarget, type ViewCommandContext } from "../../view/index.ts";
import { defineCommand } from "../command.ts";
import type { RibbonState } from "../state.ts";
import { link } from "./links.tsx";
import { NEW_NOTE_GROUP } from "./notes.ts";

const t = defineMessages({
  appSymbolNeedsCell: ["请先选择要放符号的单元格。", "Select the cell for the symbol first."],
  appSymbolInsertFailed: ["无法插入符号。", "The symbol could not be inserted."],
  appSymbolInserted: ["已把“{char}”插入 {cell}。", 'Put "{char}" into {cell}.'],
  insert: ["插入", "Insert"],
  links: ["链接", "Links"],
  symbols: ["符号", "Symbols"],
  symbol: ["符号", "Symbol"],
});

/**
 * The new content of the cell. In a formula, the symbol is appended by an operator, so that the cell remains a formula.
 */
function withSymbol(value: unknown, formula: string, symbol: string): string {
  return formula ? `${formula}&"${symbol}"` : `${value ?? ""}${symbol}`;
}

function insertSymbol(context: ViewCommandContext, symbol: string) {
  const target = gridTarget(context);
  if (!target) return context.setMessage(t.appSymbolNeedsCell());
  const cell = activeCellOf(target);
  try {
    const content = withSymbol(cell.getRawValue(), cell.getFormula(), symbol);
    if (content.startsWith("=") && cell.getFormula()) cell.setFormula(content);
    else cell.setValue(content);
  } catch (error) {
    return context.setMessage(wordsFor(error, t.appSymbolInsertFailed()));
  }
  context.setMessage(t.appSymbolInserted({ char: symbol, cell: cellAddress(cell.getRow(), cell.getColumn()) }));
}

/**
 * The groups of the insert tab, without those for charts, pictures, shapes and pivot tables. These come before them.
 */
export const INSERT_TAB: RibbonTab<RibbonState> = {
  id: "insert",
  label: t.insert,
  groups: [
    { id: "links", label: t.links, icon: "link", items: [link] },
    NEW_NOTE_GROUP,
    {
      id: "symbols",
      label: t.symbols,
      icon: "symbol",
      items: [
        defineCommand("symbol-open", {
          label: t.symbol,
          icon: "symbol",
          opens: ({ host, onClose }) => (
            <SymbolDialog onInsert={(symbol) => insertSymbol(host.commandContext(), symbol)} onClose={onClose} />
          ),
        }),
      ],
    },
  ],
};
