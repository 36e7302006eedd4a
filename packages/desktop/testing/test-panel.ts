/** A separate session bus for tests, with a panel that accepts tray icons like a desktop. */
import { execFile, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { onTestFinished } from "vitest";
import { BUS_ITSELF, callBus, connectSessionBus } from "../system/session-bus.ts";

export const hasSessionBus =
  process.platform === "linux" && ["dbus-daemon", "dbus-send"].every((tool) => !spawnSync(tool, ["--help"]).error);

const WATCHER = "org.kde.StatusNotifierWatcher";

/** Starts a session bus and returns its address. It has no other services, and ends with the test. */
export async function startSessionBus(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), "bus-"));
  const rules = '<allow own="*"/><allow send_destination="*"/><allow receive_sender="*"/>';
  const config = `<listen>unix:path=${folder}/bus</listen><policy context="default">${rules}</policy>`;
  writeFileSync(join(folder, "bus.conf"), `<busconfig>${config}</busconfig>`);
  const daemon = spawn("dbus-daemon", [`--config-file=${folder}/bus.conf`, "--print-address"]);
  onTestFinished(() => {
    daemon.kill();
    rmSync(folder, { recursive: true, force: true });
  });
  return String(await once(daemon.stdout, "data")).trim();
}

export async function startPanel(address: string) {
  const bus = await connectSessionBus(address);
  if (!bus) throw new Error("No bus");
  const items: string[] = [];
  const watcher = { RegisterStatusNotifierItem: (name: string) => void items.push(name) };
  const methods = { RegisterStatusNotifierItem: ["s", ""] } as const;
  bus.exportInterface(watcher, "/StatusNotifierWatcher", { name: WATCHER, methods, properties: {} });
  await callBus(bus, { ...BUS_ITSELF, member: "RequestName", signature: "su", body: [WATCHER, 0] });

  /** Calls a method with the reference tool, which checks the item's answer. */
  async function send(path: string, method: string, ...args: string[]): Promise<string> {
    const options = [`--bus=${address}`, "--print-reply", "--reply-timeout=120000", `--dest=${items.at(-1)}`];
    return (await promisify(execFile)("dbus-send", [...options, path, method, ...args])).stdout;
  }

  /** The labels of the menu, including separators. */
  async function menu(): Promise<string[]> {
    const layout = await send("/MenuBar", "com.canonical.dbusmenu.GetLayout", "int32:0", "int32:-1", "array:string:");
    return [...layout.matchAll(/"(?:label|type)"\s+variant\s+string "(.*)"/g)].map(([, label = ""]) => label);
  }

  return {
    items,
    menu,
    properties: () =>
      send("/StatusNotifierItem", "org.freedesktop.DBus.Properties.GetAll", "string:org.kde.StatusNotifierItem"),
    click: () => send("/StatusNotifierItem", "org.kde.StatusNotifierItem.Activate", "int32:0", "int32:0"),
    async choose(label: string): Promise<void> {
      const id = (await menu()).indexOf(label) + 1;
      await send(
        "/MenuBar",
        "com.canonical.dbusmenu.Event",
        `int32:${id}`,
        "string:clicked",
        "variant:int32:0",
        "uint32:0",
      );
    },
    stop: () => void bus.connection.stream.destroy(),
  };
}
