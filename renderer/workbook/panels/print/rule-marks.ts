/** Data bars and icons of conditional formats, drawn behind a cell's text as the grid draws them. */
import type { ICellData, Nullable } from "@univerjs/core";
import {
  DEFAULT_PADDING,
  DEFAULT_WIDTH,
  type IConditionalFormattingCellData,
  IIconSetType,
  iconMap,
} from "@univerjs/sheets-conditional-formatting";
import type { CSSProperties } from "react";

type MarkedCell = ICellData & IConditionalFormattingCellData;

const iconName = (type: string, id: number | string) => `--icon-${type}-${id}`;

/** All icons as CSS variables, so that a long column doesn't repeat them in each cell. */
export const ICONS_CSS = `:root { ${Object.entries(iconMap)
  .flatMap(([type, icons]) => icons.map((icon, id) => `${iconName(type, id)}: url("${icon}");`))
  .join(" ")} }`;

function barOf({ color, value, startPoint, isGradient }: NonNullable<MarkedCell["dataBar"]>): string {
  const share = (value > 0 ? 100 - startPoint : startPoint) * (Math.abs(value) / 100);
  const from = value > 0 ? startPoint : startPoint - share;
  const faded = isGradient ? "#fff" : color;
  const colors = value > 0 ? [color, faded] : [faded, color];
  // In CSS, a percentage as position refers to the remaining space beside the bar.
  const place = share < 100 ? (100 * from) / (100 - share) : 0;
  return `linear-gradient(90deg, ${colors.join(", ")}) ${place}% center / ${share}% calc(100% - 4px) no-repeat`;
}

export function ruleMarksCss(cell: Nullable<MarkedCell>, fill: string | undefined): CSSProperties {
  const { dataBar, iconSet } = cell ?? {};
  const icon = iconSet && iconSet.iconType !== IIconSetType.empty ? iconSet : undefined;
  if (!dataBar && !icon) return {};
  const layers = [
    icon &&
      `var(${iconName(icon.iconType, icon.iconId)}) ${DEFAULT_PADDING}px center / ${DEFAULT_WIDTH}px ${DEFAULT_WIDTH}px no-repeat`,
    dataBar && barOf(dataBar),
    fill,
  ];
  return {
    background: layers.filter(Boolean).join(", "),
    ...(icon && { paddingLeft: 2 * DEFAULT_PADDING + DEFAULT_WIDTH }),
  };
}
