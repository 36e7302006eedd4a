/** Replaces the system's login manager, which announces sleep and shutdown. */
import { spawnSync } from "node:child_process";
import { onTestFinished } from "vitest";
import { BUS_ITSELF, callBus, connectSessionBus } from "../../packages/desktop/system/session-bus.ts";
import { hasSessionBus, startSessionBus } from "../../packages/desktop/testing/test-panel.ts";

export const CAN_ANNOUNCE_SLEEP = hasSessionBus && !spawnSync("gdbus", ["help"]).error;

const MANAGER = "org.freedesktop.login1";

export async function startLoginManager() {
  const address = await startSessionBus();
  const bus = await connectSessionBus(address);
  if (!bus) throw new Error("No bus");
  onTestFinished(() => void bus.connection.stream.destroy());
  await callBus(bus, { ...BUS_ITSELF, member: "RequestName", signature: "su", body: [MANAGER, 0] });
  const announce = (what: string, isComing: boolean) =>
    bus.sendSignal("/org/freedesktop/login1", `${MANAGER}.Manager`, what, "b", [isComing]);
  return {
    env: { DBUS_SYSTEM_BUS_ADDRESS: address },
    sleep: () => announce("PrepareForSleep", true),
    wake: () => announce("PrepareForSleep", false),
    shutDown: () => announce("PrepareForShutdown", true),
  };
}
