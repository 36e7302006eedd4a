/**
 * Brings a window to the front after the system has refused that, and has only highlighted its button in the taskbar.
 */
import { setTimeout as pause } from "node:timers/promises";
import { POWERSHELL_INPUT, powerShell, runTool } from "../system/system-tool.ts";
import { setTaskbarHint, type WindowIdentity } from "./taskbar-hints.ts";

const [TRIES, PAUSE_MS] = [6, 100];
/** How long the system takes to decide which window has the keyboard. */
const HOLD_MS = 150;

/** The script ends itself, so that the window doesn't stay above all others when this program has ended. */
export const RAISE_SCRIPT = `$wanted = ${POWERSHELL_INPUT} | ConvertFrom-Json
$calls = @'
[DllImport("user32.dll", CharSet = CharSet.Unicode)]
public static extern IntPtr FindWindowEx(IntPtr parent, IntPtr after, string kind, string title);
[DllImport("user32.dll")] public static extern uint GetWindowThreadProcessId(IntPtr window, out uint process);
[DllImport("user32.dll")] public static extern bool SetWindowPos(IntPtr window, IntPtr after, int x, int y, int width, int height, uint flags);
[DllImport("user32.dll")] public static extern bool SetForegroundWindow(IntPtr window);
[DllImport("user32.dll")] public static extern IntPtr GetForegroundWindow();
'@
$user = Add-Type -MemberDefinition $calls -Name Foreground -PassThru
$none = [IntPtr]::Zero
$window = $none
$owner = [uint32]0
do {
  $window = $user::FindWindowEx($none, $window, [NullString]::Value, $wanted.title)
  [void]$user::GetWindowThreadProcessId($window, [ref]$owner)
} until ($window -eq $none -or $owner -eq $wanted.processId)
if ($window -eq $none) { exit 1 }
try {
  [void]$user::SetWindowPos($window, [IntPtr](-1), 0, 0, 0, 0, 0x13)
  for ($tries = 0; $tries -lt ${TRIES} -and $user::GetForegroundWindow() -ne $window; $tries++) {
    Start-Sleep -Milliseconds ${PAUSE_MS}
    [void]$user::SetForegroundWindow($window)
  }
  Start-Sleep -Milliseconds ${HOLD_MS}
} finally {
  [void]$user::SetWindowPos($window, [IntPtr](-2), 0, 0, 0, 0, 0x13)
}`;

interface Keyboard {
  readonly take: () => Promise<void>;
  readonly isHeld: () => boolean;
}

/**
 * Puts the window above all others until it has the keyboard focus, for less than a second. Returns false if the system
 * doesn't support that.
 */
export async function raiseForMoment(
  identity: WindowIdentity,
  keyboard: Keyboard,
  system: NodeJS.Platform,
): Promise<boolean> {
  if (system === "win32") {
    const input = Buffer.from(JSON.stringify(identity)).toString("base64");
    return (await runTool(powerShell(RAISE_SCRIPT), input)).exitCode === 0;
  }
  if (!(await setTaskbarHint(identity, "ABOVE", true))) return false;
  try {
    for (let tries = 0; tries < TRIES && !keyboard.isHeld(); tries++) {
      await pause(PAUSE_MS);
      await keyboard.take();
    }
    await pause(HOLD_MS);
  } finally {
    await setTaskbarHint(identity, "ABOVE", false);
  }
  return true;
}
