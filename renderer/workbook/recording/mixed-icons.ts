import type { ICommandInfo } from "@univerjs/core";
import {
  AddCfCommand,
  CFRuleType,
  type IAddCfCommandParams,
  IIconSetType,
  SetCfCommand,
} from "@univerjs/sheets-conditional-formatting";

/** Icon sets of the grid that files don't support. */
const UNKNOWN: readonly string[] = [IIconSetType.empty, "_5Felling"];

/**
 * Whether a command combines icons of different sets. The form allows that, but files only have complete sets, so a
 * save would fail.
 */
export function combinesIconSets({ id, params }: Readonly<ICommandInfo>): boolean {
  if (id !== AddCfCommand.id && id !== SetCfCommand.id) return false;
  const { rule } = (params as IAddCfCommandParams).rule;
  if (rule.type !== CFRuleType.iconSet) return false;
  const last = rule.config.length - 1;
  const isInOrder = (up: boolean) => rule.config.every(({ iconId }, at) => Number(iconId) === (up ? at : last - at));
  const isOneSet = rule.config.every(({ iconType }) => iconType === rule.config[0]?.iconType);
  return !isOneSet || UNKNOWN.includes(rule.config[0]?.iconType ?? "") || !(isInOrder(true) || isInOrder(false));
}
