import { type IUniverConfig, LogLevel, type Plugin, type PluginCtor, Univer } from "@univerjs/core";
import { FUniver } from "@univerjs/core/facade";
import { UniverUIPlugin } from "@univerjs/ui";
import type { WorkbookClipboard } from "../../../shared/workbook/index.ts";
import { clipboardOverride } from "./bridge-clipboard.ts";
import { followCommandedSheets } from "./commanded-sheets.ts";
import { forgetFailedServices } from "./failed-services.ts";
import { historyOverride } from "./history.ts";
import { createLeaseRecord, type LeaseRecord } from "./lease-record.ts";
import { patchRowChanges } from "./rows-in-pieces.ts";
import { patchSelectedRange } from "./selected-range.ts";

/** The grid's instance and its facade. There is one for each page. */
export interface GridRuntime {
  readonly univer: Univer;
  readonly api: FUniver;
  readonly lease: LeaseRecord;
}

type GridPlugin = PluginCtor<Plugin>;
type PluginEntry = GridPlugin | readonly [plugin: GridPlugin, options: object];

/** A group of plugins. A plugin of a later preset replaces an earlier one of the same name. */
export interface GridPreset {
  readonly plugins: readonly PluginEntry[];
}

interface GridOptions extends Omit<Partial<IUniverConfig>, "logLevel"> {
  readonly presets: readonly GridPreset[];
  readonly plugins?: readonly PluginEntry[];
}

export function createGridRuntime({ presets, plugins = [], override = [], ...config }: GridOptions): GridRuntime {
  forgetFailedServices();
  patchRowChanges();
  patchSelectedRange();
  const clipboard = hostClipboard();
  const univer = new Univer({ ...config, override: [...historyOverride, ...override], logLevel: LogLevel.WARN });
  for (const [plugin, options] of collectPlugins(presets, plugins)) {
    univer.registerPlugin(plugin, clipboard && isClipboardOwner(plugin) ? overClipboard(clipboard, options) : options);
  }
  followCommandedSheets({ univer });
  return { univer, api: FUniver.newAPI(univer), lease: createLeaseRecord() };
}

export function collectPlugins(
  presets: readonly GridPreset[],
  plugins: readonly PluginEntry[],
): readonly (readonly [GridPlugin, object | undefined])[] {
  const byName = new Map<string, readonly [GridPlugin, object | undefined]>();
  for (const [plugin, options] of presets.flatMap((preset) => preset.plugins).map(pairOf)) {
    byName.delete(plugin.pluginName);
    byName.set(plugin.pluginName, [plugin, options]);
  }
  for (const [plugin, options] of plugins.map(pairOf)) {
    if (byName.has(plugin.pluginName))
      throw new Error(
        `Plugin ${plugin.pluginName} already registered by presets or other ways! Repeated registration may cause potential problems, please check your code.`,
      );
    byName.set(plugin.pluginName, [plugin, options]);
  }
  return [...byName.values()];
}

function pairOf(entry: PluginEntry): readonly [GridPlugin, object | undefined] {
  return "pluginName" in entry ? [entry, undefined] : entry;
}

function hostClipboard(): WorkbookClipboard | undefined {
  return typeof window === "undefined" || !("workbookHost" in window) ? undefined : window.workbookHost.clipboard;
}

/** Whether a plugin is the grid's one that registers the clipboard for all others. */
function isClipboardOwner(plugin: GridPlugin): boolean {
  return plugin.pluginName === UniverUIPlugin.pluginName;
}

function overClipboard(clipboard: WorkbookClipboard, options: object = {}): object {
  const own = "override" in options && Array.isArray(options.override) ? options.override : [];
  return { ...options, override: [...clipboardOverride(clipboard), ...own] };
}
