/**
 * Saves the changed workbooks of the Excel that COM knows, and prints the paths of all that have a file, each as a line of
 * base64. What Excel opens by itself is left out. Excel's alerts stay as they are: turned off from here they would stay
 * off, and the person's next close would ask nothing.
 */
export const COLLECT_SCRIPT = `
$ErrorActionPreference = 'Stop'
function ConvertTo-LumaroLine($text) { [Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes([string]$text)) }
$lines = New-Object 'System.Collections.Generic.List[string]'
$excel = $null
try {
  $excel = [Runtime.InteropServices.Marshal]::GetActiveObject('Excel.Application')
  $carrier = [IO.Path]::Combine($env:APPDATA, 'Microsoft\\Excel\\XLSTART\\Lumaro.xlsx')
  # PowerShell gives nothing, and no error, for a property that Excel refuses to tell.
  $books = $excel.Workbooks
  if ($null -eq $books) { throw 'Excel is busy' }
  foreach ($book in @($books)) {
    try {
      $path = [string]$book.FullName
      if ($book.IsAddin -or $book.Name -eq 'PERSONAL.xlsb' -or $book.Name -like 'Lumaro Excel Experience*') { continue }
      if ([string]::IsNullOrWhiteSpace($path) -or $path -eq $carrier -or -not [IO.File]::Exists($path)) { continue }
      if (-not $book.Saved) {
        try { [void]$book.Save() } catch { Write-Warning "Lumaro save failed: $path" }
      }
      $lines.Add((ConvertTo-LumaroLine $path))
    } catch { } finally { [void][Runtime.InteropServices.Marshal]::ReleaseComObject($book) }
  }
} catch {
  'LUMARO_COLLECT_ERROR:' + (ConvertTo-LumaroLine $_.Exception.Message)
} finally {
  if ($null -ne $excel) { [void][Runtime.InteropServices.Marshal]::ReleaseComObject($excel) }
}
$books = $null
$excel = $null
[GC]::Collect()
[GC]::WaitForPendingFinalizers()
$lines
`;
