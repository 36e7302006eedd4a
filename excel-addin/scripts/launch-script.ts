/**
 * Opens a workbook in a new instance of Excel, and further ones in addition. The paths are in the environment. Web
 * addresses can't be checked in advance like files, so errors are left to Excel.
 */
export const LAUNCH_SCRIPT = `
$ErrorActionPreference = 'Stop'
function ConvertTo-LumaroField($text) { [Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes([string]$text)) }
function Clear-LumaroObject($object) {
  if ($null -ne $object) { [void][Runtime.InteropServices.Marshal]::ReleaseComObject($object) }
}
try {
  $path = [Environment]::GetEnvironmentVariable('LUMARO_EXPERIENCE_WORKBOOK_PATH', 'Process')
  if ([string]::IsNullOrWhiteSpace($path) -or -not (Test-Path -LiteralPath $path)) {
    throw 'Lumaro experience workbook was not found'
  }
  $excel = New-Object -ComObject Excel.Application
  $excel.Visible = $true
  $book = $excel.Workbooks.Open($path)
  [void]$book.Activate()
  Clear-LumaroObject $book
  $reopen = [string][Environment]::GetEnvironmentVariable('LUMARO_REOPEN_PATHS', 'Process')
  foreach ($path in $reopen.Split('|')) {
    if ([string]::IsNullOrWhiteSpace($path)) { continue }
    if ($path -notmatch '^https?://' -and -not (Test-Path -LiteralPath $path)) {
      'LUMARO_REOPEN_MISSING:' + (ConvertTo-LumaroField $path)
      continue
    }
    $problem = 'unknown COM error'
    $isOpen = $false
    for ($attempt = 1; $attempt -le 3 -and -not $isOpen; $attempt++) {
      try {
        Clear-LumaroObject ($excel.Workbooks.Open($path))
        $isOpen = $true
      } catch {
        $problem = $_.Exception.Message
        if ($attempt -lt 3) { Start-Sleep -Milliseconds 1500 }
      }
    }
    if (-not $isOpen) {
      'LUMARO_REOPEN_FAILED:' + (ConvertTo-LumaroField $path) + ':' + (ConvertTo-LumaroField $problem)
    }
  }
  Clear-LumaroObject $excel
  $excel = $null
  [GC]::Collect()
  [GC]::WaitForPendingFinalizers()
} catch {
  [Console]::Error.WriteLine($_.Exception.Message)
  exit 1
}
`;
