import { reachingScript, savingScript } from "./reaching.ts";

/** Saves the workbooks of all instances, and lists those that have to be opened again. */
export function buildSaveAllWorkbooksScript(): string {
  return `${reachingScript("LumaroExcelEnum")}${savingScript("Save-LumaroWorkbooks")}
$paths = New-Object 'System.Collections.Generic.List[string]'
$tally = @{ Instances = 0; ComFailures = 0; ScanFailures = 0 }
$attached = 'no'
$examined = @()

# Another user's Excel on the same machine is none of ours.
function Get-LumaroExcelProcess {
  $session = [Diagnostics.Process]::GetCurrentProcess().SessionId
  Get-CimInstance Win32_Process -Filter "Name = 'EXCEL.EXE' AND SessionId = $session" -ErrorAction Stop
}

function Save-LumaroInstance($excel) {
  $tally.ComFailures += Save-LumaroWorkbooks $excel $paths
  $tally.Instances++
}

if ($canEnumerate) {
  $running = @()
  try { $running = @(Get-LumaroExcelProcess | ForEach-Object { [int]$_.ProcessId }) } catch { $tally.ScanFailures++ }
  $found = @(Use-LumaroExcels { param($excel) Save-LumaroInstance $excel })
  $examined = @($found | Where-Object { $_.State -ne 'unreachable' } | ForEach-Object { $_.Process })
  $tally.ComFailures += @($found | Where-Object { $_.State -eq 'unreachable' }).Count
  $framed = @($found | ForEach-Object { $_.Process })
  $tally.ComFailures += @($running | Where-Object { $framed -notcontains $_ }).Count
  $attached = 'yes'
} else {
  try {
    $excel = [Runtime.InteropServices.Marshal]::GetActiveObject('Excel.Application')
    try { Save-LumaroInstance $excel } finally { Clear-LumaroObject $excel }
    $attached = 'yes'
  } catch { }
}

# What an Excel that could not be asked was started with is open there, as far as anybody can tell.
try {
  foreach ($process in @(Get-LumaroExcelProcess)) {
    if ($examined -contains [int]$process.ProcessId) { continue }
    foreach ($piece in ([string]$process.CommandLine).Split('"')) {
      if ($piece -notmatch '\\.(xlsx|xlsm|xls|xlsb|xltx|xltm|xlam)$') { continue }
      if ($piece -match '(^|[\\\\/])Lumaro Excel Experience-[^\\\\/]*$') { continue }
      if ([IO.File]::Exists($piece)) { $paths.Add($piece) }
    }
  }
} catch { $tally.ScanFailures++ }

$seen = New-Object 'System.Collections.Generic.HashSet[string]' ([StringComparer]::OrdinalIgnoreCase)
$listed = @($paths | Where-Object { $seen.Add($_) })
$failures = $tally.ComFailures + $tally.ScanFailures
$outcome = if ($attached -eq 'yes' -and $failures -eq 0) { 'complete' } else { 'partial' }
$payload = [Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes($listed -join '|'))
Write-Output ('SUMMARY:instances=' + $tally.Instances + ';failures=' + $failures + ';attached=' + $attached)
Write-Output ('RESULT:' + $payload + ':END:' + $outcome)
`;
}
