/** A menu without submenus on the bus, which a panel draws. The root has the id 0, and the items begin with 1. */
import type { MessageBus } from "@homebridge/dbus-native";
import type { BusInterface } from "../system/session-bus.ts";
import { choose, type TrayMenuItem } from "./tray.ts";

export const MENU_PATH = "/MenuBar";

const LAYOUT = "(ia{sv}av)";
const MENU: BusInterface = {
  name: "com.canonical.dbusmenu",
  methods: {
    GetLayout: ["iias", `u${LAYOUT}`],
    GetGroupProperties: ["aias", "a(ia{sv})"],
    Event: ["isvu", ""],
    EventGroup: ["a(isvu)", "ai"],
    AboutToShow: ["i", "b"],
    AboutToShowGroup: ["ai", "aiai"],
  },
  properties: { Version: "u", Status: "s", TextDirection: "s" },
};

/** Provides the menu. Returns a function that replaces the items. */
export function serveMenu(bus: MessageBus, first: readonly TrayMenuItem[]): (items: readonly TrayMenuItem[]) => void {
  let items = first;
  let revision = 1;
  const itemIds = () => items.map((_, index) => index + 1);
  const layout = (id: number): unknown[] => {
    const children = id === 0 ? itemIds().map((child) => [LAYOUT, layout(child)]) : [];
    return [id, propertiesOf(items[id - 1]), children];
  };
  const hear = (id: number, event: string) => void (event === "clicked" && choose(items[id - 1]));
  const implementation = {
    Version: 3,
    Status: "normal",
    TextDirection: "ltr",
    GetLayout: (id: number) => [revision, layout(id)],
    GetGroupProperties: (ids: number[]) =>
      (ids.length > 0 ? ids : itemIds()).map((id) => [id, propertiesOf(items[id - 1])]),
    Event: hear,
    EventGroup(events: [number, string][]) {
      for (const [id, event] of events) hear(id, event);
      return [];
    },
    AboutToShow: () => false,
    AboutToShowGroup: () => [[], []],
  };
  bus.exportInterface(implementation, MENU_PATH, MENU);
  return (next) => {
    items = next;
    bus.sendSignal(MENU_PATH, MENU.name, "LayoutUpdated", "ui", [++revision, 0]);
  };
}

function propertiesOf(item: TrayMenuItem | undefined): unknown[] {
  if (item === undefined) return [["children-display", ["s", "submenu"]]];
  if (item === "separator") return [["type", ["s", "separator"]]];
  // Underscores are doubled, since a single one would mark an access key.
  return [["label", ["s", item.label.replaceAll("_", "__")]]];
}
