/** An icon in the system's tray. */

export type TrayMenuItem = { readonly label: string; readonly onClick: () => void } | "separator";

export interface TrayOptions {
  /**
   * The path of a picture in any format that the browser supports. If it is missing or damaged, the system's default
   * icon is shown.
   */
  readonly iconPath: string;
  readonly tooltip: string;
  readonly menu: readonly TrayMenuItem[];
  readonly onClick: () => void;
  /** Called when a tray begins or stops to show the icon. */
  readonly onLiveChanged?: (isLive: boolean) => void;
}

export interface Tray {
  readonly ok: true;
  /** Whether a tray shows the icon at this moment. A panel can start after the program, or restart. */
  readonly isLive: boolean;
  setMenu(menu: readonly TrayMenuItem[]): void;
  /** Shows a notification. Returns false if the tray doesn't support that. */
  showBalloon(title: string, body: string): boolean;
  destroy(): void;
}

export const TRAY_ICON_SIDE = 32;

/** The content of a tray icon. `rgba` has `TRAY_ICON_SIDE` rows with as many pixels. */
export type TrayContent = Omit<TrayOptions, "iconPath"> & {
  readonly rgba: Uint8Array | undefined;
  /** Called at the end of the session, which only Windows reports to the icon's program. */
  readonly onSessionEnd: () => void;
};

/** Reorders the bytes of each pixel. `order` has the old position for each new byte. */
export function reorderChannels(rgba: Uint8Array, order: readonly [number, number, number, number]): Buffer {
  return Buffer.from(rgba.map((_, at) => rgba[at - (at % 4) + (order[at % 4] ?? 0)] ?? 0));
}

export function choose(item: TrayMenuItem | undefined): void {
  if (typeof item === "object") item.onClick();
}
