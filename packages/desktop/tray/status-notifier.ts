/** The tray icon on Linux: an item on the session bus, which is announced to the panel. */
import type { MessageBus } from "@homebridge/dbus-native";
import { ignore } from "../base/waiting.ts";
import { BUS_ITSELF, type BusInterface, callBus } from "../system/session-bus.ts";
import { MENU_PATH, serveMenu } from "./bus-menu.ts";
import { reorderChannels, TRAY_ICON_SIDE, type Tray, type TrayContent } from "./tray.ts";

const WATCHER = "org.kde.StatusNotifierWatcher";
const ITEM: BusInterface = {
  name: "org.kde.StatusNotifierItem",
  methods: { Activate: ["ii", ""], SecondaryActivate: ["ii", ""] },
  properties: {
    Category: "s",
    Id: "s",
    Title: "s",
    Status: "s",
    IconName: "s",
    IconPixmap: "a(iiay)",
    ToolTip: "(sa(iiay)ss)",
    ItemIsMenu: "b",
    Menu: "o",
  },
};

/** Creates the icon, which owns the connection from now on. */
export async function createStatusNotifier(bus: MessageBus, content: TrayContent): Promise<Tray> {
  const { rgba, tooltip, menu, onClick, onLiveChanged } = content;
  const name = `org.kde.StatusNotifierItem-${process.pid}-1`;
  let isLive = false;

  function setLive(live: boolean): void {
    if (live === isLive) return;
    isLive = live;
    onLiveChanged?.(live);
  }

  async function announce(): Promise<void> {
    const watcher = { destination: WATCHER, path: "/StatusNotifierWatcher", interface: WATCHER };
    const call = callBus(bus, { ...watcher, member: "RegisterStatusNotifierItem", signature: "s", body: [name] });
    setLive((await call.then(() => true, ignore)) ?? false);
  }

  const activate = () => void onClick();
  const item = {
    Category: "ApplicationStatus",
    Id: tooltip,
    Title: tooltip,
    Status: "Active",
    IconName: rgba ? "" : "application-x-executable",
    IconPixmap: rgba ? [[TRAY_ICON_SIDE, TRAY_ICON_SIDE, reorderChannels(rgba, [3, 0, 1, 2])]] : [],
    ToolTip: ["", [], tooltip, ""],
    ItemIsMenu: false,
    Menu: MENU_PATH,
    Activate: activate,
    SecondaryActivate: activate,
  };
  bus.exportInterface(item, "/StatusNotifierItem", ITEM);
  const setMenu = serveMenu(bus, menu);
  bus.connection.stream.on("close", () => setLive(false));
  bus.connection.on("message", ({ member, body }: { member?: string; body?: unknown[] }) => {
    if (member !== "NameOwnerChanged" || body?.[0] !== WATCHER) return;
    if (body[2]) void announce();
    else setLive(false);
  });
  const watcherChanges = `type='signal',sender='${BUS_ITSELF.destination}',member='NameOwnerChanged',arg0='${WATCHER}'`;
  await callBus(bus, { ...BUS_ITSELF, member: "AddMatch", signature: "s", body: [watcherChanges] });
  await callBus(bus, { ...BUS_ITSELF, member: "RequestName", signature: "su", body: [name, 0] });
  // This isn't awaited, since a panel that hangs must not delay the program's start.
  void announce();

  return {
    ok: true,
    get isLive() {
      return isLive;
    },
    setMenu,
    showBalloon: () => false,
    destroy() {
      isLive = false;
      bus.connection.stream.destroy();
    },
  };
}
