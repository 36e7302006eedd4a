import { DesktopApp, type DesktopScreen, type DesktopWindow } from "@quorvel/desktop";
import { expect, test, vi } from "vitest";
import type { PetNotice, PetStateMessage } from "../../shared/desktop/index.ts";
import { PET_CHANNELS } from "../../shared/desktop/index.ts";
import { describeInstallation, FontScale, Preferences } from "../base/index.ts";
import { folderWith } from "../base/testing/folder-with.ts";
import { MainWindow } from "../window/index.ts";
import { DesktopPet } from "./desktop-pet.ts";

const bounds = { x: 0, y: 0, width: 1920, height: 1040 };
const screen = {
  displays: [{ id: 1, label: "", bounds, workArea: bounds, scaleFactor: 1, isPrimary: true }],
  displayMatching: () => screen.displays[0],
  on: () => () => {},
};

/** A program with a minimised main window. The windows that it opens are only recorded. */
function program(system: NodeJS.Platform = "win32") {
  const userDataFolder = folderWith();
  const app = new DesktopApp({ name: "Lumaro", userDataFolder });
  const preferences = new Preferences(userDataFolder);
  const installation = describeInstallation();
  const mainWindow = new MainWindow({ app, installation, preferences, fontScale: new FontScale(app, preferences) });
  const states: PetStateMessage[] = [];
  const listeners = new Map<string, () => void>();
  const on = (name: string, listener: () => void) => void listeners.set(name, listener);
  const page = {
    on,
    send: (_: string, state: PetStateMessage) => states.push(state),
    loadFile: async () => {},
    // If another test sets the clock forward, that looks like the end of a sleep.
    reload: async () => {},
  };
  const float = {
    bounds,
    contentSize: bounds,
    page,
    on,
    setBounds: async () => {},
    destroy: () => listeners.get("closed")?.(),
  };
  const opened = vi.fn(async () => float);
  const main = { state: "minimized", isVisible: true, on: () => {}, createFloatingWindow: opened };
  vi.spyOn(mainWindow, "getMainWindow").mockReturnValue(main as unknown as DesktopWindow);
  vi.spyOn(mainWindow, "watchDisplays").mockResolvedValue(screen as unknown as DesktopScreen);
  const send = vi.spyOn(mainWindow, "send").mockReturnValue();
  const pet = new DesktopPet({ app, installation, preferences, mainWindow, setNotificationGuard() {}, system });
  pet.initializeDesktopPet();
  const sender = { page, frameId: "", isMainFrame: true, url: "" } as never;
  return {
    pet,
    preferences,
    opened,
    send,
    float,
    height: () => states.at(-1)?.height,
    /** The threads whose results are shown to the person. */
    shown: () => states.at(-1)?.tasks.map(({ threadId }) => threadId),
    tell: (notice: PetNotice) => app.messages.deliver(PET_CHANNELS.notice, sender, [notice]),
    act: (requestId: string) =>
      app.messages.answer(PET_CHANNELS.action, sender, [{ type: "interaction-started", actionId: "a", requestId }]),
    happen: (event: string) => listeners.get(event)?.(),
  };
}

const result = (threadId: string) => ({ threadId, title: "周报", status: "completed" }) as const;

test("only Windows has it", async () => {
  const { pet, preferences, opened } = program("linux");
  preferences.write("desktop-pet-enabled", true);
  expect(pet.getDesktopPetState()).toEqual({ supported: false, enabled: false, introCompleted: false });
  await expect(pet.setDesktopPetEnabled(true)).rejects.toThrow("Desktop pet is supported on Windows only");
  expect(opened).not.toHaveBeenCalled();
});

test("cleared results don't return, and after a dismissal none appear until the person's next message", async () => {
  const { pet, tell, shown, send } = program();
  await pet.setDesktopPetEnabled(true);
  pet.publishDesktopPetTaskPopup([result("a"), result("b")]);
  tell({ kind: "clear-tasks" });
  expect(send).toHaveBeenLastCalledWith({ type: "pet-results-cleared" });
  pet.publishDesktopPetTaskPopup([result("a"), result("c")]);
  expect(shown()).toEqual(["c"]);
  pet.publishDesktopPetTaskPopup([result("a"), result("b")]);
  expect(shown()).toEqual(["b"]);

  tell({ kind: "dismiss-tasks" });
  pet.publishDesktopPetTaskPopup([result("d")]);
  pet.resumeDesktopPetTaskPopup(Date.now() - 60_000);
  expect(shown()).toEqual([]);
  pet.resumeDesktopPetTaskPopup(Date.now() + 1);
  expect(shown()).toEqual(["d"]);
});

test("the pet keeps its size while its window grows", async () => {
  const { pet, float, height, tell } = program();
  await pet.setDesktopPetEnabled(true);
  float.contentSize = { ...bounds, height: bounds.height - 36 };
  tell({ kind: "ready" });
  expect(height()).toBe(216 - 36);
  float.bounds = { ...bounds, height: bounds.height + 300 };
  pet.publishDesktopPetActivity(true);
  expect(height()).toBe(216 - 36);
});

test("the pet is hidden when people close it, disabled after a crash, and shown again when it is enabled", async () => {
  const { pet, preferences, opened, happen, send } = program();
  await pet.setDesktopPetEnabled(true);
  happen("closed");
  expect(pet.getDesktopPetState().enabled).toBe(true);
  await pet.setDesktopPetEnabled(true);
  happen("renderer-gone");
  expect(send).toHaveBeenLastCalledWith({ type: "pet-state", enabled: false });
  expect(pet.getDesktopPetState().enabled).toBe(false);
  expect(preferences.read("desktop-pet-enabled")).toBe(true);
  await pet.setDesktopPetEnabled(true);
  expect(opened).toHaveBeenCalledTimes(3);
});

test("the conversation gets an answer and returns its result, unless there is another question by then", async () => {
  const { pet, act, send } = program();
  await pet.setDesktopPetEnabled(true);
  const asked = { threadId: "t", createdAt: 1, agent: "助理", action: "写文件", reason: "保存" };
  pet.publishDesktopPetInteractionPopup({
    title: "周报",
    interaction: { kind: "authorization", requestId: "r", ...asked },
  });
  expect(await act("earlier")).toEqual({ actionId: "a", status: "already-resolved" });
  const outcome = act("r");
  expect(send).toHaveBeenLastCalledWith(expect.objectContaining({ type: "pet-interaction-action" }));
  pet.publishDesktopPetInteractionPopupActionResult({ actionId: "a", status: "error", message: "断网" });
  expect(await outcome).toEqual({ actionId: "a", status: "error", message: "断网" });
});
