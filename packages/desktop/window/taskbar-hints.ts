/// <reference path="./x11.d.ts" />
/** Sets window hints directly with an X11 window manager, which the browser doesn't. */
import type { Client, Display } from "x11";
import { ignore, within } from "../base/waiting.ts";

export type TaskbarHint = "SKIP_TASKBAR" | "DEMANDS_ATTENTION" | "ABOVE";

/** The properties by which a window is recognised, since the browser doesn't report its id. */
export interface WindowIdentity {
  readonly processId: number;
  readonly title: string;
}

const MAX_WAIT_MS = 5000;
const MAX_LONGS = 4096;
const CLIENT_MESSAGE = 33;
/** The event mask for messages to the window manager: substructure notify and redirect. */
const TO_WINDOW_MANAGER = 0x180000;

/** Sets a hint. Returns false if there is no such window manager, or the window isn't found for certain. */
export async function setTaskbarHint(identity: WindowIdentity, hint: TaskbarHint, isSet: boolean): Promise<boolean> {
  if (process.platform !== "linux" || !process.env.DISPLAY) return false;
  const { createClient } = await import("x11");
  const connecting = new Promise<Display>((resolve, reject) => {
    createClient((error, display) => (error ? reject(error) : resolve(display))).on("error", reject);
  });
  const display = await within(MAX_WAIT_MS, "Reaching the display", connecting).catch(ignore);
  if (!display) return false;
  return within(MAX_WAIT_MS, "Asking the window manager", ask(display, identity, hint, isSet))
    .catch(() => false)
    .finally(() => display.client.terminate());
}

async function ask({ client, screen }: Display, identity: WindowIdentity, hint: TaskbarHint, isSet: boolean) {
  const root = screen[0]?.root ?? 0;
  const [window, another] = await windowsOf(client, root, identity);
  if (window === undefined || another !== undefined) return false;
  const event = Buffer.alloc(32);
  event.set([CLIENT_MESSAGE, 32]);
  const [state, which] = [await atom(client, "_NET_WM_STATE"), await atom(client, `_NET_WM_STATE_${hint}`)];
  for (const [at, value] of [window, state, Number(isSet), which, 0, 1].entries())
    event.writeUInt32LE(value, 4 + 4 * at);
  client.SendEvent(root, 0, TO_WINDOW_MANAGER, event);
  // Any answer shows that the server has handled the previous requests.
  await reply((answer) => client.GetInputFocus(answer));
  return true;
}

async function windowsOf(client: Client, root: number, { processId, title }: WindowIdentity): Promise<number[]> {
  const matches: number[] = [];
  for (const window of numbers(await property(client, root, "_NET_CLIENT_LIST"))) {
    // A window can close while its properties are read.
    const read = (name: string) => property(client, window, name).catch(() => Buffer.alloc(0));
    const isBrowsers = numbers(await read("_NET_WM_PID"))[0] === processId;
    if (isBrowsers && String(await read("_NET_WM_NAME")) === title) matches.push(window);
  }
  return matches;
}

async function property(client: Client, window: number, name: string): Promise<Buffer> {
  const id = await atom(client, name);
  return (await reply<{ data: Buffer }>((answer) => client.GetProperty(0, window, id, 0, 0, MAX_LONGS, answer))).data;
}

function atom(client: Client, name: string): Promise<number> {
  return reply((answer) => client.InternAtom(false, name, answer));
}

function numbers(data: Buffer): number[] {
  return Array.from({ length: data.length >> 2 }, (_, at) => data.readUInt32LE(4 * at));
}

function reply<Value>(request: (answer: (error: Error | null, value: Value) => true) => void): Promise<Value> {
  return new Promise((resolve, reject) =>
    request((error, value) => {
      if (error) reject(error);
      else resolve(value);
      // This marks the error as handled for the library.
      return true;
    }),
  );
}
