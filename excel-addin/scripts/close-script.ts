import { reachingScript, savingScript } from "./reaching.ts";

/**
 * Saves the workbooks of every Excel once more, and quits it. The task pane keeps changing the workbooks that it is open
 * in, so each Excel is quit right after its save, with its alerts off: it would ask about those changes.
 *
 * An Excel with a workbook that could not be saved, or that is still open after the quit, is left running.
 */
export function buildCloseAllExcelScript(): string {
  return `${reachingScript("LumaroExcelEnumClose")}${savingScript("Save-LumaroWorkbooksBeforeClose")}
$tally = @{ Closed = 0; Failures = 0; Unreachable = 0; Terminated = 0 }
$attached = 'no'
$quitting = New-Object 'System.Collections.Generic.List[Diagnostics.Process]'

function Close-LumaroInstance($excel) {
  $failed = 1
  try { $failed = Save-LumaroWorkbooksBeforeClose $excel (New-Object 'System.Collections.Generic.List[string]') } catch { }
  if ($failed -gt 0) {
    $tally.Failures += $failed
    return $false
  }
  try {
    $excel.DisplayAlerts = $false
    [void]$excel.Quit()
    $tally.Closed++
    return $true
  } catch {
    $tally.Failures++
    # Left off, the person's own close would ask nothing either.
    try { $excel.DisplayAlerts = $true } catch { }
    return $false
  }
}

if ($canEnumerate) {
  $found = @(Use-LumaroExcels {
    param($excel, $id)
    # Held from before the quit, since the id may soon be another program's.
    $process = [Diagnostics.Process]::GetProcessById($id)
    $null = $process.Handle
    if (Close-LumaroInstance $excel) { $quitting.Add($process) }
  })
  if (@($found | Where-Object { $_.State -eq 'reached' }).Count -gt 0) { $attached = 'yes' }
  $tally.Unreachable = @($found | Where-Object { $_.State -ne 'reached' }).Count
}
if ($attached -eq 'no') {
  try {
    $excel = [Runtime.InteropServices.Marshal]::GetActiveObject('Excel.Application')
    $attached = 'yes'
    if (Close-LumaroInstance $excel) {
      # Its process is not known, and can't be watched as the others are below.
      Start-Sleep -Seconds 2
      if ($excel.Workbooks.Count -gt 0) {
        $tally.Failures++
        $excel.DisplayAlerts = $true
      }
    }
    Clear-LumaroObject $excel
  } catch { }
}

# An object of Excel's that is still held here would keep it alive.
$excel = $null
[GC]::Collect()
[GC]::WaitForPendingFinalizers()
[GC]::Collect()

$deadline = [DateTime]::UtcNow.AddSeconds(10)
$lingering = @($quitting | Where-Object { -not $_.HasExited })
while ($lingering.Count -gt 0 -and [DateTime]::UtcNow -lt $deadline) {
  Start-Sleep -Milliseconds 500
  $lingering = @($quitting | Where-Object { -not $_.HasExited })
}
if ($lingering.Count -gt 0) {
  # With a workbook still open, a macro or the person has called the quit off, and there may be new work in it.
  $ids = @($lingering | ForEach-Object { $_.Id })
  $found = @(Use-LumaroExcels { param($excel, $id) if ($ids -contains $id) { $excel.DisplayAlerts = $true } })
  $inUse = @($found | Where-Object { $_.State -ne 'empty' } | ForEach-Object { $_.Process })
  foreach ($process in $lingering) {
    if ($inUse -contains $process.Id) {
      $tally.Failures++
      continue
    }
    try {
      $process.Kill()
      $tally.Terminated++
    } catch { }
  }
}
Write-Output ('CLOSESUMMARY:closed=' + $tally.Closed + ';failures=' + $tally.Failures + ';unreachable=' + $tally.Unreachable + ';terminated=' + $tally.Terminated + ';attached=' + $attached)
`;
}
