/**
 * The tray icon on Windows. A child process with PowerShell shows it, which gets commands as lines of JSON and ends
 * when its input closes.
 */
import { createInterface } from "node:readline";
import { deferred, ignore, within } from "../base/waiting.ts";
import { powerShell, startTool } from "../system/system-tool.ts";
import { choose, reorderChannels, TRAY_ICON_SIDE, type Tray, type TrayContent, type TrayMenuItem } from "./tray.ts";

const START_LIMIT_MS = 20_000;

/**
 * The script of the icon. When the system shuts down, it ends one program after another and waits for each answer,
 * beginning with this one. It only answers when its input has closed, so that the main program can end itself first.
 */
export const NOTIFY_ICON_SCRIPT = `Add-Type -AssemblyName System.Windows.Forms
Add-Type -AssemblyName System.Drawing
$orders = New-Object IO.StreamReader([Console]::OpenStandardInput(), [Text.Encoding]::UTF8)
$look = $orders.ReadLine() | ConvertFrom-Json
$tray = New-Object Windows.Forms.NotifyIcon
$tray.Text = $look.tooltip
$tray.Icon = [Drawing.SystemIcons]::Application
if ($look.pixels) {
  $bytes = [Convert]::FromBase64String($look.pixels)
  $bitmap = New-Object Drawing.Bitmap($look.side, $look.side)
  $area = New-Object Drawing.Rectangle(0, 0, $look.side, $look.side)
  $bits = $bitmap.LockBits($area, 'WriteOnly', 'Format32bppArgb')
  [Runtime.InteropServices.Marshal]::Copy($bytes, 0, $bits.Scan0, $bytes.Length)
  $bitmap.UnlockBits($bits)
  $tray.Icon = [Drawing.Icon]::FromHandle($bitmap.GetHicon())
}
$menu = New-Object Windows.Forms.ContextMenuStrip
$menu.add_ItemClicked({ [Console]::WriteLine($menu.Items.IndexOf($_.ClickedItem)) })
$tray.ContextMenuStrip = $menu
$tray.add_MouseClick({ if ($_.Button -eq 'Left') { [Console]::WriteLine('click') } })
$tray.Visible = $true
$script:reading = $orders.ReadLineAsync()
$timer = New-Object Windows.Forms.Timer
$timer.add_Tick({
  if (-not $script:reading.IsCompleted) { return }
  $line = $script:reading.Result
  if (-not $line) { [Windows.Forms.Application]::Exit(); return }
  $script:reading = $orders.ReadLineAsync()
  $order = $line | ConvertFrom-Json
  if ($order.balloon) { $tray.ShowBalloonTip(5000, $order.balloon.title, $order.balloon.body, 'Info'); return }
  $menu.Items.Clear()
  foreach ($label in $order.menu) { [void]$menu.Items.Add($label) }
})
$timer.Start()
[Microsoft.Win32.SystemEvents]::add_SessionEnded({
  [Console]::WriteLine('session-end')
  while ($script:reading.Result) { $script:reading = $orders.ReadLineAsync() }
})
try {
  $call = '[DllImport("kernel32.dll")] public static extern bool SetProcessShutdownParameters(uint level, uint flags);'
  [void](Add-Type -MemberDefinition $call -Name Shutdown -PassThru)::SetProcessShutdownParameters(0x3FF, 0)
} catch { }
[Console]::WriteLine('ready')
[Windows.Forms.Application]::Run()
$tray.Dispose()`;

export async function createNotifyIcon(content: TrayContent): Promise<Tray | undefined> {
  const { rgba, tooltip, onClick, onLiveChanged, onSessionEnd } = content;
  const { child, outcome } = startTool(powerShell(NOTIFY_ICON_SCRIPT));
  const order = (record: object) => void child.stdin.write(`${JSON.stringify(record)}\n`);
  const started = deferred<boolean>();
  let items = content.menu;
  let isLive = false;

  function setMenu(menu: readonly TrayMenuItem[]): void {
    items = menu;
    order({ menu: menu.map((item) => (item === "separator" ? "-" : item.label.replaceAll("&", "&&"))) });
  }

  createInterface(child.stdout).on("line", (line) => {
    if (line === "ready") started.resolve(true);
    else if (line === "click") onClick();
    else if (line === "session-end") onSessionEnd();
    else choose(items[Number.parseInt(line, 10)]);
  });
  void outcome.then(() => {
    started.resolve(false);
    if (!isLive) return;
    isLive = false;
    onLiveChanged?.(false);
  });
  order({ tooltip, side: TRAY_ICON_SIDE, pixels: rgba && reorderChannels(rgba, [2, 1, 0, 3]).toString("base64") });
  setMenu(items);
  if (!(await within(START_LIMIT_MS, "Showing the tray icon", started.promise).catch(ignore))) return void child.kill();
  isLive = true;
  onLiveChanged?.(true);

  return {
    ok: true,
    get isLive() {
      return isLive;
    },
    setMenu,
    showBalloon(title, body) {
      // The system doesn't show a notification without a text.
      if (isLive) order({ balloon: { title, body: body || " " } });
      return isLive;
    },
    destroy() {
      isLive = false;
      child.stdin.end();
    },
  };
}
