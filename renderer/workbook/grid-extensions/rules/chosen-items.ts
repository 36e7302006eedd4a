/**
 * Enters the value of a list item as its source has it: a text, a number or a date. The grid would parse the displayed
 * text as if it were typed, which makes the number 7 of the article "0007".
 */
import {
  CellValueType,
  DataValidationType,
  type ICellData,
  ICommandService,
  type IDataValidationRule,
  isTextFormat,
  type Nullable,
  numfmt,
} from "@univerjs/core";
import { DataValidatorRegistryService } from "@univerjs/data-validation";
import { type ISetRangeValuesCommandParams, SetRangeValuesCommand } from "@univerjs/sheets";
import {
  DataValidationListCacheService,
  getCellValueOrigin,
  type IListCacheItem,
  ListValidator,
  SheetDataValidationModel,
} from "@univerjs/sheets-data-validation";
import { ISheetCellDropdownManagerService } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, gridValue, inReverse, wrapMethod } from "../../grid/index.ts";

type Source = readonly Nullable<readonly Nullable<ICellData>[]>[];
type Content = Pick<ICellData, "v" | "t"> & { readonly pattern?: string };

/** Matches codes and long numbers, which would lose digits if they were converted. */
const KEPT_AS_TEXT = /^[-+]?0\d|\d{16}/;

/** The value of an item that was typed into the rule itself. */
function typedContent(label: string): Content {
  const number = Number(label);
  return label.trim() === "" || !Number.isFinite(number) || KEPT_AS_TEXT.test(label)
    ? gridValue(label)
    : { v: number, t: CellValueType.NUMBER };
}

/** The values of the source cells, by the texts that the list shows. */
function contentsOfSource(source: Source): Map<string, Content> {
  const contents = new Map<string, Content>();
  for (const cell of source.flatMap((row) => row ?? [])) {
    const v = getCellValueOrigin(cell);
    if (v === null || v === undefined) continue;
    const pattern = typeof v !== "string" && typeof cell?.s === "object" ? cell.s?.n?.pattern : undefined;
    const label = pattern ? numfmt.format(pattern, v, { throws: false }) : String(v);
    const t = cell?.t ?? (typeof v === "string" ? CellValueType.STRING : CellValueType.NUMBER);
    if (!contents.has(label)) contents.set(label, { v, t, ...(pattern && { pattern }) });
  }
  return contents;
}

export function enterChosenItems({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const lists = injector.get(DataValidationListCacheService);
  const rules = injector.get(SheetDataValidationModel);
  const sources = new WeakMap<IListCacheItem, Source | undefined>();
  const known = new WeakMap<IListCacheItem, Map<string, Content>>();

  function contentsOf(unitId: string, sheetId: string, rule: IDataValidationRule): Map<string, Content> {
    const items = lists.getOrCompute(unitId, sheetId, rule);
    const source = sources.get(items);
    const contents =
      known.get(items) ??
      (source ? contentsOfSource(source) : new Map(items.list.map((label) => [label, typedContent(label)])));
    known.set(items, contents);
    return contents;
  }

  let chosen: Content | undefined;
  const disposers = [
    wrapMethod(lists, "computeAndCache", (compute) => (unitId, sheetId, rule, results) => {
      const items = compute(unitId, sheetId, rule, results);
      // The grid declares a result for a single cell, but the result of a list is a range.
      sources.set(items, results?.[0]?.result?.[0]?.[0] as Source | undefined);
      return items;
    }),
  ];
  const entering = injector.get(ICommandService).beforeCommandExecuted((command) => {
    if (command.id !== SetRangeValuesCommand.id || !chosen) return;
    const { v, t, pattern } = chosen;
    const params = command.params as ISetRangeValuesCommandParams;
    params.value = { ...params.value, v, t, ...(pattern && { s: { n: { pattern } } }) };
  });
  disposers.push(() => entering.dispose());

  const list = injector.get(DataValidatorRegistryService).getValidatorItem(DataValidationType.LIST);
  if (list instanceof ListValidator)
    disposers.push(
      wrapMethod(list, "isValidType", (check) => async (entry, formula, rule) => {
        if (await check(entry, formula, rule)) return true;
        const { value, unitId, subUnitId } = entry;
        // The list has dates as displayed texts, so the grid wouldn't find their numbers in it.
        return (
          typeof value === "number" && [...contentsOf(unitId, subUnitId, rule).values()].some(({ v }) => v === value)
        );
      }),
    );
  // The service exists only in a page.
  const dropdowns = injector.has(ISheetCellDropdownManagerService) && injector.get(ISheetCellDropdownManagerService);
  if (dropdowns)
    disposers.push(
      wrapMethod(dropdowns, "showDropdown", (show) => (dropdown) => {
        if (dropdown.type !== "list" || dropdown.props.multiple) return show(dropdown);
        const { unitId, subUnitId, row, col, worksheet } = dropdown.location;
        const { onChange } = dropdown.props;
        return show({
          ...dropdown,
          props: {
            ...dropdown.props,
            onChange(labels: string[]) {
              // If people choose the item that the cell already has, the grid would clear the cell.
              const [label = dropdown.props.defaultValue ?? ""] = labels;
              const format = worksheet.getComposedCellStyle(row, col).n?.pattern ?? "General";
              // A cell with the Text format gets the displayed text.
              const rule = isTextFormat(format) ? undefined : rules.getRuleByLocation(unitId, subUnitId, row, col);
              const content = rule && contentsOf(unitId, subUnitId, rule).get(label);
              chosen = content && { ...content, ...(format !== "General" && { pattern: undefined }) };
              try {
                return onChange?.([label]) ?? true;
              } finally {
                chosen = undefined;
              }
            },
          },
        });
      }),
    );
  return inReverse(disposers);
}
