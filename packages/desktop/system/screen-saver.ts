/** The screen saver of a Linux desktop. Most of them blank the display whatever the login manager has been asked. */
import { ignore } from "../base/waiting.ts";
import { callBus, connectSessionBus } from "./session-bus.ts";

const INHIBIT = {
  destination: "org.freedesktop.ScreenSaver",
  path: "/org/freedesktop/ScreenSaver",
  interface: "org.freedesktop.ScreenSaver",
  member: "Inhibit",
  signature: "ss",
} as const;

/** Holds it off, where the desktop has one that listens. Answers what lets it go again. */
export function inhibitScreenSaver(program: string, reason: string): () => void {
  const connecting = connectSessionBus(process.env.DBUS_SESSION_BUS_ADDRESS).catch(ignore);
  void connecting.then((bus) => bus && callBus(bus, { ...INHIBIT, body: [program, reason] })).catch(ignore);
  // The hold ends with the connection that asked for it.
  return () => void connecting.then((bus) => bus?.connection.stream.destroy());
}
